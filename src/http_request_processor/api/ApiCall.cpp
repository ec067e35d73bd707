/*
 * Carries one web request through a chain of asynchronous steps that share one state: the context,
 * the requester, the services and perhaps a place for large work. Copies of the call travel in the
 * callbacks, and the state lives until the last of them is gone. Engine responses, pool results
 * and timers come back through run(), which drops the step if the client has left or has been
 * answered.
 */
#include "http_request_processor/api/ApiCall.h"

#include "engine/DatabaseFailure.h"
#include "engine/Engine.h"
#include "http_request_processor/json/PagedJson.h"
#include "http_server_core/HttpServer.h"
#include "network_message_processor/NetworkMessageProcessor.h"
#include "tasks/LongWorkScheduler.h"

#include <QTimer>

using namespace client_server_protocol;

namespace {

constexpr qsizetype MaxAnswerSizeForMainThread = 64 * 1024;
constexpr qsizetype MaxSizeWithoutPlace = 2 * 1024 * 1024;

JsonResponse refusalOf(const Request& request)
{
    return JsonResponse::internalServerError("Cannot create RequestHandler for " + request.type().name());
}

} // namespace

struct ApiCall::State
{
    // Runs when the last copy of the call is dropped, for example after pool work that brought no
    // result. The context may be gone by then.
    ~State()
    {
        if (m_context)
            m_context->failUnlessAnswered();
    }

    const QPointer<HttpRequestContext> m_context;
    const Requester m_requester;
    const ApiServices m_services;
    std::unique_ptr<Place> m_place;
};

ApiCall::ApiCall(HttpRequestContext* context, const Requester& requester, const ApiServices& services)
    : m_state(new State{context, requester, services, nullptr})
{
}

HttpRequestContext* ApiCall::context() const
{
    Q_ASSERT(m_state->m_context);
    return m_state->m_context;
}

const HttpRequest& ApiCall::request() const
{
    return *context()->request();
}

HttpResponse* ApiCall::response() const
{
    return context()->response();
}

Engine* ApiCall::engine() const
{
    return m_state->m_services.m_engine;
}

AttachmentFileStorage* ApiCall::attachmentFiles() const
{
    return m_state->m_services.m_attachmentFiles;
}

qint64 ApiCall::requesterUserId() const
{
    return m_state->m_requester.m_userId;
}

void ApiCall::answer(const JsonResponse& json) const
{
    json.setTo(response());
}

void ApiCall::answer(const std::shared_ptr<PagedJson>& json) const
{
    response()->setMessageBody(json);
    response()->send();
}

void ApiCall::answerOfSize(qsizetype size, const std::function<QJsonObject()>& toJson) const
{
    const auto json =
        std::make_shared<PagedJson>(PagedJson::Order::Ascending, context()->server()->spoolMemory());
    addPage(json, size, toJson, [json](const ApiCall& call) { call.answer(json); });
}

// Up to 64 KiB the page is built right here; one of 65,537 bytes goes to the pool. A page that
// cannot be added ends the route with the disk space error, and the next step does not run.
void ApiCall::addPage(const std::shared_ptr<PagedJson>& json, qsizetype size,
                      const std::function<QJsonObject()>& toJson, const Step<>& then) const
{
    // Captures by copy, because the pool may start the work after this method has returned.
    const auto add = [=] { return json->add(JsonResponse(toJson()).body()); };
    const auto goOn = [then](const ApiCall& call, bool isAdded) {
        isAdded ? then(call) : call.answer(JsonResponse::noDiskSpaceError());
    };
    onPoolUnless<bool>(size <= MaxAnswerSizeForMainThread, add, goOn);
}

// Leaves the call unanswered if the request is allowed, so the caller learns the outcome from
// isSent().
void ApiCall::judge(const Request& request) const
{
    if (m_state->m_services.m_processor->checkPermission(request, requesterUserId()).isDenied())
        answer(refusalOf(request));
}

void ApiCall::askAndAcknowledge(const Request& request) const
{
    bridge(request, [](const ApiCall& call, const Response&) { call.answer(JsonResponse::noError()); });
}

void ApiCall::bridge(const Request& request, Step<Response> then) const
{
    // The copy of the call in here keeps the state alive while the response is awaited.
    const auto receiver = [self = *this, then = std::move(then)](const RequestResult& result) {
        self.run([&](const ApiCall& call) {
            if (!result.m_response)
                call.answer(JsonResponse::internalServerError(result.m_errorText));
            else if (result.m_response->error().hasError())
                call.answer(JsonResponse::tarnelResponseError(result.m_response->error()));
            else
                then(call, *result.m_response);
        });
    };

    const NetworkMessageProcessor* processor = m_state->m_services.m_processor;
    const auto& [userId, userSessionId] = m_state->m_requester;
    const bool isAdmitted =
        userId == Requester::Nobody
            ? processor->tryHandleBeforeLogin(request, receiver, context())
            : processor->tryHandleForUser(request, userId, userSessionId, receiver, context());
    if (!isAdmitted)
        answer(refusalOf(request));
}

void ApiCall::run(const Step<>& step) const
{
    // The context is tested first, because response() asserts that there is one.
    if (!m_state->m_context || response()->isSent())
        return;
    const auto runStep = [&] { context()->run([&] { step(*this); }); };
    // The lock and the handling of database failures enclose the entire step, so a step needs
    // neither of its own.
    catchDatabaseFailure(engine(), [&] { engine()->readUnderOneLock(runStep); });
}

void ApiCall::runInTurn(Step<> step) const
{
    // Pool results can arrive after the client has left. run() tests again, as he may also leave
    // while the step waits for its turn.
    if (!m_state->m_context)
        return;
    LongWorkScheduler* turns = engine()->longWork();
    turns->takeTurn(turns->accountOf(requesterUserId()),
                    [call = *this, step = std::move(step)](QDeadlineTimer) { call.run(step); });
}

void ApiCall::runLater(Step<> step) const
{
    // With the context as receiver, the timer's step is dropped if the context is destroyed first.
    QTimer::singleShot(0, context(), [call = *this, step = std::move(step)] { call.run(step); });
}

void ApiCall::runWithPlaceFor(qsizetype size, Step<> step) const
{
    if (hasPlaceFor(size))
        return step(*this);
    // The step goes through runLater(), so it starts from the event loop and not inside the
    // emission of the signal.
    QObject::connect(
        m_state->m_place.get(), &Place::given, context(),
        [call = *this, step = std::move(step)] { call.runLater(step); }, Qt::SingleShotConnection);
}

bool ApiCall::hasPlaceFor(qsizetype size) const
{
    if (size <= MaxSizeWithoutPlace)
        return true;
    // A call asks once and keeps its place for later steps, so it never waits for a second one
    // while it holds the first.
    if (!m_state->m_place)
        m_state->m_place = m_state->m_services.m_placesForLargeCalls->ask(context());
    return m_state->m_place->isGiven();
}

// A step that still waits for this place is dropped with it, since the connection ends with its
// sender. The next large size asks anew.
void ApiCall::leavePlace() const
{
    m_state->m_place.reset();
}

void ApiCall::runInSlices(LongWork<> work) const
{
    // Lets the work stop once the client has gone or an answer has been sent.
    const auto isWaitedFor = [call = *this] { return call.m_state->m_context && !call.response()->isSent(); };
    LongWorkScheduler* turns = engine()->longWork();
    turns->start(std::move(work), {.m_pace = LongWorkRun::Pace::Reading,
                                   .m_mayGoOn = isWaitedFor,
                                   .m_account = turns->accountOf(requesterUserId())});
}
