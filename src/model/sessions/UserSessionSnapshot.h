// What is stored of the session of a mobile or web client, so that it outlives a restart of the server.
#pragma once

#include "model/sessions/ClientType.h"
#include "model/sessions/UserPushNotificationOptions.h"
#include "serialization/Fields.h"

struct UserSessionSnapshotProperties : KeyedRecord<UserSessionSnapshotProperties>
{
    ClientType m_clientType;
    Secret<QString> m_clientDeviceToken;
    Secret<QString> m_voIpDeviceToken;
    Secret<QByteArray> m_pushNotificationEncryptionKey;
    bool m_isUseProductionAPNs = false;
    UserPushNotificationOptions m_userPushNotificationOptions;

    FIELDS(m_clientType, m_clientDeviceToken, m_voIpDeviceToken, m_pushNotificationEncryptionKey,
           m_isUseProductionAPNs, m_userPushNotificationOptions)

    // A missing client type is logged like an unknown one.
    static UserSessionSnapshotProperties fromByteArray(const QByteArray& bytes);

    QString toString() const;
};

struct UserSessionSnapshot : NullableRecord<UserSessionSnapshot>
{
    Secret<QByteArray> m_userSessionId; // whoever knows it is logged in
    qint64 m_userId = 0;
    UserSessionSnapshotProperties m_properties;
    qint64 m_lastAccessedByClientUtcMillis = 0;

    FIELDS(m_userSessionId, m_userId, m_properties, m_lastAccessedByClientUtcMillis)
};
