#include "server/sessions/UserSessionUtil.h"

#include "common/RandomUtil.h"
#include "network/TcpConnection.h"
#include "server/TarnelServerConfig.h"
#include "server/sessions/UserSession.h"

namespace {

constexpr int UserSessionIdSize = 32;
constexpr qint64 MillisPerSecond = 1000;

} // namespace

QByteArray UserSessionUtil::generateUserSessionId()
{
    return RandomUtil::randomByteArray(UserSessionIdSize);
}

qint64 UserSessionUtil::userSessionExpireTimeoutInMillis(ClientType clientType,
                                                         const TarnelServerConfig& config)
{
    if (clientType == ClientType::Web)
        return config.m_webApiUserSessionTimeoutInSeconds * MillisPerSecond;
    if (clientType.isMobile())
        return config.m_mobileUserSessionTimeoutInSeconds * MillisPerSecond;
    return NeverExpires;
}

quint32 UserSessionUtil::clientIpV4Address(const UserSession* session)
{
    const TcpConnection* connection = session->connection();
    bool isIpV4 = false;
    const quint32 address = connection ? connection->peerAddress().toIPv4Address(&isIpV4) : 0;
    return isIpV4 ? address : 0;
}

UserSessionInfo UserSessionUtil::toUserSessionInfo(const UserSession* session)
{
    return UserSessionInfo::of(session->userSessionIdHash(), session->createdUtcMillis(),
                               clientIpV4Address(session), session->clientType());
}
