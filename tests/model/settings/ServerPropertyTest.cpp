#include "model/settings/ServerProperty.h"
#include "model/ByteForm.h"

using Type = ServerPropertyType;

namespace {

template<class T>
void expectStoredAs(int number, const char* name, const T& value, ServerProperty (*from)(const T&),
                    T (ServerProperty::*to)() const)
{
    SCOPED_TRACE(name);
    const ServerProperty property = from(value);
    EXPECT_EQ(property.m_type.value(), number);
    EXPECT_EQ((property.*to)(), value);
    EXPECT_EQ(ServerProperty::fromTypeAndData(Type::fromInt(number), property.m_data), property);
    EXPECT_EQ(property.toString(),
              QString("QString ServerProperty[m_type=%1, to%1()=%2]").arg(name, logText(value)));
}

} // namespace

TEST(ServerProperty, holdsEachSettingUnderItsNumber)
{
    WebApiAccessTokens tokens;
    tokens.insert(WebApiAccessToken::of(5, -1, "hash"));

#define EXPECT_STORED_AS(number, Name, value)                                                                \
    expectStoredAs(number, #Name, value, &ServerProperty::from##Name, &ServerProperty::to##Name)
    EXPECT_STORED_AS(1, BasicGlobalPermissions, GlobalPermissions::allDenied());
    EXPECT_STORED_AS(2, WebApiAccessTokens, tokens);
    EXPECT_STORED_AS(3, BasicPublicRoomPermissions, RoomPermissions::allDenied());
    EXPECT_STORED_AS(4, BasicPrivateRoomPermissions, RoomPermissions::allDenied());
    EXPECT_STORED_AS(7, ServerPushNotificationOptions, ServerPushNotificationOptions::defaultValue());
    EXPECT_STORED_AS(8, DirectoryServerOptions, DirectoryServerOptions::defaultValue());
    EXPECT_STORED_AS(9, SmtpServerOptions, SmtpServerOptions::defaultValue());
    EXPECT_STORED_AS(10, UserSelfRegistrationOptions, UserSelfRegistrationOptions::of(true, false));
    EXPECT_STORED_AS(11, ServerId, hex("ff00"));
    EXPECT_STORED_AS(12, SelfSignedSslCertificateOptions, SelfSignedSslCertificateOptions::of("CA", "key"));
    EXPECT_STORED_AS(13, WebClientOptions, WebClientOptions::of(true, false));
}

TEST(ServerProperty, ofAnotherTypeOrNullGivesDefaultsSilently)
{
    LogCapture log;
    for (const ServerProperty& property :
         {ServerProperty(), ServerProperty::fromBasicPublicRoomPermissions(RoomPermissions::allDenied())}) {
        EXPECT_EQ(property.toBasicGlobalPermissions(), GlobalPermissions::allGranted());
        EXPECT_EQ(property.toBasicPrivateRoomPermissions(), RoomPermissions::allGranted());
        EXPECT_EQ(property.toWebApiAccessTokens(), WebApiAccessTokens());
        EXPECT_EQ(property.toServerId(), QByteArray());
        EXPECT_TRUE(property.toSmtpServerOptions().isNull());
    }
    EXPECT_EQ(ServerProperty().toString(), "QString ServerProperty[Null]");
    EXPECT_EQ(log.take(), QStringList());
}

TEST(ServerProperty, grantsWhatBasicPermissionsLeaveOpen)
{
    GlobalPermissions expected = GlobalPermissions::allGranted();
    expected.m_canChangePassword = PermissionState::Denied;
    const auto property = ServerProperty::of(Type::BasicGlobalPermissions, hex("040400 1802000000 0200"));
    EXPECT_EQ(property.toBasicGlobalPermissions(), expected);
}

TEST(ServerProperty, bringsAStoredRowIntoTheCurrentForm)
{
    LogCapture log;
    GlobalPermissions expected = GlobalPermissions::allGranted();
    expected.m_canCreatePrivateRoom = PermissionState::Denied;
    EXPECT_EQ(ServerProperty::fromTypeAndData(Type::BasicGlobalPermissions, hex("0100 0101")),
              ServerProperty::fromBasicGlobalPermissions(expected));
    EXPECT_EQ(log.take(), QStringList());

    EXPECT_EQ(ServerProperty::fromTypeAndData(Type::BasicPublicRoomPermissions, hex("ff")),
              ServerProperty::fromBasicPublicRoomPermissions(RoomPermissions()));
    EXPECT_EQ(log.take(), QStringList{"ArgMap::fromByteArray failed"});
}

TEST(ServerProperty, ofAnUnknownTypeIsNull)
{
    LogCapture log;
    EXPECT_TRUE(ServerProperty::fromTypeAndData(Type::fromInt(6), "data").isNull());
    EXPECT_EQ(log.take(), QStringList{"Unexpected value: 6"});
    EXPECT_TRUE(ServerProperty::fromTypeAndData(Type::Value(6), "data").isNull());
    EXPECT_THAT(log.take(), testing::ElementsAre(R"(Unexpected m_value: "6")", R"(Unhandled: "6")"));
    EXPECT_EQ(ServerProperty::of(Type::Undefined, "data").toString(),
              "QString ServerProperty[m_type=Undefined, m_type.name()=Undefined, m_data.size()=4]");
}
