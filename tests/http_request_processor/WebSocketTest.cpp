#include "client_server_protocol/messages/TextMessages.h"
#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "http_request_processor/web_socket/Outbox.h"
#include "http_request_processor/web_socket/WebSocketServer.h"
#include "server/TarnelServer.h"
#include "support/http/HttpTestClient.h"
#include "support/http/WebSocketTestClient.h"
#include "support/server/ServerFixture.h"
#include "support/storage/FullDisk.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QTcpServer>

namespace {

class Browser : public WebSocketTestClient
{
public:
    using WebSocketTestClient::WebSocketTestClient;

    // The texts in short: "Type name/unread count" for a room, "Type text/comments/attachments" for messages.
    QStringList takeEvents()
    {
        QStringList events;
        for (const QString& text : takeTexts()) {
            const QJsonDocument event = QJsonDocument::fromJson(text.toUtf8());
            const QJsonValue data = event["data"];
            QString line = event["type"].toString();
            if (const QJsonValue room = data["room"]; room.isObject())
                line += QString(" %1/%2")
                            .arg(room["displayName"].toString())
                            .arg(room["unreadMessageCount"].toInt())
                        + (room["isPinned"].toBool() ? " pinned" : "");
            for (const QJsonValue message : data["messages"].toArray())
                line += QString(" %1/%2/%3")
                            .arg(message["text"].toString())
                            .arg(message["commentCount"].toInt())
                            .arg(message["attachments"].toArray().size());
            events += line;
        }
        return events;
    }
};

class WebSockets : public ServerFixture
{
protected:
    QString webLogIn(const User& user)
    {
        const HttpAnswer answer = HttpTestClient(port()).postJson(
            "/api/v1/login", {{"userName", user.m_userName}, {"password", user.m_userName}});
        return "TarnelUserSessionId=" + answer.cookie("TarnelUserSessionId");
    }

    Browser browserOf(const User& user) { return Browser(port(), webLogIn(user)); }

    // A client that speaks no more of the protocol than a test makes it.
    void upgrade(HttpTestClient& client, const User& user)
    {
        const HttpHeaders headers{{"Connection", "Upgrade"},
                                  {"Upgrade", "websocket"},
                                  {"Sec-WebSocket-Version", "13"},
                                  {"Sec-WebSocket-Key", "dGhlIHNhbXBsZSBub25jZQ=="},
                                  {"Cookie", webLogIn(user)}};
        const HttpAnswer answer = client.get("/api/v1/events", headers);
        ASSERT_EQ(answer.m_status, 101);
        EXPECT_EQ(answer.header("Server"), "Tarnel WebSocket Server");
    }

    TextMessage addReply(const User& author, const Room& room, const TextMessage& parent)
    {
        return messages()->createTextMessage(author.m_userId, room.m_roomId, parent.m_textMessageId,
                                             TextMessageType::Regular, TextMarkupType::TextPlain, "Reply",
                                             {});
    }

    TextMessageEngine* messages() const { return engine()->textMessageEngine(); }

    const User m_ann = addUser("ann"), m_bob = addUser("bob"), m_eve = addUser("eve");
    const Room m_lobby = addPublicRoom({m_ann, m_bob});
};

using Events = QStringList;

} // namespace

TEST_F(WebSockets, tellEachMemberOfAMessageAndOfHisViewOfTheRoom)
{
    const User cy = addUser("cy");
    const Room room = addPublicRoom({m_ann, m_bob, cy}, "Team");
    UserToRoomRelation pinned = engine()->userToRoomRelationEngine()->findUserToRoomRelationByUserIdAndRoomId(
        cy.m_userId, room.m_roomId);
    pinned.m_properties.m_isPinned = true;
    engine()->userToRoomRelationEngine()->updateUserToRoomRelation(pinned);
    const QString bobsCookie = webLogIn(m_bob);
    Browser ann = browserOf(m_ann), bob(port(), bobsCookie), bobsOtherTab(port(), bobsCookie),
            cys = browserOf(cy), eve = browserOf(m_eve);

    logIn(m_ann).ask<client_server_protocol::CreateTextMessageRequest>(
        room.m_roomId, 0, TextMessageType::Regular, TextMarkupType::TextPlain, "Grüße",
        TextMessageProperties().toByteArray());

    EXPECT_EQ(ann.takeEvents(), (Events{"TextMessagesCreated Grüße/0/0", "RoomUpdated Team/0"}));
    EXPECT_EQ(bob.takeEvents(), (Events{"TextMessagesCreated Grüße/0/0", "RoomUpdated Team/1"}));
    EXPECT_EQ(bobsOtherTab.takeEvents(), (Events{"TextMessagesCreated Grüße/0/0", "RoomUpdated Team/1"}));
    EXPECT_EQ(cys.takeEvents(), (Events{"TextMessagesCreated Grüße/0/0", "RoomUpdated Team/1 pinned"}));
    EXPECT_EQ(eve.takeEvents(), Events());
}

