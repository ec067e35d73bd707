// What a connection may ask whether or not anybody is logged in on it: the handshake, pings, and the return
// to an earlier session.
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Login.h"
#include "client_server_protocol/messages/Pings.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "network/TcpConnection.h"
#include "network_message_processor/handlers/Families.h"
#include "network_message_processor/handlers/ProtocolVersions.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSession.h"
#include "server/sessions/UserSessionPool.h"

#include <QDateTime>

namespace handlers {
namespace {

ResponseError checkProtocolVersion(qint32 version)
{
    if (version >= MinProtocolVersion && version <= MaxProtocolVersion)
        return ResponseError();
    return ResponseError(QString("Unsupported protocol version provided by client: %1; "
                                 "while server expects protocol version from %2 to %3")
                             .arg(version)
                             .arg(MinProtocolVersion)
                             .arg(MaxProtocolVersion));
}

UserSession* findSession(const QByteArray& userSessionId, const RequestContext& context)
{
    return context.server()->userSessionPool()->findUserSessionByUserSessionId(userSessionId);
}

// A client of another version is told so and served all the same: whether to go on is his decision.
HandshakeResponse handshake(const HandshakeRequest& request, const RequestContext& context)
{
    if (TcpConnection* connection = context.findRequesterConnection())
        connection->setClientProtocolVersion(request.clientProtocolVersion());
    return HandshakeResponse(request.requestId(), checkProtocolVersion(request.clientProtocolVersion()),
                             MinProtocolVersion, MaxProtocolVersion, /*redirectHostPort=*/HostPort(),
                             context.engine()->serverPropertyEngine()->serverId(), NetworkMessageType::all());
}

// A client that comes back may have missed the keys that its session was given in the meantime. Without the
// present one its voice would be lost until the next.
void initConnection(const InitConnectionRequest& request, const RequestContext& context,
                    Reply<InitConnectionResponse> reply)
{
    const UserSession* session = findSession(request.userSessionId(), context);
    if (!session) {
        reply.send(InitConnectionResponse(request.requestId(), InitConnectionStatus::StatusLoginRequired));
        return;
    }

    const bool needsKey = session->mayClientLackUdpCryptKey();
    if (TcpConnection* connection = context.findRequesterConnection())
        connection->setUserSessionId(request.userSessionId());
    reply.send(InitConnectionResponse(request.requestId(), InitConnectionStatus::StatusIsLoggedIn));

    TcpConnection* connection = session->connection();
    if (needsKey && connection && !session->udpCryptKey().isEmpty())
        connection->sendToClient(UdpCryptKeyChangedEvent(session->udpCryptKey()));
}

TcpPingResponse tcpPing(const TcpPingRequest& request, const RequestContext& context)
{
    const TcpConnection* connection = context.findRequesterConnection();
    if (UserSession* session = connection ? findSession(connection->userSessionId(), context) : nullptr)
        session->pingStats().appendRoundTripTimeInMillis(request.previousRoundTripTimeInMillis());
    return TcpPingResponse(request.requestId(), request.clientTimestampUtcInMillis(),
                           QDateTime::currentMSecsSinceEpoch());
}

} // namespace

HandlerRows connectionRows()
{
    return {
        beforeLogin(handshake),
        beforeLogin(initConnection),
        beforeLogin(tcpPing),
    };
}

} // namespace handlers
