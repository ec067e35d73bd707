// One server-wide setting as it is stored: its type, and the bytes of the value that the type names.
//
//     const ServerProperty property = ServerProperty::fromSmtpServerOptions(options);
//     const SmtpServerOptions same = property.toSmtpServerOptions();
#pragma once

#include "model/permissions/GlobalPermissions.h"
#include "model/permissions/RoomPermissions.h"
#include "model/settings/DirectoryServerOptions.h"
#include "model/settings/SelfSignedSslCertificateOptions.h"
#include "model/settings/ServerPropertyType.h"
#include "model/settings/ServerPushNotificationOptions.h"
#include "model/settings/SmtpServerOptions.h"
#include "model/settings/UserSelfRegistrationOptions.h"
#include "model/settings/WebApiAccessTokens.h"
#include "model/settings/WebClientOptions.h"

// Every setting: its ServerPropertyType and the class of its value. A new one is a row here and there.
// clang-format off
#define SERVER_PROPERTIES(X)                                            \
    X(BasicGlobalPermissions,          GlobalPermissions)               \
    X(WebApiAccessTokens,              WebApiAccessTokens)              \
    X(BasicPublicRoomPermissions,      RoomPermissions)                 \
    X(BasicPrivateRoomPermissions,     RoomPermissions)                 \
    X(ServerPushNotificationOptions,   ServerPushNotificationOptions)   \
    X(DirectoryServerOptions,          DirectoryServerOptions)          \
    X(SmtpServerOptions,               SmtpServerOptions)               \
    X(UserSelfRegistrationOptions,     UserSelfRegistrationOptions)     \
    X(ServerId,                        QByteArray)                      \
    X(SelfSignedSslCertificateOptions, SelfSignedSslCertificateOptions) \
    X(WebClientOptions,                WebClientOptions)
// clang-format on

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
#define SERVER_PROPERTY_FUNCTIONS(Name, T)                                                                   \
    static ServerProperty from##Name(const T& value);                                                        \
    T to##Name() const;
    SERVER_PROPERTIES(SERVER_PROPERTY_FUNCTIONS)
#undef SERVER_PROPERTY_FUNCTIONS
    // clang-format on
};
