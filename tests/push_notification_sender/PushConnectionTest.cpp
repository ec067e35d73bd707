// Connections on which not everything gets through at once.
#include "SenderFixture.h"

using namespace testing;

namespace {

// The tokens in expected are those sent since the last check. pushTo() adds to them, and
// expectPushes() compares them with what the peer received and clears them, so that a test can go
// through several rounds.
class PushConnections : public SenderFixture
{
protected:
    // A push to each of these phones, whose tokens are numbers.
    void pushTo(int first, int last)
    {
        for (int i = first; i <= last; ++i) {
            // The token is part of the path of the request, so a test can choose the behaviour for
            // a single push by its number.
            sender().sendTestPushNotification(iPhone(QString::number(i)));
            expected += QString::number(i);
        }
    }

    // All have come, and none has come twice.
    void expectPushes()
    {
        QStringList tokens;
        for (const PeerRequest& push : peer.waitForPushes(expected.size()))
            tokens += push.deviceToken();
        EXPECT_THAT(tokens, UnorderedElementsAreArray(expected));
        expected.clear();
        // A repeated push might arrive only after the expected number has been reached.
        expectNoPush();
        EXPECT_THAT(log.take(QtWarningMsg), IsEmpty());
    }

    QStringList expected;
};

TEST_F(PushConnections, takeOnePushFirstAtTheStartAndAfterAPause)
{
    pushTo(100, 119);
    expectPushes();
    peer.closeConnections();
    pushTo(120, 139);
    expectPushes();
}

TEST_F(PushConnections, thatTheServiceEndsAreReplacedAtOnce)
{
    // An hour, so that no timeout can come to the rescue: the pushes must get through because the
    // connection is replaced.
    config.m_requestTimeoutMs = 3'600'000;
    config.m_patienceMs = 200;
    constexpr int NoError = 0, InternalError = 2;
    for (const int reason : {NoError, InternalError}) {
        // Strikes the fourth of 14 pushes, with others before and behind it on their way.
        peer.answer("/3/device/103", {{"behaviour", "goAway"}, {"reason", reason}});
        pushTo(100, 113);
        expectPushes();
    }

    peer.answer("/3/device/123", {{"behaviour", "late"}});
    pushTo(120, 123);
    // All four must have reached the peer before it closes the connections, or the closing would
    // not meet a push that is under way.
    ASSERT_TRUE(waitUntil([&] { return peer.pushes().size() == 4; }));
    peer.closeConnections();
    pushTo(124, 133);
    expectPushes();
}

TEST_F(PushConnections, thatAreRefusedForAWhileLoseNoPush)
{
    config.m_pauseInOutageMs = config.m_pauseAfterFailedTokenFetchMs = 10;
    peer.vanish();
    pushTo(100, 119);
    // In the first outage the sender has no access token yet and fails at fetching one. In the
    // second it has the token from the first half, so the warning is about APNs itself.
    EXPECT_THAT(waitForWarning(), HasSubstr("no access token was obtained: ConnectionRefusedError"));
    peer.comeBack();
    expectPushes();

    peer.vanish();
    pushTo(120, 139);
    EXPECT_EQ(waitForWarning(), "Push notifications wait, as APNs cannot be reached: ConnectionRefusedError");
    peer.comeBack();
    expectPushes();
}

TEST_F(PushConnections, thatAreRefusedForLongCostThePushes)
{
    config.m_maxDelayMs = 1;
    peer.vanish();
    pushTo(100, 101);
    QStringList warnings;
    // Each look takes the new warnings out of the log, so they are gathered here until there are
    // two. The last one counts both pushes, 100 and 101.
    EXPECT_TRUE(waitUntil([&] { return (warnings += log.take(QtWarningMsg)).size() == 2; }));
    EXPECT_EQ(warnings.last(), "2 push notifications through APNs have waited too long.");

    m_sender.reset();
    // Ten minutes, so that a push that had been kept after all would not be dropped for its age
    // and would show up now.
    config.m_maxDelayMs = 600'000;
    peer.comeBack();
    expectNoPush();
}

TEST_F(PushConnections, thatAreSilentHoldUpNoOtherPush)
{
    config.m_requestTimeoutMs = 3'600'000;
    config.m_patienceMs = 100;
    peer.answer("/3/device/100", {{"behaviour", "silent"}});
    pushTo(100, 119);
    expectPushes();

    // Once more with connections that have already been in use, whereas the first round began with
    // none.
    peer.answer("/3/device/120", {{"behaviour", "silent"}});
    pushTo(120, 139);
    expectPushes();
}

TEST_F(PushConnections, withoutHttp2TakeOnePushEach)
{
    config.m_fcmUrl = peer.urlWithoutHttp2();
    for (int i = 0; i < 10; ++i)
        sender().sendTestPushNotification(android(QString::number(i)));
    QStringList tokens;
    QSet<int> connections;
    for (const PeerRequest& push : peer.waitForPushes(10)) {
        tokens += push.deviceToken();
        connections += push.m_clientPort;
        EXPECT_EQ(push.header("authorization"), "Bearer fcm-1");
    }
    // removeDuplicates() returns how many it removed, so 0 means that no push came twice.
    EXPECT_EQ(tokens.removeDuplicates(), 0);
    // Each connection has a client port of its own: ten pushes, ten ports.
    EXPECT_THAT(connections, SizeIs(10));
    expectNoPush();
}

TEST_F(PushConnections, thatKeepRefusingAPushAreNotTriedForEver)
{
    peer.answer("/3/device/100", {{"behaviour", "refuse"}}, 1000);
    pushTo(100, 100);
    EXPECT_THAT(waitForWarning(), HasSubstr("REFUSED_STREAM"));
    // REFUSED_STREAM says that the request was not processed, so repeating it is allowed. After
    // eleven arrivals of this one push there must be an end.
    peer.waitForPushes(11);
    expectNoPush();
}

TEST_F(PushConnections, thatComeAboutTooLateBringNoCall)
{
    config.m_maxCallDelayMs = 1;
    config.m_requestTimeoutMs = 500;
    peer.answer("/3/device/100", {{"behaviour", "silent"}});
    pushTo(100, 100);
    // The silent push now occupies the new connection. The call behind it has to wait for up to
    // 500 ms but may wait for 1 ms only, so it is dropped. The two warnings are for the push and
    // then for the call.
    peer.waitForPush();
    sender().sendVoIpPushNotification(room.m_roomId, ann.m_userId, iPhone());

    QStringList warnings;
    EXPECT_TRUE(waitUntil([&] { return (warnings += log.take(QtWarningMsg)).size() == 2; }));
    EXPECT_THAT(warnings.last().toStdString(), HasSubstr("it has waited too long"));
    expectNoPush();
}

} // namespace
