// Services that misbehave.
#include "SenderFixture.h"

#include <QElapsedTimer>
#include <QTcpServer>

using namespace testing;

namespace {

using PushFaults = SenderFixture;

// The warnings start with this, and the reason follows.
constexpr char Failed[] = "A push notification to user 2 through APNs failed: ";

TEST_F(PushFaults, costOnePushAndOneWarningWithoutSecrets)
{
    // The redirection leads back to the same peer, so following it would show up as another push.
    // For the connection that is hung up, the empty reason leaves the wording open.
    const std::pair<QJsonObject, std::string> cases[] = {
        {{{"status", 410}}, "status 410"},
        {{{"status", 401}}, "status 401"},
        {{{"status", 307}, {"headers", QJsonObject{{"location", peer.url("/elsewhere")}}}}, "status 307"},
        {{{"behaviour", "hangUp"}}, ""},
    };
    for (const auto& [rule, reason] : cases) {
        peer.answer("abc1", rule);
        testPushTo(iPhone());
        // Neither the token of the device nor the access token may get into the log.
        EXPECT_THAT(waitForWarning(),
                    AllOf(StartsWith(Failed + reason), Not(HasSubstr("abc1")), Not(HasSubstr("apns-1"))));
        expectNoPush();
    }
}

TEST_F(PushFaults, aServiceThatDoesNotFinishIsGivenUpAndGetsANewConnection)
{
    // One limit for both cases below: an answer that does not come at all and one that does not
    // come to its end.
    config.m_requestTimeoutMs = 2000;
    peer.answer("abc1", {{"behaviour", "silent"}});
    peer.answer("abc2", {{"behaviour", "trickle"}});
    // The client port tells connections apart. The push at the end must come from another port
    // than this one.
    const int connection = testPushTo(iPhone("abc1")).m_clientPort;
    testPushTo(iPhone("abc2"));
    testPushTo(android()); // is not held up

    QStringList warnings;
    ASSERT_TRUE(waitUntil([&] { return (warnings += log.take(QtWarningMsg)).size() >= 2; }));
    EXPECT_THAT(warnings, Each(Failed + QString("no answer in time")));
    EXPECT_NE(testPushTo(iPhone()).m_clientPort, connection);
}

TEST_F(PushFaults, aServiceThatCannotProveItsNameIsSentNothing)
{
    PushPeer stranger(PushPeer::Untrusted);
    const std::pair<QString, const char*> cases[] = {
        {stranger.url({}), "SelfSignedCertificate"},
        {peer.url({}).replace("127.0.0.1", "localhost"), "HostNameMismatch"},
        {"https://127.0.0.1:1", "ConnectionRefusedError"},
    };
    for (const auto& [url, reason] : cases) {
        // The old sender has to go, so that the next call of sender() works with the new address.
        m_sender.reset();
        config.m_apnsUrl = url;
        sender().sendTestPushNotification(iPhone());
        EXPECT_THAT(waitForWarning(), AllOf(HasSubstr("wait, as APNs cannot be reached"), HasSubstr(reason)));
    }
    EXPECT_THAT(stranger.pushes() + peer.pushes(), IsEmpty());
}

TEST_F(PushFaults, doNotHoldUpTheEnd)
{
    // Accepts connections but never says a word, so the TLS handshake with it does not end. The
    // other push, to the Android phone, waits for its answer instead. With a timeout of an hour
    // neither wait ends by itself while the sender is destroyed.
    QTcpServer mute;
    ASSERT_TRUE(mute.listen(QHostAddress::LocalHost));
    config.m_apnsUrl = QString("https://127.0.0.1:%1").arg(mute.serverPort());
    config.m_requestTimeoutMs = 3'600'000;
    peer.answer("messages:send", {{"behaviour", "silent"}});
    sender().sendTestPushNotification(iPhone());
    testPushTo(android());
    // Only now is the sender known to be in the middle of connecting.
    ASSERT_TRUE(waitUntil([&] { return mute.hasPendingConnections(); }));

    QElapsedTimer clock;
    clock.start();
    m_sender.reset();
    EXPECT_LT(clock.elapsed(), 4000) << "Qt gives up on a thread after 5 s";
    // Lets anything still queued by the sender run, so that a late warning would be in the log
    // before it is read.
    runPendingEvents();
    EXPECT_THAT(log.take(QtWarningMsg), IsEmpty());
}

} // namespace
