/*
 * Matches the method and path of a request against a fixed table and gives back the row, with its
 * handler, its access rule and perhaps a judge. Rows with an id in the path wrap their functions
 * in withId(), which reads the number when the step runs and answers itself if that fails. The
 * table is built on the first call and stays until the program ends, so callers may keep
 * references to its rows across asynchronous steps.
 */
#include "http_request_processor/api/RouteTable.h"

#include "http_request_processor/routes/Routes.h"
#include "http_server_core/HttpRequest.h"

using namespace routes;

namespace {

// Counted from zero: api is 0, v1 is 1, rooms is 2 and 42 is 3. A row that uses withId() must have
// its number in this place.
constexpr int IdSegment = 3; // of /api/v1/rooms/42

// The pattern admits digits only, but any number of them.
ApiCall::Step<> withId(void (*handler)(const ApiCall&, qint64), const char* complaint = nullptr)
{
    // A number such as 99999999999999999999 matches the pattern but does not fit a qint64. The
    // handler is then not called: the client gets a bad request if the row has a complaint, and an
    // internal server error otherwise. A judge wrapped in this way reads the id for itself, before
    // the handler does.
    return [handler, complaint](const ApiCall& call) {
        qint64 id = 0;
        if (call.request().requestPathSegmentAsInt64(IdSegment, &id))
            handler(call, id);
        else if (complaint)
            call.answer(JsonResponse::badRequest(complaint));
        else
            call.answer(
                JsonResponse::internalServerError("Cannot create Request for " + call.request().path()));
    };
}

// A row that says no more demands a login and has no judge. The empty function is what
// runWithBody() tests for.
Route on(HttpRequestMethod method, const QString& pattern, ApiCall::Step<> handler,
         Route::Access access = Route::LoggedIn, ApiCall::Step<> judge = {})
{
    // The anchors make the pattern cover the entire path, so the row for rooms does not also take
    // rooms/42/messages.
    return {method, QRegularExpression("^/api/v1/" + pattern + "$"), std::move(handler), access,
            std::move(judge)};
}

} // namespace

const Route* findRoute(const HttpRequest& request)
{
    using enum HttpRequestMethod::Value;
    // clang-format off
    static const Route table[] = {
        on(Post,   R"(login)",                      postLogin, Route::Anybody),
        on(Post,   R"(logout)",                     postLogout),
        on(Get,    R"(status)",                     getStatus),
        on(Get,    R"(server-health)",              getServerHealth),

        on(Get,    R"(users)",                      getUsers),
        on(Get,    R"(rooms)",                      getRooms),
        on(Post,   R"(rooms)",                      postRooms),
        on(Get,    R"(room-permissions/\d+)",       withId(getRoomPermissions, "Cannot parse roomId")),
        on(Get,    R"(users/\d+/avatar.jpg)",       withId(getUserAvatar)),
        on(Get,    R"(rooms/\d+/avatar.jpg)",       withId(getRoomAvatar)),

        on(Get,    R"(rooms/\d+/messages)",         withId(getTextMessages)),
        on(Get,    R"(messages/\d+/comments)",      withId(getComments)),
        on(Get,    R"(push-notification/\d+)",      withId(getPushPayload), Route::LoggedInEvenIfApiIsOff),
        on(Post,   R"(rooms/\d+/messages)",         withId(postTextMessageToRoom), Route::LoggedIn,
                                                    withId(judgeTextMessageToRoom)),
        on(Post,   R"(users/\d+/messages)",         withId(postTextMessageToUser), Route::LoggedIn,
                                                    withId(judgeTextMessageToUser)),
        on(Post,   R"(messages/\d+/comments)",      withId(postComment), Route::LoggedIn,
                                                    withId(judgeComment)),
        on(Post,   R"(messages/\d+/read)",          withId(postReadMark)),
        on(Delete, R"(messages/\d+)",               withId(deleteTextMessage)),

        on(Post,   R"(share-files)",                shareFiles, Route::LoggedInEvenIfApiIsOff, judgeSharing),
        on(Post,   R"(messages/\d+/attachments)",   withId(attachFiles, "Message ID required"), Route::LoggedIn,
                                                    withId(judgeAttaching, "Message ID required")),
        on(Get,    R"(attachments/\d+(?:/[^/]+)?)", withId(getAttachment)),
        on(Delete, R"(attachments/\d+)",            withId(deleteAttachment)),
    };
    // clang-format on

    for (const Route& route : table) {
        // No two rows accept the same method and path, so their order is free. A known path with
        // another method finds no row and is treated like an unknown path.
        if (route.m_method == request.method() && route.m_path.match(request.path()).hasMatch())
            return &route;
    }
    return nullptr;
}
