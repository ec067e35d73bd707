// One walk through the whole program, from an empty directory, by every road that leads into it.
#include "client_server_protocol/messages/Calls.h"
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Presence.h"
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "client_server_protocol/messages/Users.h"
#include "client_server_protocol/messages/Voice.h"
#include "common/RandomUtil.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/client/Transfers.h"
#include "support/client/UdpTestClient.h"
#include "support/http/HttpTestClient.h"
#include "support/http/WebSocketTestClient.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

#include <QRegularExpression>

using namespace client_server_protocol;
using namespace testing;

namespace {

// A client that is fully usable once built: it has shaken hands, logged in and opened its UDP
// side. A failed login is only recorded by EXPECT_EQ, so the constructor then still goes on to
// wait for the key.
struct Desktop : LoggedInClient
{
    Desktop(quint16 port, const QString& userName, const QString& password) : LoggedInClient(port)
    {
        handshake();
        const LoginResponse login = ask<LoginRequest>(userName, password, ClientType::Windows, "", false);
        EXPECT_EQ(login.status(), LoginResponseStatus::Success);
        m_userId = login.userId();
        // The UDP side needs both the session id from the answer and the key, which comes as an
        // event of its own, so it cannot be built any earlier.
        m_udp.emplace(port, login.userSessionId(), waitFor<UdpCryptKeyChangedEvent>().udpCryptKey());
    }

    // The same rooms fill the first two sets of the request, and the other two stay empty. The
    // caller must do this on both sides before a voice is sent.
    void listenAndTalkIn(const FlatSet<qint64>& roomIds)
    {
        ask<SetUserIntercomSummaryRequest>(roomIds, roomIds, FlatSet<qint64>(), FlatSet<qint64>());
        m_udp->catchUp();
    }

    std::optional<UdpTestClient> m_udp;
};

// Polls the output until the whole line is there, then matches it again to cut out the password.
// The line end belongs to the pattern, since a half-printed line would otherwise yield a shortened
// password. If the line never comes, the result is empty.
QString printedPasswordOfAdmin(ServerProgram& server)
{
    const QRegularExpression line(R"(Created account admin with password (\w+)\r?\n)");
    EXPECT_TRUE(waitUntil([&] { return server.output().contains(line); }));
    return line.match(server.output()).captured(1);
}

TEST(WholeProgram, servesEveryKindOfClientAndKeepsItAllOverAKill)
{
    const TemporaryDatabase data;
    const SslArgs sslArgs = writeTestCertificate(data.folder());
    // Held in an optional so that the program can later be replaced while the data folder stays.
    std::optional<ServerProgram> server(std::in_place, data.folder(), sslArgs);
    const QString adminsPassword = printedPasswordOfAdmin(*server);

    // An account, a room, a message and a file
    Desktop admin(server->port(), "admin", adminsPassword);
    const qint64 annsId =
        admin.ask<CreateUserRequest>("ann", "s3cret", UserProperties()).createdUser().m_userId;
    Desktop ann(server->port(), "ann", "s3cret");
    const qint64 roomId = admin.ask<CreatePublicRoomRequest>("Project").createdRoomId();
    // Ann must be a member before the message is created, or its event would not reach her
    // connection.
    admin.ask<AddUserToPublicRoomRequest>(annsId, roomId);
    const qint64 messageId =
        admin
            .ask<CreateTextMessageRequest>(roomId, 0, TextMessageType::Regular, TextMarkupType::TextPlain,
                                           "From the desktop", QByteArray())
            .createdTextMessageId();
    EXPECT_EQ(ann.waitFor<TextMessageCreatedEvent>().textMessage().m_text, "From the desktop");
    // Random bytes make a lost, repeated or misplaced piece show up in the comparison.
    const QByteArray file = RandomUtil::randomByteArray(300'000);
    const qint64 attachmentId = upload(admin, messageId, file);
    EXPECT_EQ(download(ann, attachmentId), file);

    // A call
    admin.ask<StartCallRequest>(roomId, FlatSet<qint64>{annsId});
    // The caller's id is taken from the event, so accepting also proves that the ringing reached
    // Ann.
    ann.ask<AcceptCallRequest>(roomId, ann.waitFor<IncomingCallEvent>().callerUserId());
    EXPECT_EQ(admin.waitFor<CallAcceptedEvent>().calleeUserId(), annsId);
    admin.listenAndTalkIn({roomId});
    ann.listenAndTalkIn({roomId});
    const TarnelAudioFrame voice = TarnelAudioFrame::of("voice", 17, 4711);
    admin.m_udp->send(TransmitOpusFrameCommand(roomId, voice));
    EXPECT_EQ(ann.m_udp->waitFor<OpusFrameEvent>().audioFrame(), voice);

    // A browser
    HttpTestClient browser(server->port());
    const HttpAnswer login = browser.postJson("/api/v1/login", {{"userName", "ann"}, {"password", "s3cret"}});
    // The cookie is put together by hand because the WebSocket and the browser after the restart
    // present it too.
    const QString cookie = "TarnelUserSessionId=" + login.cookie("TarnelUserSessionId");
    browser.setHeader("Cookie", cookie);
    // Opened before the message is posted, so that the event finds a listener.
    WebSocketTestClient events(server->port(), cookie);
    const QString messagesPath = QString("/api/v1/rooms/%1/messages").arg(roomId);
    EXPECT_EQ(browser.postJson(messagesPath, {{"content", "From the browser"}}).m_status, 200);
    EXPECT_TRUE(events.takeTexts().join('\n').contains("From the browser"));
    // The condition passes over other message events that may be queued for the admin.
    admin.waitFor<TextMessageCreatedEvent>(
        [](const auto& event) { return event.textMessage().m_text == "From the browser"; });

    // A kill. The browser stays logged in.
    server.emplace(data.folder(), sslArgs);
    HttpTestClient laterBrowser(server->port());
    laterBrowser.setHeader("Cookie", cookie);
    EXPECT_THAT(laterBrowser.get(messagesPath).m_body.toStdString(),
                AllOf(HasSubstr("From the desktop"), HasSubstr("From the browser")));
    EXPECT_EQ(laterBrowser.get(QString("/api/v1/attachments/%1/file.bin").arg(attachmentId)).m_body, file);
    Desktop laterAdmin(server->port(), "admin", adminsPassword);
    EXPECT_EQ(download(laterAdmin, attachmentId), file);
    // This output is that of the second program alone. A new admin account here would mean that
    // the stored data had not been found.
    EXPECT_FALSE(server->output().contains("Created account"));
}

} // namespace
