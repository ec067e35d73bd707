/*
 * Keeps two indexes in step, user id to token and token digest to user id, so that a token can be
 * found from either side. Just the first is written out; reading rebuilds the second by inserting
 * token after token.
 */
#include "model/settings/WebApiAccessTokens.h"

WebApiAccessToken WebApiAccessToken::fromByteArray(const QByteArray& bytes)
{
    const WebApiAccessToken token = SettingsRecord::fromByteArray(bytes);
    if (token.isNull())
        qCritical() << "Wrong args";
    return token;
}

void WebApiAccessTokens::insert(const WebApiAccessToken& token)
{
    if (token.isNull()) {
        qCritical() << "token.isNull()";
        return;
    }
    // Must come before the insertions: otherwise the digest of the replaced token would still lead
    // to this user.
    removeByUserId(token.m_userId);
    m_userIdToTokenMap.insert(token.m_userId, token);
    m_tokenDataHashToUserIdHash.insert(token.m_tokenDataHash, token.m_userId);
}

void WebApiAccessTokens::removeByUserId(qint64 userId)
{
    const WebApiAccessToken held = m_userIdToTokenMap.take(userId);
    // The digest may belong to someone else by now. If users 5 and 7 were inserted in turn with
    // the same digest, it leads to 7, and removing 5 must leave it there.
    if (userIdByTokenDataHash(held.m_tokenDataHash) == userId)
        m_tokenDataHashToUserIdHash.remove(held.m_tokenDataHash);
}

QByteArray WebApiAccessTokens::toByteArray() const
{
    ArgList args;
    for (const WebApiAccessToken& token : m_userIdToTokenMap)
        args.appendByteArray(token.toByteArray());
    return args.data();
}

bool WebApiAccessTokens::fromByteArray(const QByteArray& bytes, WebApiAccessTokens* tokens)
{
    // Filled apart from the target, so a reader error leaves the caller's tokens unchanged.
    WebApiAccessTokens result;
    ArgReader reader(bytes);
    while (reader.hasNext()) {
        const WebApiAccessToken token = WireItem<WebApiAccessToken>::read(reader);
        if (!token.isNull())
            result.insert(token);
    }
    if (reader.hasError()) {
        qCritical() << "Wrong args";
        return false;
    }
    *tokens = std::move(result);
    return true;
}

WebApiAccessTokens WebApiAccessTokens::fromByteArray(const QByteArray& bytes)
{
    WebApiAccessTokens tokens;
    // The result can be ignored, since a failure leaves the set empty.
    fromByteArray(bytes, &tokens);
    return tokens;
}

QString WebApiAccessTokens::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO).append(LOG_PAIR(m_userIdToTokenMap.size())).toString();
}
