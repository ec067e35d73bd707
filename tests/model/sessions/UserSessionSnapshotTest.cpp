#include "model/sessions/UserSessionSnapshot.h"
#include "model/ByteForm.h"

namespace {

using Properties = UserSessionSnapshotProperties;

UserPushNotificationOptions pushOptions(bool isEnabled, const FlatSet<qint8>& statuses)
{
    return UserPushNotificationOptions::of(isEnabled, statuses);
}

Properties phone()
{
    return Properties::of(ClientType::iOS, "t", "v", "key", true, pushOptions(false, {2}));
}

} // namespace

TEST(UserPushNotificationOptions, areASwitchAndASetOfStatuses)
{
    expectByteForm(UserPushNotificationOptions(), hex("0101 0c05000000 0203050607"));
    expectByteForm(pushOptions(false, {}), hex("0100 0c00000000"));
    expectRead(hex("0101 0c04000000 07020703"), pushOptions(true, {2, 3, 7}));
}

TEST(UserPushNotificationOptions, fallBackToTheDefaultsAsAWhole)
{
    expectRead({}, UserPushNotificationOptions());
    expectRead(hex("0100"), UserPushNotificationOptions(), {cannotRead("QList<qint8>", 1)});
}

TEST(UserSessionSnapshotProperties, areSixKeys)
{
    expectByteForm(phone(),
                   hex("040100 1802000000 0205            040200 1806000000 1a0100000074"
                       "040300 1806000000 1a0100000076    040400 1808000000 18030000006b6579"
                       "040500 1802000000 0101            040600 180d000000 1808000000 0100 0c0100000002"));
}

TEST(UserSessionSnapshotProperties, fallBackKeyByKey)
{
    Properties web;
    web.m_clientType = ClientType::Web;
    expectRead(hex("040100 1802000000 0206"), web);
    expectRead(hex("040100 1802000000 0206  040600 1806000000 1801000000ff"), web,
               {R"("Cannot create ArgList from QByteArray")"});
    expectRead(hex("040100 1802000000 0209"), Properties(), {"Unexpected intValue: 9"});
    expectRead(hex("040100 1802000000 0101"), Properties(), {"Unexpected intValue: -1"});
    expectRead({}, Properties(), {"Unexpected intValue: -1"});
    expectRead(hex("ff"), Properties());
}

TEST(UserSessionSnapshot, printsNeitherSessionIdNorKey)
{
    EXPECT_EQ(UserSessionSnapshot::of("session", 7, phone(), 1000).toString(),
              "QString UserSessionSnapshot[m_userSessionId.size()=7, m_userId=7, m_properties=QString "
              "UserSessionSnapshotProperties[m_clientType=5, m_clientDeviceToken.size()=1, "
              "m_voIpDeviceToken.size()=1, "
              "m_pushNotificationEncryptionKey.size()=3, m_isUseProductionAPNs=true, "
              "m_userPushNotificationOptions=QString UserPushNotificationOptions["
              "m_isPushNotificationsEnabled=false, m_presenceStatusesWithPushEnabled={2}]], "
              "m_lastAccessedByClientUtcMillis=1000]");
    EXPECT_EQ(UserSessionSnapshot().toString(), "QString UserSessionSnapshot[Null]");
}
