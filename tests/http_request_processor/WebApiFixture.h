// A server with the small organisation, and web clients of its people.
//
//     const HttpAnswer answer = as(Stranger).get(api("rooms/%1/messages", Lobby));
//     EXPECT_EQ(outcomeOf(answer), refused("TextMessagesInRoomRequest"));
#pragma once

#include "model/attachments/AttachmentSet.h"
#include "support/http/HttpTestClient.h"
#include "support/organisation/Organisation.h"
#include "support/server/ServerFixture.h"

#include <QJsonArray>

#include <list>

class WebApiFixture : public ServerFixture
{
protected:
    WebApiFixture();

    // Each is a new connection, which lives as long as the test.
    HttpTestClient& anonymous();
    HttpTestClient& withAuthorization(const QString& value);
    HttpTestClient& as(qint64 userId); // with his password

    User userOf(qint64 userId) const;
    TextMessage lastMessageIn(qint64 roomId) const;
    AttachmentSet attachmentsOf(qint64 textMessageId) const;
    void switchOn(bool webApi, bool webClient);

    // Posts it as the Member in the Lobby, and gives its record.
    Attachment upload(const FormPart& file);

    organisation::Organisation m_organisation;

private:
    std::list<HttpTestClient> m_webClients;
};

inline QString api(const QString& path)
{
    return "/api/v1/" + path;
}

inline QString api(const QString& pattern, qint64 id)
{
    return api(pattern.arg(id));
}

QString basic(const QByteArray& credentials);

// "200", "400 Wrong request path", or "closed". The body must tell the same status as the head.
QString outcomeOf(const HttpAnswer& answer);

inline QString refused(const QString& requestName)
{
    return "500 Cannot create RequestHandler for " + requestName;
}

// That member of each object.
QList<qint64> numbersOf(const QJsonValue& array, const QString& key);
