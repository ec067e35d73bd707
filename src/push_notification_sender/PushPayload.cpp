#include "push_notification_sender/PushPayload.h"

#include "common/Markdown2Html.h"
#include "common/StringUtil.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageUtil.h"
#include "engine/users/UserEngine.h"
#include "model/messages/TextMessage.h"

#include <QRegularExpression>

namespace {

constexpr qsizetype MaxBodyLength = 256;
constexpr char UnknownUser[] = "Unknown User";

QString displayNameOr(const QString& fallback, const Engine* engine, qint64 userId)
{
    const User user = engine->userEngine()->findUserByUserId(userId);
    return user.isNull() ? fallback : user.displayName();
}

// The Markdown parser knows all two thousand names. It leaves those of characters that HTML itself needs.
QString characterOf(const QString& entity)
{
    const QString paragraph = Markdown2Html::convert(entity); // <p>é</p> and a new line
    return StringUtil::fromHtmlEscaped(paragraph.sliced(3, paragraph.size() - 8)).replace(QChar::Nbsp, u' ');
}

// "Q&amp;A" as "Q&A". Ends soon after the given length, since a message may be long.
QString withoutEntities(const QString& text, qsizetype length)
{
    static const QRegularExpression entity("&(#[0-9]{1,7}|#[xX][0-9a-fA-F]{1,6}|[a-zA-Z][a-zA-Z0-9]{1,47});");
    QString readable;
    qsizetype copied = 0;
    for (auto match = entity.globalMatch(text); match.hasNext() && readable.size() < length;) {
        const QRegularExpressionMatch found = match.next();
        readable += text.sliced(copied, found.capturedStart() - copied) + characterOf(found.captured());
        copied = found.capturedEnd();
    }
    return readable + text.sliced(copied);
}

QString withoutMarkup(const TextMessage& message)
{
    QString text;
    if (message.m_textMarkupType == TextMarkupType::TextHtml)
        text = StringUtil::htmlToPlainText(message.m_text);
    else if (message.m_textMarkupType == TextMarkupType::TextMarkdown)
        text = StringUtil::htmlToPlainText(Markdown2Html::convert(message.m_text));
    return text.isEmpty() ? message.m_text : withoutEntities(text, 2 * MaxBodyLength);
}

// Half a surrogate pair is no character, so it goes too.
QString firstCharacters(const QString& text, qsizetype length)
{
    if (text.size() <= length)
        return text;
    return text.first(length > 0 && text[length - 1].isHighSurrogate() ? length - 1 : length);
}

QString notificationBody(const Engine* engine, const TextMessage& message)
{
    const QString text = withoutMarkup(message);
    const qsizetype length = TextMessageUtil::cutBetweenUserTags(text, MaxBodyLength);
    return TextMessageUtil(engine).convertUserTagsToUserNames(firstCharacters(text, length));
}

} // namespace

PushPayload::PushPayload(PushPayloadType type, const QJsonObject& ids, const QString& title,
                         const QString& body)
    : m_type(type),
      m_ids(ids),
      m_title(title),
      m_body(body)
{
}

PushPayload PushPayload::test()
{
    return {PushPayloadType::Test, {}, "Test", "Test Push Notification"};
}

PushPayload PushPayload::textMessage(const Engine* engine, const TextMessage& message)
{
    const QJsonObject ids{{"roomId", message.m_roomId},
                          {"textMessageId", message.m_textMessageId},
                          {"senderUserId", message.m_userId}};
    return {PushPayloadType::TextMessage, ids, displayNameOr(UnknownUser, engine, message.m_userId),
            notificationBody(engine, message)};
}

PushPayload PushPayload::nudge(const Engine* engine, qint64 senderUserId, qint64 roomId)
{
    const QJsonObject ids{{"roomId", roomId}, {"senderUserId", senderUserId}};
    const QString name = displayNameOr(UnknownUser, engine, senderUserId);
    return {PushPayloadType::Nudge, ids, name, name + " is nudging you"};
}

PushPayload PushPayload::voIp(const Engine* engine, qint64 callerUserId, qint64 roomId)
{
    const QJsonObject ids{{"roomId", roomId}, {"senderUserId", callerUserId}};
    return {PushPayloadType::VoIp, ids, displayNameOr({}, engine, callerUserId)};
}

QJsonObject PushPayload::toJson(const QByteArray& serverId, qint64 recipientUserId) const
{
    QJsonObject json = m_ids;
    json["type"] = int(m_type);
    json["serverId"] = QString::fromLatin1(serverId.toHex());
    json["recipientUserId"] = recipientUserId;
    json["title"] = m_title;
    if (m_type != PushPayloadType::VoIp)
        json["body"] = m_body;
    return json;
}

bool PushPayload::shorten()
{
    QString& longer = m_title.size() > m_body.size() ? m_title : m_body;
    if (longer.isEmpty())
        return false;
    longer = firstCharacters(longer, longer.size() / 2);
    return true;
}
