#include "Office.h"

#include "client_server_protocol/messages/Permissions.h"
#include "client_server_protocol/messages/PushNotifications.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "engine/settings/ServerPropertyEngine.h"

namespace {

struct ServerPropertyEvents : Office
{
    ServerPropertyEngine* properties = engine()->serverPropertyEngine();
};

} // namespace

TEST_F(ServerPropertyEvents, tellEverybodyOfTheBasicPermissions)
{
    GlobalPermissions global = properties->basicGlobalPermissions();
    global.m_canCreatePublicRoom = PermissionState::Denied;
    properties->setBasicGlobalPermissions(global);
    EXPECT_EQ(whoGot<BasicGlobalPermissionsChangedEvent>(
                  [&](auto& e) { EXPECT_EQ(e.basicGlobalPermissions(), global); }),
              "ann bob eve admin");

    RoomPermissions inRooms = properties->basicPublicRoomPermissions();
    inRooms.m_canSendNudge = PermissionState::Denied;
    properties->setBasicPublicRoomPermissions(inRooms);
    EXPECT_EQ(whoGot<BasicPublicRoomPermissionsChangedEvent>(
                  [&](auto& e) { EXPECT_EQ(e.basicPublicRoomPermissions(), inRooms); }),
              "ann bob eve admin");

    inRooms.m_canShareScreen = PermissionState::Denied;
    properties->setBasicPrivateRoomPermissions(inRooms);
    EXPECT_EQ(whoGot<BasicPrivateRoomPermissionsChangedEvent>(
                  [&](auto& e) { EXPECT_EQ(e.basicPrivateRoomPermissions(), inRooms); }),
              "ann bob eve admin");
}

TEST_F(ServerPropertyEvents, tellOnlyAdministratorsOfOptionsAndNobodyTheDirectoryPassword)
{
    DirectoryServerOptions directory = properties->directoryServerOptions();
    directory.m_adminDn = "cn=root";
    directory.m_adminPassword = "secret";
    properties->setDirectoryServerOptions(directory);
    directory.m_adminPassword.clear();
    EXPECT_EQ(whoGot<DirectoryServerOptionsChangedEvent>(
                  [&](auto& e) { EXPECT_EQ(e.directoryServerOptions(), directory); }),
              "admin");

    SmtpServerOptions smtp = properties->smtpServerOptions();
    smtp.m_password = "for the form";
    properties->setSmtpServerOptions(smtp);
    EXPECT_EQ(whoGot<SmtpServerOptionsChangedEvent>([&](auto& e) { EXPECT_EQ(e.smtpServerOptions(), smtp); }),
              "admin");

    WebClientOptions web = properties->webClientOptions();
    web.m_isWebClientEnabled = !web.m_isWebClientEnabled;
    properties->setWebClientOptions(web);
    EXPECT_EQ(whoGot<WebClientOptionsChangedEvent>([&](auto& e) { EXPECT_EQ(e.webClientOptions(), web); }),
              "admin");

    properties->setServerId("another");
    EXPECT_THAT(admins.takeEverything(), IsEmpty());
}

TEST_F(ServerPropertyEvents, moveAndroidClientsToAnotherFirebaseProjectOrEndTheirSessions)
{
    LoggedInClient& connected = logIn(ann, ClientType::Android, "a");
    LoggedInClient& away = logIn(bob, ClientType::Android, "b");
    LoggedInClient& otherPlatform = logIn(bob, ClientType::iOS, "c");
    disconnect(away);
    disconnect(otherPlatform);

    ServerPushNotificationOptions options = properties->serverPushNotificationOptions();
    options.m_isPushNotificationsEnabledForIOS = false;
    ServerPushNotificationOptions::setPrivateKeyInCustomPushOptionsForAndroid("secret", &options);
    properties->setServerPushNotificationOptions(options);
    EXPECT_EQ(whoGot<ServerPushNotificationOptionsChangedEvent>([](auto& e) {
                  EXPECT_FALSE(e.serverPushNotificationOptions().m_isPushNotificationsEnabledForIOS);
                  EXPECT_EQ(e.serverPushNotificationOptions().m_customPushOptionsForAndroid.m_privateKey, "");
              }),
              "admin");
    EXPECT_THAT(connected.takeAll<FirebaseOptionsChangedEvent>(), IsEmpty());
    EXPECT_TRUE(sessionOf(away));

    options.m_isUseCustomPushOptionsForAndroid = true;
    options.m_customPushOptionsForAndroid.m_projectId = "ours";
    properties->setServerPushNotificationOptions(options);
    EXPECT_EQ(connected.waitFor<FirebaseOptionsChangedEvent>().firebaseOptions().m_projectId, "ours");
    EXPECT_EQ(whoGot<FirebaseOptionsChangedEvent>(), "");
    EXPECT_FALSE(sessionOf(away));
    EXPECT_TRUE(sessionOf(connected) && sessionOf(otherPlatform));
}

TEST_F(ServerPropertyEvents, forceNobodyToChangeAPasswordThatHeMayNotChange)
{
    change(ann, [](User& user) { user.m_properties.m_isUserForcedToChangeItsPassword = true; });
    const auto stored = [&](const User& user) {
        return engine()->userEngine()->findUserByUserId(user.m_userId);
    };

    GlobalPermissions global = properties->basicGlobalPermissions();
    global.m_canCreatePublicRoom = PermissionState::Denied;
    properties->setBasicGlobalPermissions(global);
    EXPECT_TRUE(stored(ann).m_properties.m_isUserForcedToChangeItsPassword);

    global.m_canChangePassword = PermissionState::Denied;
    properties->setBasicGlobalPermissions(global);
    EXPECT_FALSE(stored(ann).m_properties.m_isUserForcedToChangeItsPassword);
    EXPECT_GT(stored(ann).m_lastModifiedUtcMillis, ann.m_lastModifiedUtcMillis);
    EXPECT_EQ(stored(bob), bob);
}
