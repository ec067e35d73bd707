#include "EngineFixture.h"
#include "engine/settings/ServerPropertyWatcher.h"

namespace {

struct ServerPropertyEngineTest : EngineFixture
{
    ServerPropertyEngine* settings = engine.settings();
};

} // namespace

TEST_F(ServerPropertyEngineTest, whatWasNeverSetHasItsDefaultAndIsNotWritten)
{
    EXPECT_EQ(settings->basicGlobalPermissions(), GlobalPermissions::allGranted());
    EXPECT_EQ(settings->basicPublicRoomPermissions(), RoomPermissions::allGranted());
    EXPECT_EQ(settings->basicPrivateRoomPermissions(), RoomPermissions::allGranted());
    EXPECT_EQ(settings->webApiAccessTokens(), WebApiAccessTokens());
    EXPECT_EQ(settings->serverPushNotificationOptions(), ServerPushNotificationOptions::defaultValue());
    EXPECT_EQ(settings->directoryServerOptions(), DirectoryServerOptions::defaultValue());
    EXPECT_EQ(settings->smtpServerOptions().m_smtpServerPort, 587);
    EXPECT_EQ(settings->userSelfRegistrationOptions(), UserSelfRegistrationOptions::defaultValue());
    EXPECT_TRUE(settings->selfSignedSslCertificateOptions().isNull());
    EXPECT_EQ(settings->webClientOptions(), WebClientOptions::defaultValue());

    EXPECT_EQ(engine.query("SELECT * FROM SERVER_PROPERTY"), QStringList());
}

TEST_F(ServerPropertyEngineTest, onlyAChangeIsAnnouncedAndListenersReadTheNewValue)
{
    const RoomPermissions granted = settings->basicPublicRoomPermissions();
    const RoomPermissions denied = RoomPermissions::allDenied();
    const ServerPropertyWatcher watcher(ServerPropertyType::BasicPublicRoomPermissions, engine.get());
    QList<RoomPermissions> seen;
    QList<ServerProperty> replaced;
    QObject::connect(&watcher, &ServerPropertyWatcher::serverPropertyChanged,
                     [&](const ServerPropertyChangedEngineEvent& event) {
                         seen.append(settings->basicPublicRoomPermissions());
                         replaced.append(event.oldServerProperty());
                     });

    settings->setBasicPublicRoomPermissions(denied);
    settings->setBasicPublicRoomPermissions(denied);
    settings->setBasicPrivateRoomPermissions(denied);
    settings->setBasicPublicRoomPermissions(granted);

    EXPECT_EQ(events.take().size(), 3);
    EXPECT_EQ(seen, (QList{denied, granted}));
    EXPECT_EQ(replaced, (QList{ServerProperty(), ServerProperty::fromBasicPublicRoomPermissions(denied)}));
    EXPECT_EQ(settings->basicPrivateRoomPermissions(), denied);
}

TEST_F(ServerPropertyEngineTest, theServerIdIsMadeOnce)
{
    const QByteArray id = settings->serverId();
    engine->clearStorageCache();

    EXPECT_EQ(id.size(), 16);
    EXPECT_EQ(settings->serverId(), id);
    EXPECT_EQ(events.take(), QStringList{"ServerPropertyChanged"});

    settings->setServerId("");
    EXPECT_EQ(settings->serverId().size(), 16);
    EXPECT_NE(settings->serverId(), id);
}
