// What the services are sent, and when.
#include "SenderFixture.h"
#include "support/storage/FullDisk.h"

#include <QElapsedTimer>
#include <QRegularExpression>

using namespace testing;

namespace {

using PushRequests = SenderFixture;

// The body with "..." for the text of its payload.
QString outline(const PeerRequest& request)
{
    const QRegularExpression payload(R"re((ayload":)"([^"\\]|\\.)*")re");
    return QString(request.m_body).replace(payload, R"(\1...)");
}

TEST_F(PushRequests, toAndroidGoThroughFcm)
{
    sender().sendNudgePushNotification(ann.m_userId, room.m_roomId, android());
    const PeerRequest nudge = peer.waitForPush();
    EXPECT_EQ(nudge.header(":method") + ' ' + nudge.path(), "POST /v1/projects/shared/messages:send");
    EXPECT_EQ(nudge.header("authorization"), "Bearer fcm-1");
    EXPECT_EQ(nudge.header("content-type"), "application/json");
    EXPECT_EQ(outline(nudge),
              R"({"message":{"android":{"priority":"high"},"data":{"payload":...},"token":"phone"}})");
    EXPECT_EQ(nudge.payload()["body"].toString(), "ann is nudging you");

    sender().sendVoIpPushNotification(room.m_roomId, ann.m_userId, android());
    EXPECT_EQ(
        outline(peer.waitForPush()),
        R"({"message":{"android":{"priority":"high","ttl":"0s"},"data":{"payload":...},"token":"phone"}})");
}

TEST_F(PushRequests, toIosGoThroughApns)
{
    const auto headOf = [](const PeerRequest& request) {
        return QStringList{request.path(), request.header("apns-topic"), request.header("apns-push-type"),
                           request.header("apns-priority"), request.header("apns-expiration")};
    };
    const PeerRequest test = testPushTo(iPhone());
    EXPECT_THAT(headOf(test), ElementsAre("/3/device/abc1", "org.example.chat", "alert", "10", ""));
    EXPECT_EQ(test.header("authorization"), "Bearer apns-1");
    EXPECT_EQ(outline(test), R"({"aps":{"alert":{"body":"Test Push Notification","title":"Test"},)"
                             R"("mutable-content":1,"sound":"default"},"payload":...})");

    Phone development = iPhone();
    development.m_isUseProductionAPNs = false;
    sender().sendVoIpPushNotification(room.m_roomId, ann.m_userId, development);
    const PeerRequest call = peer.waitForPush();
    EXPECT_THAT(headOf(call),
                ElementsAre("/sandbox/3/device/cafe", "org.example.chat.voip", "voip", "10", "0"));
    EXPECT_EQ(outline(call), R"({"aps":{},"payload":...})");
    EXPECT_EQ(call.payload()["senderUserId"].toInteger(), ann.m_userId);
}

TEST_F(PushRequests, showNoTextToTheServiceIfTheDeviceHasAKey)
{
    const TextMessage message = engine.addMessage(ann, room, "The safe is open");
    for (Phone device : {android(), iPhone()}) {
        device.m_encryptionKey = AesCrypt::generateCryptKey();
        sender().sendTextMessagePushNotification(message, device);
        const PeerRequest push = peer.waitForPush();
        EXPECT_EQ(push.payload(device.m_encryptionKey)["body"].toString(), "The safe is open");
        EXPECT_THAT(outline(push).toStdString(), Not(AnyOf(HasSubstr("safe"), HasSubstr("ann"))));

        device.m_encryptionKey.chop(1);
        sender().sendTestPushNotification(device);
    }
    expectNoPush();
}

