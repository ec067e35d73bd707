#include "model/sessions/UserSessionInfo.h"

#include "common/IpV4Address.h"

namespace {

auto hasHash(const QByteArray& userSessionIdHash)
{
    return [=](const UserSessionInfo& info) { return info.m_userSessionIdHash == userSessionIdHash; };
}

} // namespace

QString UserSessionInfo::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_isNull))
        .append(LOG_PAIR(m_userSessionIdHash))
        .append(LOG_PAIR(m_userSessionCreatedUtcInMillis))
        .append("m_clientIpV4Address", IpV4Address::toDotSeparatedString(m_clientIpV4Address))
        .append("m_clientType", int(m_clientType.value()))
        .toString();
}

void UserSessionInfoList::setUserSessionInfo(const UserSessionInfo& info)
{
    const auto held = std::find_if(begin(), end(), hasHash(info.m_userSessionIdHash));
    if (held != end())
        *held = info;
    else
        append(info);
}

void UserSessionInfoList::removeAllByUserSessionIdHash(const QByteArray& userSessionIdHash)
{
    removeIf(hasHash(userSessionIdHash));
}

QString UserSessionInfoList::toString() const
{
    return "QString UserSessionInfoList[" + logTextOfElements(*this) + "]";
}
