// Rules about sessions that need no state.
#pragma once

#include "model/sessions/UserSessionInfo.h"

class UserSession;
struct TarnelServerConfig;

namespace UserSessionUtil {

inline constexpr qint64 NeverExpires = -1;

QByteArray generateUserSessionId();

qint64 userSessionExpireTimeoutInMillis(ClientType clientType, const TarnelServerConfig& config);

// 0 without a connection, and for a client that has no such address.
quint32 clientIpV4Address(const UserSession* session);

UserSessionInfo toUserSessionInfo(const UserSession* session);

} // namespace UserSessionUtil