TEST_F(WebSockets, tellOfRepliesAndTheirParents)
{
    const TextMessage parent = addTextMessage(m_bob, m_lobby);
    Browser bob = browserOf(m_bob);
    m_log.take();

    const TextMessage reply = addReply(m_ann, m_lobby, parent);
    EXPECT_EQ(bob.takeEvents(), (Events{"TextMessagesCreated Reply/0/0", "TextMessagesUpdated Hello/1/0",
                                        "RoomUpdated Lobby/1"}));
    const TextMessage replyToReply = addReply(m_ann, m_lobby, reply);
    EXPECT_EQ(bob.takeEvents(), (Events{"TextMessagesCreated Reply/0/0", "TextMessagesUpdated Reply/1/0",
                                        "RoomUpdated Lobby/2"}));
    messages()->deleteTextMessageByTextMessageId(replyToReply.m_textMessageId);
    bob.takeEvents();
    messages()->deleteTextMessageByTextMessageId(reply.m_textMessageId);
    EXPECT_EQ(bob.takeEvents(),
              (Events{"TextMessageDeleted", "TextMessagesUpdated Hello/0/0", "RoomUpdated Lobby/0"}));
    messages()->deleteTextMessageByTextMessageId(parent.m_textMessageId);
    EXPECT_THAT(
        bob.takeTexts(),
        testing::ElementsAre(
            QString("{\n    \"data\": {\n        \"messageId\": %1,\n        \"parentMessageId\": 0,\n"
                    "        \"roomId\": %2\n    },\n    \"type\": \"TextMessageDeleted\"\n}\n")
                .arg(parent.m_textMessageId)
                .arg(m_lobby.m_roomId),
            testing::_));
    EXPECT_EQ(m_log.take(QtWarningMsg), QStringList());
}

TEST_F(WebSockets, showNobodyAMessageOfARoomThatHeIsNotIn)
{
    const Room secret = addPublicRoom({m_ann}, "Secret");
    const TextMessage hidden = addTextMessage(m_ann, secret, "Hidden"),
                      open = addTextMessage(m_ann, m_lobby, "Open");
    Browser ann = browserOf(m_ann), bob = browserOf(m_bob);

    messages()->setTextMessageReadTimestamps(m_ann.m_userId,
                                             {{hidden.m_textMessageId, 1}, {open.m_textMessageId, 1}});
    EXPECT_EQ(ann.takeEvents(), (Events{"TextMessagesUpdated Hidden/0/0 Open/0/0", "RoomUpdated Lobby/0",
                                        "RoomUpdated Secret/0"}));
    EXPECT_EQ(bob.takeEvents(), (Events{"TextMessagesUpdated Open/0/0", "RoomUpdated Lobby/1"}));

    addReply(m_bob, m_lobby, hidden);
    EXPECT_EQ(bob.takeEvents(), (Events{"TextMessagesCreated Reply/0/0", "RoomUpdated Lobby/1"}));

    engine()->userToRoomRelationEngine()->deleteUserToRoomRelationByUserIdAndRoomId(m_bob.m_userId,
                                                                                    m_lobby.m_roomId);
    addTextMessage(m_ann, m_lobby);
    EXPECT_EQ(bob.takeEvents(), Events());
}

