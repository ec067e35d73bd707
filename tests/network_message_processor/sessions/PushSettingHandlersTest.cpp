/*
 * Checks the settings a phone stores in its session for push notifications, and what clients learn
 * of the server's own push project. Each test logs devices in, sends a request from one of them,
 * and reads the sessions on the server directly. Other sessions, of the same user or of another,
 * serve as a comparison that must stay untouched.
 */
#include "client_server_protocol/messages/PushNotifications.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "server/sessions/UserSession.h"
#include "support/server/ServerFixture.h"

using namespace client_server_protocol;

namespace {

using PushSettings = ServerFixture;

TEST_F(PushSettings, aDeviceTokenEndsTheOtherSessionsOfThatUserThatHaveIt)
{
    const User ann = addUser("ann");
    LoggedInClient& stale = logIn(ann, ClientType::Android, "token");
    const LoggedInClient& tablet = logIn(ann, ClientType::Android, "other");
    const LoggedInClient& bob = logIn(addUser("bob"), ClientType::Android, "token");
    // Starts without a token, so that the request below is what makes this session collide with
    // the stale one.
    LoggedInClient& fresh = logIn(ann, ClientType::Android, "");

    fresh.ask<SetClientDeviceTokenRequest>("token");

    EXPECT_TRUE(stale.waitUntilClosed());
    ASSERT_NE(sessionOf(fresh), nullptr);
    EXPECT_EQ(sessionOf(fresh)->clientDeviceToken(), "token");
    // The tablet has the same user but another token, and bob the same token but is another user.
    // Only both together end a session.
    EXPECT_NE(sessionOf(tablet), nullptr);
    EXPECT_NE(sessionOf(bob), nullptr);
}

TEST_F(PushSettings, aSessionKeepsNoTokenOrKeyOfAbsurdLength)
{
    LoggedInClient& phone = logIn(addUser("ann"), ClientType::iOS, "phone");
    // One byte more than the limit allows. The refusals must also leave the old values alone: the
    // token from the login stays, and the other two remain empty.
    const QByteArray tooLong(DeviceTokenLimit.max() + 1, 'x');

    EXPECT_EQ(phone.ask<SetClientDeviceTokenRequest>(QString::fromLatin1(tooLong)).error().errorText(),
              "Device token is too long.");
    EXPECT_EQ(phone.ask<SetVoIPDeviceTokenRequest>(QString::fromLatin1(tooLong)).error().errorText(),
              "Device token is too long.");
    EXPECT_EQ(phone.ask<SetPushNotificationEncryptionKeyRequest>(tooLong).error().errorText(),
              "Encryption key is too long.");

    EXPECT_EQ(sessionOf(phone)->clientDeviceToken(), "phone");
    EXPECT_TRUE(sessionOf(phone)->voIpDeviceToken().isEmpty());
    EXPECT_TRUE(sessionOf(phone)->pushNotificationEncryptionKey().isEmpty());
}

TEST_F(PushSettings, keyAndOptionsBelongToOneSessionAndSurviveARestart)
{
    const User ann = addUser("ann");
    const LoggedInClient& tablet = logIn(ann, ClientType::iOS, "tablet");
    LoggedInClient& phone = logIn(ann, ClientType::iOS, "phone");
    UserPushNotificationOptions silent;
    silent.m_isPushNotificationsEnabled = false;

    phone.ask<SetPushNotificationEncryptionKeyRequest>(QByteArray("key"));
    phone.ask<SetUserPushNotificationOptionsRequest>(silent);
    // The checks below read the sessions of the restarted server, so the values must have been
    // stored and not just held in memory.
    restart();

    ASSERT_TRUE(sessionOf(phone) && sessionOf(tablet));
    EXPECT_EQ(QByteArray(sessionOf(phone)->pushNotificationEncryptionKey()), "key");
    EXPECT_EQ(sessionOf(phone)->userPushNotificationOptions(), silent);
    EXPECT_TRUE(sessionOf(tablet)->pushNotificationEncryptionKey().isEmpty());
    EXPECT_TRUE(sessionOf(tablet)->userPushNotificationOptions().m_isPushNotificationsEnabled);
}

TEST_F(PushSettings, theOperatorsProjectIsNamedOnlyWhileItIsInUse)
{
    TestClient& ann = logIn(addUser("ann"));
    ServerPushNotificationOptions options = ServerPushNotificationOptions::defaultValue();
    options.m_customPushOptionsForAndroid =
        CustomPushOptionsForAndroid::of("project", "application", "api key", "", QString("private"), "", "");

    // The project is filled in but not switched on, so clients must not be told of it yet.
    engine()->serverPropertyEngine()->setServerPushNotificationOptions(options);
    EXPECT_EQ(ann.ask<FirebaseOptionsRequest>().firebaseOptions().m_projectId, "");

    options.m_isUseCustomPushOptionsForAndroid = true;
    engine()->serverPropertyEngine()->setServerPushNotificationOptions(options);
    // Just three of the values reach the client; the one passed as "private" is not among them.
    EXPECT_EQ(ann.ask<FirebaseOptionsRequest>().firebaseOptions(),
              FirebaseOptions::of("project", "application", "api key"));
}

} // namespace
