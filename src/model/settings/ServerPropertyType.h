// Which setting a ServerProperty holds.
#pragma once

#include "common/EnumValue.h"

// Names a setting by a small number. Most enumerators take the number after the one before them,
// so an insertion in the middle would shift the later codes. The table in rows has to grow along
// with the enum.
class ServerPropertyType : public EnumValue<ServerPropertyType>
{
public:
    enum Value : qint8 {
        Undefined,
        BasicGlobalPermissions,
        WebApiAccessTokens,
        BasicPublicRoomPermissions,
        BasicPrivateRoomPermissions,
        // Set explicitly because 5 and 6 are skipped: BasicPrivateRoomPermissions is 4, and
        // counting resumes here, from 8 for DirectoryServerOptions to 13 for WebClientOptions.
        ServerPushNotificationOptions = 7,
        DirectoryServerOptions,
        SmtpServerOptions,
        UserSelfRegistrationOptions,
        ServerId,
        SelfSignedSslCertificateOptions,
        WebClientOptions,
    };
    static constexpr EnumRow rows[] = {
        {Undefined, "Undefined"},
        {BasicGlobalPermissions, "BasicGlobalPermissions"},
        {WebApiAccessTokens, "WebApiAccessTokens"},
        {BasicPublicRoomPermissions, "BasicPublicRoomPermissions"},
        {BasicPrivateRoomPermissions, "BasicPrivateRoomPermissions"},
        {ServerPushNotificationOptions, "ServerPushNotificationOptions"},
        {DirectoryServerOptions, "DirectoryServerOptions"},
        {SmtpServerOptions, "SmtpServerOptions"},
        {UserSelfRegistrationOptions, "UserSelfRegistrationOptions"},
        {ServerId, "ServerId"},
        {SelfSignedSslCertificateOptions, "SelfSignedSslCertificateOptions"},
        {WebClientOptions, "WebClientOptions"},
    };

    // Not explicit, so that a bare enumerator converts where the class is expected.
    constexpr ServerPropertyType(Value value = Undefined) : EnumValue(value) {}
};
