// The duty to answer one request exactly once. It is moved to wherever the answer will be known. A second
// answer is ignored, and a reply that is destroyed without one, as by an exception, reports a failure: no
// client waits for ever. The answer waits for the commit of the writes so far, and turns into a failure
// if they are lost. A reply belongs to the main thread, and may outlive connection, session and server.
//
//     storage->readFile(id, reply.sendInTurn([](const QByteArray& bytes) { return FileResponse(bytes); }));
#pragma once

#include "network_message_processor/RequestResult.h"

#include <QPointer>

#include <optional>

class CommitQueue;
class TcpConnection;

// A reply without the type of its response. Handlers take a Reply, which is below.
class AnyReply
{
public:
    using Response = client_server_protocol::Response;
    using ErrorResponseFactory = std::shared_ptr<const Response> (*)(qint32 requestId, const QString& text);

    // Without a factory, a failure is reported as a text.
    AnyReply(ResultReceiver receiver, qint32 requestId, ErrorResponseFactory createErrorResponse,
             CommitQueue* commitQueue, TcpConnection* requester = nullptr);
    AnyReply(AnyReply&& other) noexcept;
    ~AnyReply();

    // For a request that only reads: if writes are lost, they are those of others. Then `ask` gets a second
    // reply in place of a failure, and the caches are right again.
    void askAgainIfWritesAreLost(std::function<void(AnyReply&&)> ask) { m_askAgain = std::move(ask); }

    // For whoever has learned it before he could answer.
    void onWritesLost();

    // Without a second result, lost writes are reported like any other failure.
    void send(const RequestResult& result, const std::optional<RequestResult>& ifWritesLost = {});
    void fail();
    void refuse(const QString& text);

    // The requester's next messages wait for as long as the result lives.
    [[nodiscard]] std::shared_ptr<void> holdBackRequester() const;

    // For a message that expects nothing when all goes well.
    void dismiss() { m_receiver = nullptr; }

private:
    ResultReceiver m_receiver; // empty once the duty is done or handed on
    qint32 m_requestId;
    ErrorResponseFactory m_createErrorResponse;
    QPointer<CommitQueue> m_commitQueue;
    QPointer<TcpConnection> m_requester;
    std::function<void(AnyReply&&)> m_askAgain;
};

template<class Response>
class Reply
{
public:
    explicit Reply(AnyReply&& reply) : m_reply(std::move(reply)) {}

    void send(Response response)
    {
        m_reply.send(RequestResult(std::make_shared<Response>(std::move(response))));
    }

    // For a response that has a way of its own to tell of a failure.
    void send(Response response, Response ifWritesLost)
    {
        m_reply.send(RequestResult(std::make_shared<Response>(std::move(response))),
                     RequestResult(std::make_shared<Response>(std::move(ifWritesLost))));
    }

    // Gives the callback for short work that somebody else does aside: `finish` turns its result into the
    // response. Until then the requester's next message waits, so to him it is an answer given at once.
    template<class Finish>
    auto sendInTurn(Finish finish, std::optional<Response> ifWritesLost = {})
    {
        const std::shared_ptr<void> hold = m_reply.holdBackRequester();
        return [hold, reply = std::make_shared<Reply>(std::move(*this)), finish,
                ifWritesLost](const auto&... result) {
            if (ifWritesLost)
                reply->send(finish(result...), *ifWritesLost);
            else
                reply->send(finish(result...));
        };
    }

private:
    AnyReply m_reply;
};
