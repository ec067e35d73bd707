#include "model/sessions/UserSessionSnapshot.h"

UserSessionSnapshotProperties UserSessionSnapshotProperties::fromByteArray(const QByteArray& bytes)
{
    constexpr auto missingClientType = ClientType::Value(-1);

    UserSessionSnapshotProperties properties;
    properties.m_clientType = missingClientType;
    if (!readKeys(bytes, properties))
        return {};
    properties.m_clientType = ClientType::fromInt(properties.m_clientType.value());
    return properties;
}

QString UserSessionSnapshotProperties::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append("m_clientType", int(m_clientType.value()))
        .append(LOG_PAIR(m_clientDeviceToken.size()))
        .append(LOG_PAIR(m_voIpDeviceToken.size()))
        .append(LOG_PAIR(m_pushNotificationEncryptionKey.size()))
        .append(LOG_PAIR(m_isUseProductionAPNs))
        .append(LOG_PAIR(m_userPushNotificationOptions))
        .toString();
}
