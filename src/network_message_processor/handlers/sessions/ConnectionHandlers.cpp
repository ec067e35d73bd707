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

// Nothing here depends on what is being written. Whoever has just arrived must not be turned away, or a
// connection be taken for dead, because the writes of others are lost.
template<class Response>
void answer(Reply<Response>& reply, const Response& response)
{
    reply.send(response, /*ifWritesLost=*/response);
}

// A client of another version is told so and served all the same: whether to go on is his decision.
void handshake(const HandshakeRequest& request, const RequestContext& context, Reply<HandshakeResponse> reply)
{
    if (TcpConnection* connection = context.findRequesterConnection()) {
        connection->setClientProtocolVersion(request.clientProtocolVersion());
        connection->setReadsCompressed(
            request.networkMessageTypesSupportedByClient().contains(NetworkMessageType::CompressionMark));
    }
    answer(reply, HandshakeResponse(
                      request.requestId(), checkProtocolVersion(request.clientProtocolVersion()),
                      MinProtocolVersion, MaxProtocolVersion, /*redirectHostPort=*/HostPort(),
                      context.engine()->serverPropertyEngine()->serverId(), NetworkMessageType::all()));
}

// A client that comes back may have missed the keys that its session was given in the meantime, or have
// forgotten the present one. Without that its voice would be lost until the next.
void initConnection(const InitConnectionRequest& request, const RequestContext& context,
                    Reply<InitConnectionResponse> reply)
{
    const UserSession* session = findSession(request.userSessionId(), context);
    if (!session || session->isEnding())
        return answer(reply,
                      InitConnectionResponse(request.requestId(), InitConnectionStatus::StatusLoginRequired));

    if (TcpConnection* connection = context.findRequesterConnection())
        connection->setUserSessionId(request.userSessionId());
    answer(reply, InitConnectionResponse(request.requestId(), InitConnectionStatus::StatusIsLoggedIn));

    // A new session has no key yet. The server sends it when it is made.
    if (!session->udpCryptKey().isEmpty())
        context.sendToRequester(UdpCryptKeyChangedEvent(session->udpCryptKey()));
}

void tcpPing(const TcpPingRequest& request, const RequestContext& context, Reply<TcpPingResponse> reply)
{
    const TcpConnection* connection = context.findRequesterConnection();
    if (UserSession* session = connection ? findSession(connection->userSessionId(), context) : nullptr)
        session->pingStats().appendRoundTripTimeInMillis(request.previousRoundTripTimeInMillis());
    answer(reply, TcpPingResponse(request.requestId(), request.clientTimestampUtcInMillis(),
                                  QDateTime::currentMSecsSinceEpoch()));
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
