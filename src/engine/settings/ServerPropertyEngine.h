// The server-wide settings. One that was never set has its default, and a setter writes and announces only
// what differs from the stored bytes. Reading is cheap: a value is decoded once.
#pragma once

#include "engine/SubEngine.h"
#include "model/settings/ServerProperty.h"

#include <QHash>

#include <any>

class ServerPropertyEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    GlobalPermissions basicGlobalPermissions() const;
    void setBasicGlobalPermissions(const GlobalPermissions& permissions);

    RoomPermissions basicPublicRoomPermissions() const;
    void setBasicPublicRoomPermissions(const RoomPermissions& permissions);

    RoomPermissions basicPrivateRoomPermissions() const;
    void setBasicPrivateRoomPermissions(const RoomPermissions& permissions);

    WebApiAccessTokens webApiAccessTokens() const;
    void setWebApiAccessTokens(const WebApiAccessTokens& tokens);

    ServerPushNotificationOptions serverPushNotificationOptions() const;
    void setServerPushNotificationOptions(const ServerPushNotificationOptions& options);

    DirectoryServerOptions directoryServerOptions() const;
    void setDirectoryServerOptions(const DirectoryServerOptions& options);

    SmtpServerOptions smtpServerOptions() const;
    void setSmtpServerOptions(const SmtpServerOptions& options);

    UserSelfRegistrationOptions userSelfRegistrationOptions() const;
    void setUserSelfRegistrationOptions(const UserSelfRegistrationOptions& options);

    // Made and stored when there is none.
    QByteArray serverId();
    void setServerId(const QByteArray& serverId);

    // Null until it is set.
    SelfSignedSslCertificateOptions selfSignedSslCertificateOptions() const;
    void setSelfSignedSslCertificateOptions(const SelfSignedSslCertificateOptions& options);

    WebClientOptions webClientOptions() const;
    void setWebClientOptions(const WebClientOptions& options);

    void forgetKeptAnswers() { m_valueByType.clear(); }

private:
    template<class T>
    T read(ServerPropertyType type, T (ServerProperty::*decode)() const) const;
    void setServerProperty(const ServerProperty& property);

    mutable QHash<ServerPropertyType, std::any> m_valueByType;
};
