// The server-wide settings. One is stored as its type, and the bytes of the value that the type names.
//
//     const ServerProperty property = ServerProperty::fromSmtpServerOptions(options);
//     const SmtpServerOptions same = property.toSmtpServerOptions();
#pragma once

#include "model/permissions/GlobalPermissions.h"
#include "model/permissions/RoomPermissions.h"
#include "model/settings/DirectoryServerOptions.h"
#include "model/settings/SelfSignedSslCertificateOptions.h"
#include "model/settings/ServerPushNotificationOptions.h"
#include "model/settings/SmtpServerOptions.h"
#include "model/settings/UserSelfRegistrationOptions.h"
#include "model/settings/WebApiAccessTokens.h"
#include "model/settings/WebClientOptions.h"

// Every setting: its code and name as a ServerPropertyType, its getter in ServerPropertyEngine, and the class
// of its value. Databases hold the codes: none ever changes, and none is used again.
// clang-format off
#define SERVER_PROPERTIES(X)                                                                                 \
    X(1,  BasicGlobalPermissions,          basicGlobalPermissions,          GlobalPermissions)               \
    X(2,  WebApiAccessTokens,              webApiAccessTokens,              WebApiAccessTokens)              \
    X(3,  BasicPublicRoomPermissions,      basicPublicRoomPermissions,      RoomPermissions)                 \
    X(4,  BasicPrivateRoomPermissions,     basicPrivateRoomPermissions,     RoomPermissions)                 \
    X(7,  ServerPushNotificationOptions,   serverPushNotificationOptions,   ServerPushNotificationOptions)   \
    X(8,  DirectoryServerOptions,          directoryServerOptions,          DirectoryServerOptions)          \
    X(9,  SmtpServerOptions,               smtpServerOptions,               SmtpServerOptions)               \
    X(10, UserSelfRegistrationOptions,     userSelfRegistrationOptions,     UserSelfRegistrationOptions)     \
    X(11, ServerId,                        storedServerId,                  QByteArray)                      \
    X(12, SelfSignedSslCertificateOptions, selfSignedSslCertificateOptions, SelfSignedSslCertificateOptions) \
    X(13, WebClientOptions,                webClientOptions,                WebClientOptions)
// clang-format on

class ServerPropertyType : public EnumValue<ServerPropertyType>
{
public:
    // clang-format off
#define SETTING_CODE(code, Name, getter, T) Name = code,
#define SETTING_ROW(code, Name, getter, T) {code, #Name},

    enum Value : qint8 { Undefined, SERVER_PROPERTIES(SETTING_CODE) };
    static constexpr EnumRow rows[] = {{Undefined, "Undefined"}, SERVER_PROPERTIES(SETTING_ROW)};

#undef SETTING_CODE
#undef SETTING_ROW
    // clang-format on

    constexpr ServerPropertyType(Value value = Undefined) : EnumValue(value) {}
};

struct ServerProperty : NullableRecord<ServerProperty>
{
    ServerPropertyType m_type;
    Secret<QByteArray> m_data;

    FIELDS(m_type, m_data)

    // From a stored row. Older and damaged bytes are replaced by the current form of what they read as.
    static ServerProperty fromTypeAndData(ServerPropertyType type, const QByteArray& data);

    QString toString() const;

    // For each row, fromServerId and toServerId and so on. A property of another type gives a null or empty
    // value. Basic permissions have nothing to inherit from: what they leave open is granted.
    // clang-format off
#define SERVER_PROPERTY_FUNCTIONS(code, Name, getter, T)                                                     \
    static ServerProperty from##Name(const T& value);                                                        \
    T to##Name() const;
    SERVER_PROPERTIES(SERVER_PROPERTY_FUNCTIONS)
#undef SERVER_PROPERTY_FUNCTIONS
    // clang-format on
};
