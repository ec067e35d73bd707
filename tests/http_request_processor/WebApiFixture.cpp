#include "WebApiFixture.h"

#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"

using namespace organisation;

WebApiFixture::WebApiFixture() : m_organisation(engine())
{
    // New messages are to come after the organisation's.
    while (engine()->textMessageEngine()->nextTextMessageId() < BoardNote) {
    }
}

HttpTestClient& WebApiFixture::anonymous()
{
    return m_webClients.emplace_back(port());
}

HttpTestClient& WebApiFixture::withAuthorization(const QString& value)
{
    HttpTestClient& client = anonymous();
    client.setHeader("Authorization", value);
    return client;
}

HttpTestClient& WebApiFixture::as(qint64 userId)
{
    const QByteArray name = userOf(userId).m_userName.toUtf8();
    return withAuthorization(basic(name + ':' + name));
}

User WebApiFixture::userOf(qint64 userId) const
{
    return engine()->userEngine()->findUserByUserId(userId);
}

TextMessage WebApiFixture::lastMessageIn(qint64 roomId) const
{
    const TextMessageSet latest = engine()->textMessageEngine()->latestTextMessagesInRoom(roomId, 0, 1);
    return latest.isEmpty() ? TextMessage() : latest.last();
}

AttachmentSet WebApiFixture::attachmentsOf(qint64 textMessageId) const
{
    return engine()->attachmentEngine()->attachmentsByTextMessageId(textMessageId);
}

void WebApiFixture::switchOn(bool webApi, bool webClient)
{
    engine()->serverPropertyEngine()->setWebClientOptions(WebClientOptions::of(webApi, webClient));
}

Attachment WebApiFixture::upload(const FormPart& file)
{
    EXPECT_EQ(outcomeOf(as(Member).postForm(api("share-files?roomId=%1", Lobby), {file})), "200");
    return attachmentsOf(lastMessageIn(Lobby).m_textMessageId).toList().value(0);
}

QString basic(const QByteArray& credentials)
{
    return "Basic " + credentials.toBase64();
}

QString outcomeOf(const HttpAnswer& answer)
{
    if (answer.m_status == 0)
        return "closed";
    const QJsonObject json = answer.json();
    EXPECT_EQ(answer.m_headers.contentType(), "application/json");
    EXPECT_EQ(json["httpStatusCode"].toInt(), answer.m_status);
    const QString status = QString::number(answer.m_status);
    return json.contains("errorText") ? status + ' ' + json["errorText"].toString() : status;
}

QList<qint64> numbersOf(const QJsonValue& array, const QString& key)
{
    QList<qint64> numbers;
    for (const QJsonValue object : array.toArray())
        numbers.append(object[key].toInteger());
    return numbers;
}
