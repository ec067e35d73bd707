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

    PushDeliveryContext development = iPhone();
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
    for (PushDeliveryContext device : {android(), iPhone()}) {
        device.m_encryptionKey = AesCrypt::generateCryptKey();
        sender().sendTextMessagePushNotification(message, [=] { return device; });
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
    for (const PushDeliveryContext& device : {android(), iPhone()}) {
        sender().sendNudgePushNotification(ann.m_userId, room.m_roomId, device);
        const PeerRequest push = peer.waitForPush();
        EXPECT_THAT(push.m_body.size(), AllOf(Gt(2048), Le(4096)));
        EXPECT_TRUE(wordy.m_properties.m_nickname.startsWith(push.payload()["title"].toString("none")));
    }
}

TEST_F(PushRequests, goOnlyToPhonesWithAUsableTokenOnAnEnabledPlatform)
{
    PushDeliveryContext desktop = android();
    desktop.m_clientType = ClientType::LinuxDesktop;
    for (const PushDeliveryContext& device : {desktop, android(""), android(QString(4090, u'x')), iPhone(""),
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

TEST_F(PushRequests, ofAMessageWaitAndTellOfItAsItIsThen)
{
    config.m_textMessageDelayMs = 300;
    const Room left = engine.addRoom({ann, bob});
    const TextMessage read = engine.addMessage(ann, room), deleted = engine.addMessage(ann, room);
    TextMessage edited = engine.addMessage(ann, room);

    QElapsedTimer clock;
    clock.start();
    for (const TextMessage& message : {read, deleted, engine.addMessage(ann, left), edited})
        sender().sendTextMessagePushNotification(message, phone);

    engine.messages()->markAsReadTextMessagesByTextMessageIds({read.m_textMessageId}, bob.m_userId);
    engine.messages()->deleteTextMessageByTextMessageId(deleted.m_textMessageId);
    engine.memberships()->deleteUserToRoomRelationByUserIdAndRoomId(bob.m_userId, left.m_roomId);
    edited.m_text = "Corrected";
    engine.messages()->updateTextMessage(edited);

    EXPECT_EQ(peer.waitForPush().payload()["body"].toString(), "Corrected");
    EXPECT_GE(clock.elapsed(), 300);
    expectNoPush();
}

TEST_F(PushRequests, doNotLeaveIfTheWritesBeforeThemAreLost)
{
    engine.storage()->commit();
    sender().sendTextMessagePushNotification(engine.addMessage(ann, room), phone);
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

TEST_F(PushRequests, beyondTheLimitAreDroppedWithOneWarning)
{
    config.m_maxWaitingPushes = 3;
    sender().sendTextMessagePushNotification(engine.addMessage(ann, room), phone);
    for (int i = 0; i < 4; ++i)
        sender().sendTestPushNotification(iPhone());
    EXPECT_EQ(waitForWarning(), "3 push notifications are waiting; more are dropped.");

    // Room is made by the answers, which follow what the peer tells.
    peer.waitForPushes(3);
    EXPECT_TRUE(waitUntil([&] {
        sender().sendTestPushNotification(android("last"));
        return !peer.pushes().isEmpty();
    }));
    EXPECT_EQ(peer.waitForPush().deviceToken(), "last");
}

} // namespace
