// The bearer tokens of the web API, one for each user at most. A token is handed to its user once; the
// server keeps only its SHA-1 digest.
#pragma once

#include "serialization/Fields.h"

#include <QHash>
#include <QMap>

struct WebApiAccessToken : SettingsRecord<WebApiAccessToken>
{
    static constexpr Unreadable unreadable = Unreadable::LogsNothing;
    static constexpr qint64 NeverExpires = -1;

    qint64 m_userId = 0;
    qint64 m_expireUtcInMillis = 0; // stored, but never compared with the clock
    Secret<QByteArray> m_tokenDataHash;

    FIELDS(m_userId, m_expireUtcInMillis, m_tokenDataHash)

    // Bytes that are no token, empty ones too, are logged and give the null token.
    static WebApiAccessToken fromByteArray(const QByteArray& bytes);
};

class WebApiAccessTokens
{
public:
    static constexpr qint64 NoUser = -1;

    // The user's previous token is dead from here on.
    void insert(const WebApiAccessToken& token);
    void removeByUserId(qint64 userId);

    WebApiAccessToken findByUserId(qint64 userId) const { return m_userIdToTokenMap.value(userId); }
    qint64 userIdByTokenDataHash(const QByteArray& tokenDataHash) const
    {
        return m_tokenDataHashToUserIdHash.value(tokenDataHash, NoUser);
    }

    // One ByteArray for each token, ascending by user id. A damaged token is dropped, the others stay.
    QByteArray toByteArray() const;
    static bool fromByteArray(const QByteArray& bytes, WebApiAccessTokens* tokens);
    static WebApiAccessTokens fromByteArray(const QByteArray& bytes);

    QString toString() const;

    bool operator==(const WebApiAccessTokens& other) const = default;

private:
    QMap<qint64, WebApiAccessToken> m_userIdToTokenMap;
    QHash<QByteArray, qint64> m_tokenDataHashToUserIdHash;
};
