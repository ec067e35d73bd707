// The real program with the real services' addresses. A proxy leads them to the peer, whose certificate
// stands in for the system's bundle in a mount namespace of the program's own.
#include "client_server_protocol/messages/Calls.h"
#include "client_server_protocol/messages/PushNotifications.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "common/files/FileUtil.h"
#include "network/AesCrypt.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/push/PushPeer.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

#include <QDateTime>

using namespace client_server_protocol;
using namespace testing;

namespace {

// The test data has a single public room, and the test counts on its having this id.
constexpr qint64 RoomId = 1;

// Wraps the server in a mount namespace and plays the outside world with one peer. The peer and
// the folder are declared before the program, so they are still there when the program ends.
struct OutgoingConnections : Test
{
    // Tries the namespace and the mount with a command that does nothing. A failure here is the
    // machine's and says nothing about the server, so the test is skipped.
    void SetUp() override
    {
        if (Program("unshare", trusting({"true"})).waitForExit() != 0)
            GTEST_SKIP() << "This machine allows no mount namespaces.";
    }

    // Builds the arguments of unshare. The shell takes the first word after its script as $0, here
    // the certificate, and the rest as "$@", the command to run. The mount is seen only inside the
    // namespace. exec puts the command in the shell's place, so the process that the test watches
    // and ends is the server itself.
    QStringList trusting(const QStringList& command) const
    {
        return QStringList{"--map-root-user",
                           "--mount",
                           "sh",
                           "-c",
                           R"(mount --bind "$0" /etc/ssl/certs/ca-certificates.crt && exec "$@")",
                           peer.certificatePath()}
               + command;
    }

    // env takes the NAME=value words up to the first word without an equals sign and runs that as
    // the command. The environment must therefore stand before the path of the server.
    void launch(const QStringList& environment, const QStringList& arguments)
    {
        // This certificate is the one the server shows its clients. It has nothing to do with the
        // peer's, which the server must trust.
        const SslArgs ssl = writeTestCertificate(data.folder());
        const QStringList server{TARNEL_SERVER,
                                 "--listen",
                                 "127.0.0.1:0",
                                 "--storage-dir",
                                 data.folder(),
                                 "--ssl-certificate",
                                 ssl.m_sslCertificatePath,
                                 "--ssl-private-key",
                                 ssl.m_sslPrivateKeyPath};
        program.emplace("unshare", trusting(QStringList{"env"} + environment + server + arguments));
    }

    // Expects "secret" as the password of every account, as the test data sets it.
    // InitConnectionRequest needs the session id that the login returns.
    std::unique_ptr<TestClient> logIn(const char* userName, ClientType type, const char* deviceToken = "")
    {
        auto client = std::make_unique<TestClient>(program->port());
        client->handshake();
        const auto login = client->ask<LoginRequest>(userName, "secret", type, deviceToken, true);
        client->ask<InitConnectionRequest>(login.userSessionId());
        return client;
    }

    // Waits for the end of the connection, so that whatever the test does next finds the phone
    // away.
    void leave(TestClient* client)
    {
        client->close();
        ASSERT_TRUE(client->waitUntilClosed());
    }

    PushPeer peer;
    TemporaryDatabase data;
    std::optional<ServerProgram> program;
};

TEST_F(OutgoingConnections, bringPushesToAPhoneThatIsAway)
{
    const QString testData = data.folder() + "/test-data.json";
    ASSERT_TRUE(FileUtil::writeAll(testData, R"({"password": "secret", "users": 3, "publicRooms": 1})"));
    // The empty no_proxy overrides a list inherited from the machine, which could lead some
    // requests past the proxy.
    launch({"https_proxy=" + peer.proxyUrl(), "no_proxy=", "TARNEL_PUSH_TOKEN_URL=" + peer.url("/tokens")},
           {"--test-data-filler-config", testData});
    // The accounts exist only after this line, so no login may come earlier.
    ASSERT_TRUE(program->waitForOutput("Test data generated."));

    const QByteArray key = AesCrypt::generateCryptKey();
    const auto iPhone = logIn("user2", ClientType::iOS, "0123abcd");
    iPhone->ask<SetPushNotificationEncryptionKeyRequest>(key);
    // The phone now has two tokens: messages and nudges go to the one from its login, calls to
    // this one.
    iPhone->ask<SetVoIPDeviceTokenRequest>("cafe");
    leave(iPhone.get());
    const auto reader = logIn("user3", ClientType::Android, "user3's phone");
    const auto admin = logIn("user1", ClientType::Windows);

    // Taken before the message is sent, so the difference below also contains the time the request
    // takes. It can exceed the delay of 5000 ms but never hide a shorter one by starting late.
    const qint64 sentUtcMillis = QDateTime::currentMSecsSinceEpoch();
    admin->ask<CreateTextMessageRequest>(RoomId, 0, TextMessageType::Regular, TextMarkupType::TextPlain,
                                         "The safe is open", TextMessageProperties().toByteArray());
    // User3 reads the message while its push is held back. Until the push for all users, the test
    // expects pushes for the iPhone alone.
    reader->ask<SetTextMessagesReadTimestampsRequest>(QList<qint64>{1}, QList<qint64>());
    const PeerRequest push = peer.waitForPush();
    EXPECT_GE(push.m_utcMillis - sentUtcMillis, 5000);
    EXPECT_EQ(push.header(":authority") + push.path(), "api.push.apple.com/3/device/0123abcd");
    EXPECT_EQ(push.payload(key)["body"].toString(), "The safe is open");
    // The text may be found only after decrypting with the key, as the line before does.
    EXPECT_FALSE(push.m_body.contains("safe"));

    admin->ask<SendNudgeRequest>(RoomId, FlatSet<qint64>{2});
    EXPECT_EQ(peer.waitForPush().payload(key)["body"].toString(), "user1 is nudging you");

    admin->ask<StartCallRequest>(RoomId, FlatSet<qint64>{2});
    const PeerRequest call = peer.waitForPush();
    EXPECT_EQ(call.deviceToken(), "cafe");
    EXPECT_EQ(call.payload(key)["title"].toString(), "user1");

    // Reaches both phones, in no fixed order. The iPhone's payload is read without its key here,
    // so it has no title and the default "encrypted" takes its place. User3 has set no key and
    // gets a readable "Test".
    admin->ask<TestPushNotificationRequest>(PushNotificationTarget::AllUsers);
    QStringList tests;
    for (const PeerRequest& test : peer.waitForPushes(2))
        tests += test.header(":authority") + ' ' + test.payload()["title"].toString("encrypted");
    EXPECT_THAT(tests, UnorderedElementsAre("api.push.apple.com encrypted", "fcm.googleapis.com Test"));

    // One token has to do for the whole test.
    EXPECT_THAT(peer.tokenRequests(), SizeIs(1));
    // Neither a device token nor the text of a message may get into what the server prints.
    EXPECT_THAT((program->output() + program->errorOutput()).toStdString(),
                Not(AnyOf(HasSubstr("0123abcd"), HasSubstr("apns-1"), HasSubstr("The safe"))));
}

TEST_F(OutgoingConnections, reachTheControlServerAtTheFirstAttempt)
{
    // Leaves host and port without the scheme, the form in which the option takes them.
    const QString address = QUrl(peer.url({})).authority();
    launch({}, {"--cloud", "--control-server", address});
    EXPECT_TRUE(program->waitForOutput("Connected to the control server " + address));
    // A failed attempt would have been printed before the success that was just waited for.
    EXPECT_THAT(program->errorOutput().toStdString(), Not(HasSubstr("Cannot connect")));
}

} // namespace
