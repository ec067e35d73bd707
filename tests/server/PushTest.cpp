// Who gets a push notification.
#include "client_server_protocol/messages/Calls.h"
#include "client_server_protocol/messages/PushNotifications.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "network/AesCrypt.h"
#include "push_notification_sender/PushNotificationSender.h"
#include "server/TarnelServer.h"
#include "server/presence/PresenceStatusManager.h"
#include "server/sessions/UserSession.h"
#include "support/push/PushPeer.h"
#include "support/server/ServerFixture.h"
#include "support/storage/Entities.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

struct Pushes : ServerFixture
{
    Pushes()
    {
        config().m_push = peer.config();
        restart();
    }

    // Of Android. Only pushes that set out together overtake each other, so two more in a row show that all
    // have come.
    QStringList pushedDevices()
    {
        PushDeliveryContext last{{}, ann.m_userId, ClientType::Android, QString("last"), {}, false, {}};
        QStringList tokens;
        for (int i = 0; i < 2; ++i) {
            server()->pushNotificationSender()->sendTextMessagePushNotification(unreadByAnn,
                                                                                [=](auto&) { return last; });
            while (!tokens.removeOne("last"))
                tokens += peer.waitForPush().deviceToken();
        }
        return tokens;
    }

    QStringList devicesPushedForAMessage()
    {
        addTextMessage(ann, room);
        return pushedDevices();
    }

    PushPeer peer;
    const User ann = addAdmin("ann"), bob = addUser("bob"), eve = addUser("eve");
    const Room room = addPublicRoom({ann, bob});
    const TextMessage unreadByAnn = addTextMessage(bob, room);
};

TEST_F(Pushes, ofAMessageGoToTheOtherMembersDevicesThatWantOne)
{
    logIn(ann, ClientType::Android, "ann's phone");
    logIn(eve, ClientType::Android, "eve's phone");
    UserSession* phone = sessionOf(logIn(bob, ClientType::Android, "bob's phone"));
    EXPECT_THAT(devicesPushedForAMessage(), ElementsAre("bob's phone"));

    phone->setUserPushNotificationOptions(
        UserPushNotificationOptions::of(true, FlatSet<qint8>{PresenceStatus::Away}));
    EXPECT_THAT(devicesPushedForAMessage(), IsEmpty()) << "not in this status";
    phone->setUserPushNotificationOptions(
        UserPushNotificationOptions::of(false, FlatSet<qint8>{PresenceStatus::Available}));
    EXPECT_THAT(devicesPushedForAMessage(), IsEmpty()) << "off on the device";

    phone->setUserPushNotificationOptions({});
    UserToRoomRelation muted = makeMembership(bob.m_userId, room.m_roomId);
    muted.m_properties.m_isNotificationsMuted = true;
    engine()->userToRoomRelationEngine()->updateUserToRoomRelation(muted);
    EXPECT_THAT(devicesPushedForAMessage(), IsEmpty()) << "muted";
}

TEST_F(Pushes, ofAMessageThatWaitForTheirTurnGoToThoseWhoStillWantThem)
{
    UserToRoomRelationEngine* memberships = engine()->userToRoomRelationEngine();
    const User reader = addUser("reader"), leaver = addUser("leaver"), muter = addUser("muter");
    for (const User& user : {reader, leaver, muter}) {
        memberships->createUserToRoomRelation(makeMembership(user.m_userId, room.m_roomId));
        logIn(user, ClientType::Android, user.m_userName);
    }
    UserSession* loggedOut = sessionOf(logIn(bob, ClientType::Android, "logged out"));
    UserSession* silenced = sessionOf(logIn(bob, ClientType::Android, "silenced"));
    const FlatSet<qint8> onlyAvailable{PresenceStatus::Available};
    sessionOf(logIn(bob, ClientType::Android, "bob's phone"))
        ->setUserPushNotificationOptions(UserPushNotificationOptions::of(true, onlyAvailable));
    logIn(bob, ClientType::iOS, "abc1");

    peer.answer("messages:send", {{"behaviour", "hold"}});
    server()->pushNotificationSender()->sendTestPushNotification(
        [phone = sessionOf(logIn(ann, ClientType::Android, "ann's phone"))->pushDeliveryContext()] {
            return phone;
        });
    peer.waitForPush();
    TextMessage message = addTextMessage(ann, room);
    EXPECT_EQ(peer.waitForPush().deviceToken(), "abc1") << "through the other service, as all are due";

    engine()->textMessageEngine()->markAsReadTextMessagesByTextMessageIds({message.m_textMessageId},
                                                                          reader.m_userId);
    memberships->deleteUserToRoomRelationByUserIdAndRoomId(leaver.m_userId, room.m_roomId);
    UserToRoomRelation muted = makeMembership(muter.m_userId, room.m_roomId);
    muted.m_properties.m_isNotificationsMuted = true;
    memberships->updateUserToRoomRelation(muted);
    loggedOut->end();
    silenced->setUserPushNotificationOptions(UserPushNotificationOptions::of(false, onlyAvailable));
    server()->presenceStatusManager()->setUserDefinedPresenceStatus(bob.m_userId,
                                                                    PresenceStatus::BusyMeeting);
    message = engine()->textMessageEngine()->findTextMessageByTextMessageId(message.m_textMessageId);
    message.m_text = "Corrected";
    message.m_properties.m_lastEditedUtcMillis = 1;
    engine()->textMessageEngine()->updateTextMessage(message);
    runPendingEvents();

    peer.answerHeld();
    const PeerRequest push = peer.waitForPush();
    EXPECT_EQ(push.deviceToken(), "bob's phone") << "whatever his status is by now";
    EXPECT_EQ(push.payload()["body"].toString(), "Corrected");
    EXPECT_THAT(pushedDevices(), IsEmpty());
}