TEST_F(WebSockets, tellOfAnAttachmentOnceItIsReadyAndWhenItMovesOrGoes)
{
    const TextMessage message = addTextMessage(m_ann, m_lobby);
    Browser bob = browserOf(m_bob), eve = browserOf(m_eve);
    AttachmentEngine* attachments = engine()->attachmentEngine();

    const qint64 id = attachments->createAttachment(message.m_textMessageId, "a.txt", 1).m_attachmentId;
    attachments->updateAttachmentState(id, AttachmentState::UploadFromClientToServerInProgress);
    EXPECT_EQ(bob.takeEvents(), Events());
    attachments->updateAttachmentState(id, AttachmentState::ReadyForDownloadFromServerToClient);
    EXPECT_EQ(bob.takeEvents(), (Events{"TextMessagesUpdated Hello/0/1"}));

    const TextMessage other = addTextMessage(m_ann, m_lobby, "Other");
    bob.takeEvents();
    attachments->moveAttachmentToAnotherTextMessage(id, other.m_textMessageId);
    EXPECT_EQ(bob.takeEvents(), (Events{"TextMessagesUpdated Other/0/1", "TextMessagesUpdated Hello/0/0"}));
    attachments->deleteAttachmentByAttachmentId(id);
    EXPECT_EQ(bob.takeEvents(), (Events{"TextMessagesUpdated Other/0/0"}));
    EXPECT_EQ(eve.takeEvents(), Events());
}

TEST_F(WebSockets, showTheFirstThousandFilesOfAMessage)
{
    const TextMessage message = addTextMessage(m_ann, m_lobby);
    AttachmentEngine* attachments = engine()->attachmentEngine();
    for (int i = 0; i <= 1001; ++i) {
        const qint64 id = attachments->createAttachment(message.m_textMessageId, "a.txt", 1).m_attachmentId;
        attachments->updateAttachmentState(id, AttachmentState::ReadyForDownloadFromServerToClient);
    }
    Browser bob = browserOf(m_bob);
    attachments->deleteAttachmentByAttachmentId(1);
    EXPECT_EQ(bob.takeEvents(), Events{"TextMessagesUpdated Hello/0/1000"});
}

TEST_F(WebSockets, tellOfRooms)
{
    Browser ann = browserOf(m_ann), bob = browserOf(m_bob), eve = browserOf(m_eve);

    addPrivateRoom(m_ann, m_eve);
    Room renamed = m_lobby;
    renamed.m_roomName = "Hall";
    engine()->roomEngine()->updateRoom(renamed);
    engine()->roomEngine()->deleteRoomByRoomId(m_lobby.m_roomId);

    EXPECT_EQ(ann.takeEvents(), (Events{"RoomCreated eve/0", "RoomUpdated Hall/0", "RoomDeleted"}));
    EXPECT_EQ(bob.takeEvents(), (Events{"RoomUpdated Hall/0", "RoomDeleted"}));
    EXPECT_EQ(eve.takeEvents(), (Events{"RoomCreated ann/0"}));
}

TEST_F(WebSockets, tellNothingThatWasNotCommitted)
{
    Browser bob = browserOf(m_bob);
    addTextMessage(m_ann, m_lobby, "Lost");
    {
        const FullDisk fullDisk;
        ASSERT_TRUE(waitUntil([&] { return !engine()->commitQueue()->isTransactionOpen(); }));
    }
    addTextMessage(m_ann, m_lobby, "Kept");
    EXPECT_EQ(bob.takeEvents(), (Events{"TextMessagesCreated Kept/0/0", "RoomUpdated Lobby/1"}));
}

TEST_F(WebSockets, needTheCookieOfALiveSession)
{
    const QString good = webLogIn(m_ann);
    for (const QString& cookies : {QString(), good.toLower(), good.chopped(2), good.chopped(1) + "; " + good})
        EXPECT_EQ(Browser(port(), cookies).closure(), "1008 Authentication failed") << cookies.toStdString();
    EXPECT_TRUE(m_log.contains("Cannot parse userSessionIdHex:"));
    EXPECT_FALSE(m_log.contains(good.right(20).chopped(2)));

    Browser ann(port(), "a=b; TarnelUserSessionId=00; " + good);
    addTextMessage(m_bob, m_lobby);
    EXPECT_EQ(ann.takeEvents().size(), 2);
}

