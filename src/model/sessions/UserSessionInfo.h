// What clients may see of a session. It names the session by a hash, never by its id.
#pragma once

#include "model/sessions/ClientType.h"
#include "serialization/Fields.h"

struct UserSessionInfo : ListRecord<UserSessionInfo>
{
    QByteArray m_userSessionIdHash;
    qint64 m_userSessionCreatedUtcInMillis = 0;
    quint32 m_clientIpV4Address = 0; // the first octet is the most significant byte; 0 when unknown
    ClientType m_clientType;

    FIELDS(m_userSessionIdHash, m_userSessionCreatedUtcInMillis, m_clientIpV4Address, m_clientType)

    QString toString() const;
};

// The sessions of one user, in the order in which they were added.
class UserSessionInfoList : public QList<UserSessionInfo>
{
public:
    using QList::QList;
    UserSessionInfoList(QList<UserSessionInfo> infos) : QList(std::move(infos)) {}

    // Replaces the first entry with the same hash, or appends.
    void setUserSessionInfo(const UserSessionInfo& info);
    void removeAllByUserSessionIdHash(const QByteArray& userSessionIdHash);

    QString toString() const;
};