TEST_F(Pushes, ofAMessageGoToTheDeviceAsItIsThen)
{
    const QByteArray key = AesCrypt::generateCryptKey();
    UserSession* phone = sessionOf(logIn(bob, ClientType::Android, "old token"));
    addTextMessage(ann, room);
    phone->setPushNotificationEncryptionKey(key);
    phone->setClientDeviceToken("new token");

    const PeerRequest push = peer.waitForPush();
    EXPECT_EQ(push.deviceToken(), "new token");
    EXPECT_EQ(push.payload(key)["senderUserId"].toInteger(), ann.m_userId);
}

TEST_F(Pushes, reachAllIPhonesAtTheStartAndAfterAPause)
{
    QStringList phones;
    for (int i = 100; i < 120; ++i) {
        phones += QString::number(i);
        logIn(bob, ClientType::iOS, phones.last());
    }
    for (int round = 0; round < 2; ++round) {
        addTextMessage(ann, room);
        QStringList pushed;
        for (const PeerRequest& push : peer.waitForPushes(phones.size()))
            pushed += push.deviceToken();
        EXPECT_THAT(pushed, UnorderedElementsAreArray(phones));
        EXPECT_THAT(pushedDevices(), IsEmpty());
        peer.closeConnections();
    }
}

TEST_F(Pushes, ofACallGoToTheCalleesPhonesThatHaveNoConnection)
{
    LoggedInClient& iPhone = logIn(bob, ClientType::iOS, "abc1");
    iPhone.ask<SetVoIPDeviceTokenRequest>(QString("cafe"));
    disconnect(iPhone);
    disconnect(logIn(bob, ClientType::iOS, "abc2"));
    disconnect(logIn(bob, ClientType::Android, "asleep"));
    LoggedInClient& awake = logIn(bob, ClientType::Android, "awake");

    logIn(ann).ask<StartCallRequest>(room.m_roomId, FlatSet<qint64>{bob.m_userId});

    EXPECT_THAT(awake.takeAll<IncomingCallEvent>(), SizeIs(1));
    const QList<PeerRequest> pushes = peer.waitForPushes(2);
    EXPECT_THAT((std::vector{pushes[0].deviceToken(), pushes[1].deviceToken()}),
                UnorderedElementsAre("cafe", "asleep"));
    EXPECT_EQ(pushes[0].payload()["senderUserId"].toInteger(), ann.m_userId);
    EXPECT_THAT(pushedDevices(), IsEmpty());
    EXPECT_TRUE(m_log.contains("voIpDeviceToken is empty"));
}

TEST_F(Pushes, ofACallAreDroppedWhenItIsOver)
{
    disconnect(logIn(bob, ClientType::Android, "asleep"));
    TestClient& anns = logIn(ann);
    TestClient& bobs = logIn(bob);
    const auto expectNoPushIfMeanwhile = [&](const auto& endRinging) {
        peer.closeConnections(); // on a new one the first push holds up the others
        peer.answer("messages:send", {{"behaviour", "hold"}});
        anns.ask<SendNudgeRequest>(room.m_roomId, FlatSet{bob.m_userId});
        peer.waitForPush();
        anns.ask<StartCallRequest>(room.m_roomId, FlatSet{bob.m_userId});
        endRinging();
        peer.answerHeld();
        EXPECT_THAT(pushedDevices(), IsEmpty());
    };
    expectNoPushIfMeanwhile([&] { bobs.ask<AcceptCallRequest>(room.m_roomId, ann.m_userId); });
    expectNoPushIfMeanwhile(
        [&] { anns.ask<EndCallRequest>(room.m_roomId, ann.m_userId, CallEndReason::DialingCanceled); });
}

TEST_F(Pushes, ofANudgeGoToTheNamedMembersDevicesConnectedOrNot)
{
    logIn(ann, ClientType::Android, "ann's phone");
    logIn(eve, ClientType::Android, "eve's phone");
    logIn(bob, ClientType::Android, "bob's phone");
    disconnect(logIn(bob, ClientType::Android, "bob's tablet"));

    logIn(ann).ask<SendNudgeRequest>(room.m_roomId, FlatSet{bob.m_userId, eve.m_userId});

    EXPECT_THAT(pushedDevices(), UnorderedElementsAre("bob's phone", "bob's tablet"));
}

TEST_F(Pushes, forATestGoToTheAdministratorsDevicesOrToAll)
{
    disconnect(logIn(ann, ClientType::Android, "ann's phone"));
    disconnect(logIn(eve, ClientType::Android, "eve's phone"));
    TestClient& anns = logIn(ann);

    EXPECT_FALSE(
        anns.ask<TestPushNotificationRequest>(PushNotificationTarget::SenderOnly).error().hasError());
    EXPECT_THAT(pushedDevices(), ElementsAre("ann's phone"));
    anns.ask<TestPushNotificationRequest>(PushNotificationTarget::AllUsers);
    EXPECT_THAT(pushedDevices(), UnorderedElementsAre("ann's phone", "eve's phone"));

    EXPECT_EQ(logIn(bob).askForServerError(TestPushNotificationRequest(1, PushNotificationTarget::AllUsers)),
              "Permission denied: Admin rights required.");
    EXPECT_THAT(pushedDevices(), IsEmpty());
}

} // namespace
