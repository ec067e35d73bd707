// Tells of a changed server setting: everybody of the basic permissions, Android clients of their Firebase
// project, and administrators of the rest.
#pragma once

#include "server/sessions/ConnectionSelector.h"

class ServerPropertyChangedEngineEvent;
struct ServerPushNotificationOptions;

class ServerPropertyChangedEngineEventHandler
{
public:
    ServerPropertyChangedEngineEventHandler(const UserSessionPool* sessions, const ConnectionSelector* select)
        : m_sessions(sessions),
          m_select(select)
    {
    }

    void handle(const ServerPropertyChangedEngineEvent& event) const;

private:
    void handlePushOptions(const ServerPushNotificationOptions& options,
                           const ServerPushNotificationOptions& oldOptions) const;
    void sendToAllUsers(const client_server_protocol::NetworkMessage& message) const;
    void sendToAdminsOnly(const client_server_protocol::NetworkMessage& message) const;
    void deleteInactiveAndroidSessions() const;

    const UserSessionPool* const m_sessions;
    const ConnectionSelector* const m_select;
};
