// A user looks where he is logged in, and ends one of those sessions. An administrator may for anybody.
#include "client_server_protocol/messages/Sessions.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSession.h"
#include "server/sessions/UserSessionPool.h"
#include "server/sessions/UserSessionUtil.h"

namespace handlers {
namespace {

// Sessions are found in the server's pool, by user or by the hash of their id, and are either
// described to the client or ended. The list handler checks no rights itself and relies on the
// gate in its row. The other one is let in by gate::always and asks the gate rule on its own,
// because the request names only a hash and the owner is known once the session is found.
UserSessionInfosResponse userSessionInfos(const UserSessionInfosRequest& request,
                                          const RequestContext& context)
{
    UserSessionInfoList infos;
    for (const UserSession* session :
         context.server()->userSessionPool()->userSessionsByUserId(request.userId()))
        infos.append(UserSessionUtil::toUserSessionInfo(session));
    return UserSessionInfosResponse(request.requestId(), request.userId(), infos);
}

DeleteUserSessionResponse deleteUserSession(const DeleteUserSessionRequest& request,
                                            const RequestContext& context)
{
    UserSession* session =
        context.server()->userSessionPool()->findUserSessionByUserSessionIdHash(request.userSessionIdHash());
    // A hash that matches no session gets an answer without an error, so repeating a request for a
    // session already gone does no harm.
    if (!session)
        return DeleteUserSessionResponse(request.requestId());

    // Whoever may see a session may end it.
    const Permission permission =
        gate::mayListSessions(Asker(context.userId(), context.engine()), session->userId());
    if (permission.isDenied())
        return DeleteUserSessionResponse(request.requestId(), ResponseError(permission.displayText()));

    session->end();
    return DeleteUserSessionResponse(request.requestId());
}

} // namespace

HandlerRows sessionRows()
{
    return {
        on(gate::listSessions, userSessionInfos),
        on(gate::always, deleteUserSession),
    };
}

} // namespace handlers