TEST_F(PushRequests, areShortenedUntilTheyFit)
{
    User wordy = ann;
    wordy.m_properties.m_nickname = QString("\"😀").repeated(50'000);
    engine.users()->updateUser(wordy);
    for (const Phone& device : {android(), iPhone()}) {
        sender().sendNudgePushNotification(ann.m_userId, room.m_roomId, device);
        const PeerRequest push = peer.waitForPush();
        EXPECT_THAT(push.m_body.size(), AllOf(Gt(2048), Le(4096)));
        EXPECT_TRUE(wordy.m_properties.m_nickname.startsWith(push.payload()["title"].toString("none")));
    }
}

TEST_F(PushRequests, goOnlyToPhonesWithAUsableTokenOnAnEnabledPlatform)
{
    Phone desktop = android();
    desktop.m_clientType = ClientType::LinuxDesktop;
    for (const Phone& device : {desktop, android(""), android(QString(4090, u'x')), iPhone(""),
                                iPhone("../../tokens"), iPhone(QString(201, u'a'))})
        sender().sendTestPushNotification(device);
    expectNoPush();

    for (const auto isEnabled : {&ServerPushNotificationOptions::m_isPushNotificationsEnabledForAndroid,
                                 &ServerPushNotificationOptions::m_isPushNotificationsEnabledForIOS}) {
        changeOptions([&](auto& options) { options.*isEnabled = false; });
        sender().sendTestPushNotification(android());
        sender().sendTestPushNotification(iPhone());
        changeOptions([&](auto& options) { options.*isEnabled = true; });
    }
    QStringList tokens;
    for (const PeerRequest& push : peer.waitForPushes(2))
        tokens += push.deviceToken();
    EXPECT_THAT(tokens, UnorderedElementsAre("abc1", "phone"));
    expectNoPush();
}

TEST_F(PushRequests, ofAMessageGiveTimeToReadIt)
{
    config.m_textMessageDelayMs = 300;
    QElapsedTimer clock;
    clock.start();
    sender().sendTextMessagePushNotification(engine.addMessage(ann, room), android());
    peer.waitForPush();
    EXPECT_GE(clock.elapsed(), 300);
}

TEST_F(PushRequests, tellWhatIsSoWhenTheirTurnComes)
{
    TextMessage edited = engine.addMessage(ann, room);
    const TextMessage deleted = engine.addMessage(ann, room);
    const Room left = engine.addRoom({ann, bob});
    bool isLoggedIn = true;
    const auto loggedOut = [&](const auto&...) { return isLoggedIn ? android() : PushDeliveryContext(); };

    peer.answer("messages:send", {{"behaviour", "hold"}});
    testPushTo(android());
    sender().sendTextMessagePushNotification(edited, loggedOut);
    for (const TextMessage& message : {deleted, edited}) {
        sender().sendTextMessagePushNotification(message, android());
        sender().sendTextMessagePushNotification(message, iPhone());
        peer.waitForPush(); // through the other service, so the first ones have fallen due
    }
    sender().sendNudgePushNotification(ann.m_userId, left.m_roomId, android());
    sender().sendVoIpPushNotification(left.m_roomId, ann.m_userId, android());
    sender().sendTestPushNotification(loggedOut);
    runPendingEvents();

    edited.m_text = "Corrected";
    edited.m_properties.m_lastEditedUtcMillis = 1;
    engine.messages()->updateTextMessage(edited);
    engine.messages()->deleteTextMessageByTextMessageId(deleted.m_textMessageId);
    engine.memberships()->deleteUserToRoomRelationByUserIdAndRoomId(bob.m_userId, left.m_roomId);
    isLoggedIn = false;
    peer.answerHeld();
    EXPECT_EQ(peer.waitForPush().payload()["body"].toString(), "Corrected");
    expectNoPush();
}

TEST_F(PushRequests, ringNoPhoneForACallThatIsOver)
{
    const User eve = engine.addUser("eve");
    engine.addMember(eve, room);
    Phone evesPhone = android("eve's phone");
    evesPhone.m_recipientUserId = eve.m_userId;
    const auto callBoth = [&] {
        peer.closeConnections(); // on a new one the first push holds up the others
        peer.answer("messages:send", {{"behaviour", "hold"}});
        testPushTo(android());
        sender().sendVoIpPushNotification(room.m_roomId, ann.m_userId, android());
        sender().sendVoIpPushNotification(room.m_roomId, ann.m_userId, evesPhone);
        runPendingEvents();
    };

    callBoth();
    sender().stopRinging(room.m_roomId, ann.m_userId, bob.m_userId); // answers elsewhere, or declines
    peer.answerHeld();
    EXPECT_EQ(peer.waitForPush().deviceToken(), "eve's phone");
    expectNoPush();

    callBoth();
    sender().stopRinging(room.m_roomId, ann.m_userId, ann.m_userId);
    sender().sendVoIpPushNotification(room.m_roomId, ann.m_userId, android("called again"));
    peer.answerHeld();
    EXPECT_EQ(peer.waitForPush().deviceToken(), "called again");
    expectNoPush();
}

TEST_F(PushRequests, doNotLeaveIfTheWritesBeforeThemAreLost)
{
    engine.storage()->commit();
    sender().sendTextMessagePushNotification(engine.addMessage(ann, room), android());
    sender().sendNudgePushNotification(ann.m_userId, room.m_roomId, android());
    {
        const FullDisk fullDisk;
        EXPECT_ANY_THROW(engine.storage()->commit());
    }
    engine.addMessage(ann, room); // may get the id of the lost one
    expectNoPush();
}

TEST_F(PushRequests, toManyShareOneTokenAndOneConnectionAndLetACallPass)
{
    for (int i = 0; i < 350; ++i)
        sender().sendTestPushNotification(android(QString::number(i)));
    sender().sendVoIpPushNotification(room.m_roomId, ann.m_userId, android("callee"));

    QStringList tokens;
    QSet<int> connections;
    for (const PeerRequest& push : peer.waitForPushes(351)) {
        tokens += push.deviceToken();
        connections += push.m_clientPort;
    }
    EXPECT_LT(tokens.indexOf("callee"), 200);
    EXPECT_EQ(tokens.removeDuplicates(), 0);
    EXPECT_THAT(connections, SizeIs(1));
    EXPECT_THAT(peer.tokenRequests(), SizeIs(1));
}

TEST_F(PushRequests, thatWaitForAServiceTakeNoRoomFromItsCallsNorFromTheOther)
{
    config.m_maxWaitingPushes = 2;
    peer.answer("abc0", {{"behaviour", "hold"}});
    testPushTo(iPhone("abc0"));
    for (const char* token : {"abc1", "abc2", "abc3"})
        sender().sendTestPushNotification(iPhone(token));
    sender().sendVoIpPushNotification(room.m_roomId, ann.m_userId, iPhone());
    EXPECT_EQ(waitForWarning(), "2 push notifications wait for APNs, and the oldest are dropped.");
    EXPECT_EQ(testPushTo(android()).deviceToken(), "phone");

    peer.answerHeld();
    QStringList tokens;
    for (const PeerRequest& push : peer.waitForPushes(3))
        tokens += push.deviceToken();
    EXPECT_THAT(tokens, UnorderedElementsAre("cafe", "abc2", "abc3"));
}

} // namespace
