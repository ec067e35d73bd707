/*
 * Sets server-wide permissions and options by request, then checks what the clients are told and
 * what the server keeps. Two tests restart the server and read the values back over a new login,
 * so only what was stored can pass. The other two are about secrets that go in but do not come
 * out: they compare what clients receive with what settings() holds on the server. Both do so
 * through a lambda that edits one shared options object, so the order of its calls matters.
 */
#include "../AccountFixture.h"
#include "client_server_protocol/messages/ServerOptions.h"

using namespace testing;

namespace {

using Settings = AccountFixture;

TEST_F(Settings, basicPermissionsHoldAtOnceAndAfterARestart)
{
    GlobalPermissions global;
    global.m_canCreatePublicRoom = PermissionState::Denied;
    RoomPermissions inPublicRooms;
    inPublicRooms.m_canSendTextMessagesInMainThread = PermissionState::Denied;
    RoomPermissions inPrivateRooms;
    inPrivateRooms.m_canSendNudge = PermissionState::Denied;

    EXPECT_EQ(outcome(roots, make<SetBasicGlobalPermissionsRequest>(global)), "");
    EXPECT_EQ(outcome(roots, make<SetBasicPublicRoomPermissionsRequest>(inPublicRooms)), "");
    EXPECT_EQ(outcome(roots, make<SetBasicPrivateRoomPermissionsRequest>(inPrivateRooms)), "");

    EXPECT_THAT(roots.inbox(), SizeIs(3)); // the events come before the answers
    EXPECT_EQ(whoHeard<BasicGlobalPermissionsChangedEvent>(), everybody);
    EXPECT_EQ(outcome(bobs, make<CreatePublicRoomRequest>("Mine")), "Permission denied.");
    EXPECT_NE(outcome(bobs, posting(roomId, "Hello")), "");
    // Sending the same permissions again succeeds but changes nothing, so nobody hears of it. The
    // whoHeard above must already have taken the first event, or it would be counted here.
    EXPECT_EQ(outcome(roots, make<SetBasicGlobalPermissionsRequest>(global)), "");
    EXPECT_THAT(whoHeard<BasicGlobalPermissionsChangedEvent>(), IsEmpty());

    restart();
    // Eve asks here, not root: reading the basic permissions is open to her as well.
    TestClient& client = logIn(eve);
    global = client.ask<BasicGlobalPermissionsRequest>().basicGlobalPermissions();
    EXPECT_EQ(global.m_canCreatePublicRoom, PermissionState::Denied);
    EXPECT_EQ(global.m_canCreatePrivateRoom, PermissionState::Granted);
    // Public and private rooms had opposite members denied, so the two sets would be caught if
    // they were stored in each other's place.
    inPublicRooms = client.ask<BasicPublicRoomPermissionsRequest>().basicPublicRoomPermissions();
    EXPECT_EQ(inPublicRooms.m_canSendTextMessagesInMainThread, PermissionState::Denied);
    EXPECT_EQ(inPublicRooms.m_canSendNudge, PermissionState::Granted);
    inPrivateRooms = client.ask<BasicPrivateRoomPermissionsRequest>().basicPrivateRoomPermissions();
    EXPECT_EQ(inPrivateRooms.m_canSendTextMessagesInMainThread, PermissionState::Granted);
    EXPECT_EQ(inPrivateRooms.m_canSendNudge, PermissionState::Denied);
}

TEST_F(Settings, optionsComeBackAsTheyWereSentAfterARestart)
{
    SmtpServerOptions smtp = roots.ask<SmtpServerOptionsRequest>().smtpServerOptions();
    EXPECT_EQ(smtp.m_smtpServerPort, 587);
    // The password is not cleared before the comparison after the restart, unlike the secrets in
    // the tests below.
    smtp.m_password = "mail-secret";
    const auto registration = UserSelfRegistrationOptions::of(true, false);
    const auto web = WebClientOptions::of(false, true);

    EXPECT_EQ(outcome(roots, make<SetSmtpServerOptionsRequest>(smtp)), "");
    EXPECT_EQ(outcome(roots, make<SetUserSelfRegistrationOptionsRequest>(registration)), "");
    EXPECT_EQ(outcome(roots, make<SetWebClientOptionsRequest>(web)), "");

    EXPECT_THAT(roots.inbox(), SizeIs(2)); // nobody is told of self-registration
    // Root got two events, Bob none: these changes are not announced to him.
    EXPECT_THAT(bobs.takeEverything(), IsEmpty());
    restart();
    TestClient& client = logIn(root);
    EXPECT_EQ(client.ask<SmtpServerOptionsRequest>().smtpServerOptions(), smtp);
    EXPECT_EQ(client.ask<UserSelfRegistrationOptionsRequest>().userSelfRegistrationOptions(), registration);
    EXPECT_EQ(client.ask<WebClientOptionsRequest>().webClientOptions(), web);
}

TEST_F(Settings, theDirectoryPasswordChangesOnlyOnRequestAndNeverComesBack)
{
    DirectoryServerOptions options = roots.ask<DirectoryServerOptionsRequest>().directoryServerOptions();
    const auto storedAfter = [&](const QString& password, bool isToBeChanged) -> QString {
        // Makes each request differ from the last one. The waitFor below needs an event, and with
        // an unchanged password there might be nothing to announce.
        options.m_adminDn += "x";
        options.m_adminPassword = password;
        EXPECT_EQ(outcome(roots, make<SetDirectoryServerOptionsRequest>(options, isToBeChanged)), "");
        // Event and answer must equal what was sent except for an empty password, so it is emptied
        // here before comparing.
        options.m_adminPassword.clear();
        EXPECT_EQ(roots.waitFor<DirectoryServerOptionsChangedEvent>().directoryServerOptions(), options);
        EXPECT_EQ(roots.ask<DirectoryServerOptionsRequest>().directoryServerOptions(), options);
        return settings()->directoryServerOptions().m_adminPassword;
    };

    EXPECT_EQ(storedAfter("first", true), "first");
    // With the flag false the password sent along is ignored. With true even an empty one counts,
    // so the next call wipes "first".
    EXPECT_EQ(storedAfter("second", false), "first");
    EXPECT_EQ(storedAfter("", true), "");
}

TEST_F(Settings, thePushKeyIsKeptUnlessANewOneComesAndNeverComesBack)
{
    auto options = roots.ask<ServerPushNotificationOptionsRequest>().serverPushNotificationOptions();
    // A reference into options, so edits through it are part of the next request.
    CustomPushOptionsForAndroid& android = options.m_customPushOptionsForAndroid;
    const auto storedAfter = [&](const QString& privateKey) -> QString {
        android.m_privateKeyId += "x";
        android.m_privateKey = privateKey;
        EXPECT_EQ(outcome(roots, make<SetServerPushNotificationOptionsRequest>(options)), "");
        android.m_privateKey.clear();
        EXPECT_EQ(roots.waitFor<ServerPushNotificationOptionsChangedEvent>().serverPushNotificationOptions(),
                  options);
        EXPECT_EQ(roots.ask<ServerPushNotificationOptionsRequest>().serverPushNotificationOptions(), options);
        return settings()->serverPushNotificationOptions().m_customPushOptionsForAndroid.m_privateKey;
    };

    EXPECT_EQ(storedAfter("first"), "first");
    // There is no flag here: an empty key itself means that the old one stays.
    EXPECT_EQ(storedAfter(""), "first");
    EXPECT_EQ(storedAfter("second"), "second");
}

} // namespace
