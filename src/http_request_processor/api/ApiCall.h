// One request to the web API on its way through a route. A route is a chain of steps, each of which is handed
// the call. No step runs once the request is answered or its client has gone. A step that throws leaves a 500
// as the answer, and so does the last copy of a call that goes without one: no client waits for ever.
//
//     call.ask<LoginResponse>(request, [](const ApiCall& call, const LoginResponse& response) {
//         call.answer(QJsonObject{{"userId", response.userId()}});
//     });
#pragma once

#include "client_server_protocol/Request.h"
#include "client_server_protocol/Response.h"
#include "http_request_processor/authentication/Requester.h"
#include "http_request_processor/json/JsonResponse.h"
#include "http_server_core/HttpRequestContext.h"
#include "network_message_processor/routines/LimitedPlaces.h"
#include "tasks/LongWork.h"

#include <functional>
#include <memory>
#include <optional>

class AttachmentFileStorage;
class Engine;
class NetworkMessageProcessor;
class PagedJson;

// What the routes work with. All of it outlives the requests.
struct ApiServices
{
    // The largest answers and messages take up to 150 MB while they are made or read. With two, one is read
    // while the other is written to the disk.
    static constexpr int MaxLargeCalls = 2;

    Engine* m_engine;
    const NetworkMessageProcessor* m_processor;
    AttachmentFileStorage* m_attachmentFiles;
    std::shared_ptr<LimitedPlaces> m_placesForLargeCalls = std::make_shared<LimitedPlaces>(MaxLargeCalls);
};

class ApiCall
{
public:
    template<class... Results>
    using Step = std::function<void(const ApiCall&, const Results&...)>;

    ApiCall(HttpRequestContext* context, const Requester& requester, const ApiServices& services);

    HttpRequestContext* context() const;
    const HttpRequest& request() const;
    HttpResponse* response() const;
    Engine* engine() const;
    AttachmentFileStorage* attachmentFiles() const;
    qint64 requesterUserId() const;

    void answer(const JsonResponse& json) const;
    void answer(const std::shared_ptr<PagedJson>& json) const;

    // For an answer, or a page of one, of roughly so many bytes. If they are many, the function is work for
    // onPool.
    void answerOfSize(qsizetype size, const std::function<QJsonObject()>& toJson) const;
    void addPage(const std::shared_ptr<PagedJson>& json, qsizetype size,
                 const std::function<QJsonObject()>& toJson, const Step<>& then) const;

    // Answers already if the gate would refuse this request now.
    void judge(const client_server_protocol::Request& request) const;

    // The bridge: has the request handled as if the requester's own client had sent it, gate included. The
    // step gets a response without an error; whatever else comes of it is answered here.
    template<class Response>
    void ask(const client_server_protocol::Request& request, Step<Response> then) const
    {
        bridge(request, [then = std::move(then)](const ApiCall& call, const auto& response) {
            if (const auto* expected = response.template as<Response>())
                then(call, *expected);
            else
                call.answer(JsonResponse::wrongResponseTypeError());
        });
    }

    // For a request of which nothing is to be told but that it has succeeded.
    void askAndAcknowledge(const client_server_protocol::Request& request) const;

    // The work runs on the thread pool, and may touch nothing but the values that it has captured.
    template<class Result>
    void onPool(std::function<Result()> work, Step<Result> then) const
    {
        // For the application, so that the call, and its place, last as long as the work.
        const auto goOn = [self = *this, then](const std::optional<Result>& result) {
            if (result)
                self.runInTurn([then, value = *result](const ApiCall& call) { then(call, value); });
        };
        runOnPool(QCoreApplication::instance(), std::move(work), goOn);
    }

    template<class Result>
    void onPoolUnless(bool isQuick, const std::function<Result()>& work, const Step<Result>& then) const
    {
        isQuick ? then(*this, work()) : onPool(work, then);
    }

    // The first runs the step now, the others when it is the requester's turn, or after others have had
    // theirs.
    void run(const Step<>& step) const;
    void runInTurn(Step<> step) const;
    void runLater(Step<> step) const;

    // Runs a step that has to do with so many bytes: now, or if they are many, when the call has a place.
    // There are few, and each is kept until its call ends or leaves it. Nobody keeps one while his client
    // sends or reads.
    void runWithPlaceFor(qsizetype size, Step<> step) const;
    [[nodiscard]] bool hasPlaceFor(qsizetype size) const;
    void leavePlace() const;

    // For work that reads for long, and answers itself.
    void runInSlices(LongWork<> work) const;

private:
    struct State;

    void bridge(const client_server_protocol::Request& request,
                Step<client_server_protocol::Response> then) const;

    std::shared_ptr<State> m_state;
};
