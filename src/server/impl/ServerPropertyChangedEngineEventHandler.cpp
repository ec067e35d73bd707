/*
 * Answers a changed setting with a protocol event for the clients concerned. handle() chooses
 * event and audience by type. Permissions, push and directory options are read from the engine as
 * they stand at that moment, SMTP and web client options from the engine event. Push options go on
 * to handlePushOptions(), which compares them with the old ones to find out who must be told.
 */
#include "server/impl/ServerPropertyChangedEngineEventHandler.h"

#include "client_server_protocol/messages/Permissions.h"
#include "client_server_protocol/messages/PushNotifications.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "engine/Engine.h"
#include "engine/EngineEvents.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "server/TarnelServer.h"
#include "server/UserSessionPool.h"

using namespace client_server_protocol;

namespace {

// Works on a copy, as the parameter is passed by value: the stored options keep their password.
DirectoryServerOptions withoutPassword(DirectoryServerOptions options)
{
    options.m_adminPassword.clear();
    return options;
}

// The key is part of the custom push options for Android, so it is replaced through their setter,
// in a copy that belongs to this function.
ServerPushNotificationOptions withoutPrivateKey(ServerPushNotificationOptions options)
{
    ServerPushNotificationOptions::setPrivateKeyInCustomPushOptionsForAndroid(QString(), &options);
    return options;
}

} // namespace

void ServerPropertyChangedEngineEventHandler::handle(const ServerPropertyChangedEngineEvent& event) const
{
    const ServerPropertyEngine* current = m_server->engine()->serverPropertyEngine();
    const ServerProperty& property = event.serverProperty();
    switch (property.m_type.value()) {
    case ServerPropertyType::BasicGlobalPermissions:
        return sendToAllUsers(BasicGlobalPermissionsChangedEvent(current->basicGlobalPermissions()));
    case ServerPropertyType::BasicPublicRoomPermissions:
        return sendToAllUsers(BasicPublicRoomPermissionsChangedEvent(current->basicPublicRoomPermissions()));
    case ServerPropertyType::BasicPrivateRoomPermissions:
        return sendToAllUsers(
            BasicPrivateRoomPermissionsChangedEvent(current->basicPrivateRoomPermissions()));
    case ServerPropertyType::ServerPushNotificationOptions:
        // Only the old options are handed on; handlePushOptions() fetches the new ones itself.
        return handlePushOptions(event.oldServerProperty().toServerPushNotificationOptions());
    case ServerPropertyType::DirectoryServerOptions:
        return sendToAdminsOnly(
            DirectoryServerOptionsChangedEvent(withoutPassword(current->directoryServerOptions())));
    case ServerPropertyType::SmtpServerOptions:
        return sendToAdminsOnly(SmtpServerOptionsChangedEvent(property.toSmtpServerOptions()));
    case ServerPropertyType::WebClientOptions:
        return sendToAdminsOnly(WebClientOptionsChangedEvent(property.toWebClientOptions()));
    // Settings without a case end here silently, so a new one that clients should hear of needs
    // its own case above.
    default:
        return;
    }
}

void ServerPropertyChangedEngineEventHandler::handlePushOptions(
    const ServerPushNotificationOptions& oldOptions) const
{
    const ServerPushNotificationOptions options =
        m_server->engine()->serverPropertyEngine()->serverPushNotificationOptions();
    // Compared before the private key is taken out, and so on the options as the engine has them.
    if (options != oldOptions)
        sendToAdminsOnly(ServerPushNotificationOptionsChangedEvent(withoutPrivateKey(options)));

    const FirebaseOptions firebaseOptions = options.toFirebaseOptions();
    // If something outside the Firebase project has changed, this is skipped, and Android sessions
    // stay as they are.
    if (firebaseOptions != oldOptions.toFirebaseOptions()) {
        m_select.connectionsByClientType(ClientType::Android)
            .sendToAll(FirebaseOptionsChangedEvent(firebaseOptions));
        deleteInactiveAndroidSessions();
    }
}

void ServerPropertyChangedEngineEventHandler::sendToAllUsers(const NetworkMessage& message) const
{
    m_select.connectionForEveryUserSession().sendToAll(message);
}

void ServerPropertyChangedEngineEventHandler::sendToAdminsOnly(const NetworkMessage& message) const
{
    m_select.connectionsOfAdmins().sendToAll(message);
}

// Their device tokens are those of the former project, and they cannot be told to get new ones.
void ServerPropertyChangedEngineEventHandler::deleteInactiveAndroidSessions() const
{
    for (UserSession* session : m_server->userSessionPool()->userSessionsByClientType(ClientType::Android)) {
        // A connected client has just been told of the new project. One without a connection has
        // missed that message, so its session ends.
        if (!session->connection())
            session->end();
    }
}