TEST_F(WebSockets, openOnAConnectionThatAProxyHasKept)
{
    HttpTestClient proxy(port());
    EXPECT_EQ(proxy.get("/").m_status, 200);
    upgrade(proxy, m_ann);
    addTextMessage(m_bob, m_lobby);
    EXPECT_TRUE(waitUntil([&] { return proxy.unreadBytes().contains("TextMessagesCreated"); }));
}

TEST_F(WebSockets, closeWithTheirSession)
{
    const QString cookie = webLogIn(m_ann);
    Browser leaving(port(), cookie), staying = browserOf(m_ann);

    EXPECT_EQ(HttpTestClient(port()).ask("POST", "/api/v1/logout", {{"Cookie", cookie}}).m_status, 200);
    EXPECT_EQ(leaving.closure(), "1000");
    EXPECT_EQ(Browser(port(), cookie).closure(), "1008 Authentication failed");
    addTextMessage(m_bob, m_lobby);
    EXPECT_EQ(staying.takeEvents().size(), 2);

    User suspended = m_ann;
    suspended.m_status = UserStatus::Suspended;
    engine()->userEngine()->updateUser(suspended);
    EXPECT_EQ(staying.closure(), "1000");
}

TEST_F(WebSockets, areToldWhenTheServerStops)
{
    Browser ann = browserOf(m_ann);
    stop();
    EXPECT_THAT(ann.closure().toStdString(), testing::StartsWith("1001"));
}

