// What a newcomer does with a new server and nothing but an HTTP client, as in docs/web-api.md.
#include "client_server_protocol/messages/Attachments.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "support/Test.h"
#include "support/http/HttpTestClient.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

#include <QJsonArray>
#include <QRegularExpression>

using namespace client_server_protocol;

namespace {

// Starts the server program on an empty data folder, picks the generated passwords out of its
// output and logs in with them on two connections: a desktop client that listens for events and an
// HTTP client that acts. Each step feeds the next: the room list gives the path for messages, the
// event about the new message gives the id for attaching a file, and the event about the
// attachment gives the id for downloading it. The desktop client has to be logged in before the
// first post in order to hear of it.
QString printedPasswordOf(const QString& userName, ServerProgram& program)
{
    const QString announcement = "Created account " + userName + " with password ";
    EXPECT_TRUE(program.waitForOutput(announcement));
    return QRegularExpression(announcement + R"((\S+))").match(program.output()).captured(1);
}

// An empty array leads to index -1, for which Qt returns an undefined value, so a missing entry
// fails the caller's comparison and not the access.
QJsonValue lastOf(const QJsonValue& array)
{
    return array[array.toArray().size() - 1];
}

TEST(FirstSteps, leadFromAPrintedPasswordToAFileThatTheRoomHearsOf)
{
    const TemporaryDatabase data;
    ServerProgram program(data.folder(), writeTestCertificate(data.folder()));
    TestClient desktop(program.port());
    desktop.handshake();
    desktop.ask<LoginRequest>("user1", printedPasswordOf("user1", program), ClientType::Windows, "", false);
    HttpTestClient web(program.port());
    web.setHeader("Authorization",
                  "Basic " + ("admin:" + printedPasswordOf("admin", program)).toUtf8().toBase64());

    const QJsonValue room = lastOf(web.get("/api/v1/rooms").json().value("rooms"));
    ASSERT_EQ(room["displayName"], "Welcome!");
    const QString messages = QString("/api/v1/rooms/%1/messages").arg(room["roomId"].toInteger());

    EXPECT_EQ(web.postJson(messages, {{"content", "Lunch?"}}).m_status, 200);
    const TextMessage message = desktop.waitFor<TextMessageCreatedEvent>().textMessage();
    EXPECT_EQ(message.m_text, "Lunch?");
    EXPECT_EQ(lastOf(web.get(messages).json().value("messages"))["text"], "Lunch?");

    const QString attachments = QString("/api/v1/messages/%1/attachments").arg(message.m_textMessageId);
    EXPECT_EQ(web.postForm(attachments, {FormPart::file("menu.txt", "Soup, then cake.")}).m_status, 200);
    const qint64 attachmentId = desktop.waitFor<AttachmentCreatedEvent>().attachment().m_attachmentId;
    const QString file = QString("/api/v1/attachments/%1/menu.txt").arg(attachmentId);
    EXPECT_EQ(web.get(file).m_body, "Soup, then cake.");
    // Offsets count from 0: "Soup, then " takes bytes 0 to 10, so an open range from 11 yields the
    // last five bytes.
    EXPECT_EQ(web.get(file, {{"Range", "bytes=11-"}}).m_body, "cake.");
}

} // namespace
