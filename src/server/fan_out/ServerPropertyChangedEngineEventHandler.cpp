/*
 * handle() picks the protocol event and its audience by the type of the setting. The new values
 * come from the engine event itself, so nothing is asked of the engine. Push options have a path
 * of their own, handlePushOptions(), since one change of them can concern administrators, Android
 * clients and sessions without a connection. The messages go out with IfWritesLost::Drop.
 */
#include "server/fan_out/ServerPropertyChangedEngineEventHandler.h"

#include "client_server_protocol/messages/Permissions.h"
#include "client_server_protocol/messages/PushNotifications.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "engine/EngineEvents.h"
#include "model/settings/WithoutSecret.h"
#include "server/sessions/UserSessionPool.h"

using namespace client_server_protocol;

// There is no default: the compiler asks for the case of a new setting.
void ServerPropertyChangedEngineEventHandler::handle(const ServerPropertyChangedEngineEvent& event) const
{
    const ServerProperty& property = event.serverProperty();
    // Each group of cases ends in a return, so none runs on into the next.
    switch (property.m_type.value()) {
    case ServerPropertyType::BasicGlobalPermissions:
        return sendToAllUsers(BasicGlobalPermissionsChangedEvent(property.toBasicGlobalPermissions()));
    case ServerPropertyType::BasicPublicRoomPermissions:
        return sendToAllUsers(
            BasicPublicRoomPermissionsChangedEvent(property.toBasicPublicRoomPermissions()));
    case ServerPropertyType::BasicPrivateRoomPermissions:
        return sendToAllUsers(
            BasicPrivateRoomPermissionsChangedEvent(property.toBasicPrivateRoomPermissions()));

    // The old options go along, to tell which part has changed.
    case ServerPropertyType::ServerPushNotificationOptions:
        return handlePushOptions(property.toServerPushNotificationOptions(),
                                 event.oldServerProperty().toServerPushNotificationOptions());
    case ServerPropertyType::DirectoryServerOptions:
        // Even administrators get these options without the secret.
        return sendToAdminsOnly(
            DirectoryServerOptionsChangedEvent(withoutSecret(property.toDirectoryServerOptions())));
    case ServerPropertyType::SmtpServerOptions:
        return sendToAdminsOnly(SmtpServerOptionsChangedEvent(property.toSmtpServerOptions()));
    case ServerPropertyType::WebClientOptions:
        return sendToAdminsOnly(WebClientOptionsChangedEvent(property.toWebClientOptions()));

    // No client is told of these.
    case ServerPropertyType::Undefined:
    case ServerPropertyType::WebApiAccessTokens:
    case ServerPropertyType::UserSelfRegistrationOptions:
    case ServerPropertyType::ServerId:
    case ServerPropertyType::SelfSignedSslCertificateOptions:
        return;
    }
}

void ServerPropertyChangedEngineEventHandler::handlePushOptions(
    const ServerPushNotificationOptions& options, const ServerPushNotificationOptions& oldOptions) const
{
    if (options != oldOptions)
        sendToAdminsOnly(ServerPushNotificationOptionsChangedEvent(withoutSecret(options)));

    const FirebaseOptions firebaseOptions = options.toFirebaseOptions();
    // Compared apart from the whole: a change outside the Firebase project is told to
    // administrators, but leaves Android clients and their sessions alone.
    if (firebaseOptions != oldOptions.toFirebaseOptions()) {
        // This reaches clients that are connected now; the sessions without a connection are dealt
        // with next.
        m_select->connectionsByClientType(ClientType::Android)
            .sendToAll(FirebaseOptionsChangedEvent(firebaseOptions), IfWritesLost::Drop);
        deleteInactiveAndroidSessions();
    }
}

void ServerPropertyChangedEngineEventHandler::sendToAllUsers(const NetworkMessage& message) const
{
    m_select->connectionForEveryUserSession().sendToAll(message, IfWritesLost::Drop);
}

void ServerPropertyChangedEngineEventHandler::sendToAdminsOnly(const NetworkMessage& message) const
{
    m_select->connectionsOfAdmins().sendToAll(message, IfWritesLost::Drop);
}

// Their device tokens are those of the former project, and they cannot be told to get new ones.
void ServerPropertyChangedEngineEventHandler::deleteInactiveAndroidSessions() const
{
    for (UserSession* session : m_sessions->userSessionsByClientType(ClientType::Android)) {
        // A session with a connection stays, as its client has just been sent the new options.
        if (!session->connection())
            session->end();
    }
}