TEST_F(WebSockets, takeNoLongMessage)
{
    Browser ann = browserOf(m_ann);
    ann.m_socket.sendTextMessage("Dropped unread");
    EXPECT_EQ(ann.takeEvents(), Events());
    ann.m_socket.sendTextMessage(QString(10'000, 'x'));
    EXPECT_THAT(ann.closure().toStdString(), testing::StartsWith("1009"));
}

TEST_F(WebSockets, bringALongEventWholeAndInItsPlace)
{
    Browser bob = browserOf(m_bob);
    const TextMessage before = addTextMessage(m_ann, m_lobby, "Before");
    const QString text = QString(1 << 20, u'é') + "\"";
    addTextMessage(m_ann, m_lobby, text);
    addTextMessage(m_ann, m_lobby, "After");

    // The client's ping overtakes none of it.
    EXPECT_EQ(bob.takeEvents(), (Events{"TextMessagesCreated Before/0/0", "RoomUpdated Lobby/1",
                                        "TextMessagesCreated " + text + "/0/0", "RoomUpdated Lobby/2",
                                        "TextMessagesCreated After/0/0", "RoomUpdated Lobby/3"}));
}

TEST_F(WebSockets, bringWhatHappenedBeforeTheyClose)
{
    const QString cookie = webLogIn(m_bob);
    Browser bob(port(), cookie);
    addTextMessage(m_ann, m_lobby, QString(3 << 20, 'x'));
    EXPECT_EQ(HttpTestClient(port()).ask("POST", "/api/v1/logout", {{"Cookie", cookie}}).m_status, 200);
    EXPECT_EQ(bob.closure(), "1000");
    EXPECT_EQ(bob.m_texts.size(), 2);
}

TEST_F(WebSockets, tellOneWhoIsBehindNoMoreThanHeWasAllowedToSee)
{
    HttpTestClient slow(port());
    upgrade(slow, m_bob);
    slow.stopReading();
    const TextMessage message = addTextMessage(m_ann, m_lobby, "Hello");
    for (int i = 0; i < 12; ++i) // more than the network takes
        addTextMessage(m_ann, m_lobby, QString(1 << 20, 'x'));

    const auto edit = [&](const QString& text) {
        TextMessage edited = messages()->findTextMessageByTextMessageId(message.m_textMessageId);
        edited.m_text = text;
        EXPECT_TRUE(messages()->updateTextMessage(edited));
    };
    edit("First");
    edit("Second");
    engine()->userToRoomRelationEngine()->deleteUserToRoomRelationByUserIdAndRoomId(m_bob.m_userId,
                                                                                    m_lobby.m_roomId);
    edit("Third");
    messages()->deleteTextMessageByTextMessageId(message.m_textMessageId);

    addTextMessage(m_ann, addPublicRoom({m_ann, m_bob}), "Last");
    slow.resumeReading();
    EXPECT_TRUE(waitUntil([&] { return slow.unreadBytes().contains("Last"); }));
    EXPECT_FALSE(slow.unreadBytes().contains("First"));
    EXPECT_EQ(slow.unreadBytes().count("Second"), 1);
    EXPECT_FALSE(slow.unreadBytes().contains("Third"));
    EXPECT_FALSE(slow.unreadBytes().contains("TextMessageDeleted"));
}

TEST_F(WebSockets, dropAClientThatNeverReads)
{
    HttpTestClient deaf(port());
    upgrade(deaf, m_bob);
    deaf.stopReading();
    Browser eve = browserOf(m_eve);

    for (int count = 0; count < 80 && !m_log.contains("Dropping a WebSocket"); ++count) {
        addTextMessage(m_ann, m_lobby, QString(1 << 20, 'x'));
        eve.takeEvents();
    }
    EXPECT_TRUE(deaf.waitUntilClosed());
}

TEST_F(WebSockets, leaveNothingBehind)
{
    WebSocketServer webSockets(engine(), server()->userSessionPool());
    webSockets.setHandshakeTimeout(1'000);
    QTcpServer listener;
    ASSERT_TRUE(listener.listen(QHostAddress::LocalHost));
    QObject::connect(&listener, &QTcpServer::newConnection,
                     [&] { webSockets.handleConnection(listener.nextPendingConnection()); });

    for (const char* bytes :
         {"GET / HTTP/1.1\r\nUpgrade: websocket\r\n", "GET / HTTP/1.1\r\nUpgrade: websocket\r\n\r\n"}) {
        HttpTestClient client(listener.serverPort(), HttpTestClient::Plain);
        client.sendRaw(bytes);
        EXPECT_TRUE(client.waitUntilClosed());
    }
    for (const QByteArray& lastWords : {QByteArray(), hex("88 80 00000000"), hex("ff ff ff ff")}) {
        HttpTestClient client(listener.serverPort(), HttpTestClient::Plain);
        upgrade(client, m_ann);
        client.sendRaw(lastWords);
        EXPECT_TRUE(lastWords.isEmpty() || client.waitUntilClosed());
    }
    {
        HttpTestClient client(listener.serverPort(), HttpTestClient::Plain);
        upgrade(client, m_ann);
        client.stopReading();
        for (int i = 0; i < 12; ++i)
            addTextMessage(m_bob, m_lobby, QString(1 << 20, 'x'));
        EXPECT_TRUE(waitUntil([&] { return client.socket().bytesAvailable() > 0; }));
    }
    EXPECT_TRUE(waitUntil([&] { return webSockets.children().isEmpty(); }));
    addTextMessage(m_bob, m_lobby);
}

TEST_F(WebSockets, takeThePiecesOfAPingInOrder)
{
    WebSocketServer webSockets(engine(), server()->userSessionPool());
    QTcpServer listener;
    ASSERT_TRUE(listener.listen(QHostAddress::LocalHost));
    QTcpSocket* socket = nullptr;
    QObject::connect(&listener, &QTcpServer::newConnection, [&] {
        socket = listener.nextPendingConnection();
        webSockets.handleConnection(socket);
    });
    HttpTestClient client(listener.serverPort(), HttpTestClient::Plain);
    upgrade(client, m_bob);
    client.stopReading();
    while (socket->bytesToWrite() < Outbox::PortionSize) {
        addTextMessage(m_ann, m_lobby, QString(60'000, 'x'));
        runPendingEvents();
    }
    client.sendRaw(hex("89 81 00"));
    ASSERT_TRUE(waitUntil([&] { return socket->isTransactionStarted(); }));

    // The rest comes when all events have gone, but before the next turn of the connection. Then a good-bye.
    client.resumeReading();
    while (socket->bytesToWrite() > 0) {
        client.socket().waitForReadyRead(1);
        socket->waitForBytesWritten(1);
    }
    client.sendRaw(hex("000000 2a 88 80 00000000"));
    EXPECT_TRUE(client.socket().waitForBytesWritten() && socket->waitForReadyRead());
    EXPECT_TRUE(client.waitUntilClosed());
    EXPECT_TRUE(client.unreadBytes().contains(hex("8a 01 2a 88")));
}
