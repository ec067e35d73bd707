// Tells of a changed server setting: everybody of the basic permissions, Android clients of their Firebase
// project, and administrators of the rest.
#pragma once

#include "server/ConnectionSelector.h"

class ServerPropertyChangedEngineEvent;
struct ServerPushNotificationOptions;

class ServerPropertyChangedEngineEventHandler
{
public:
    explicit ServerPropertyChangedEngineEventHandler(TarnelServer* server)
        : m_server(server),
          m_select(server)
    {
    }

    void handle(const ServerPropertyChangedEngineEvent& event) const;

private:
    void handlePushOptions(const ServerPushNotificationOptions& oldOptions) const;
    void sendToAllUsers(const client_server_protocol::NetworkMessage& message) const;
    void sendToAdminsOnly(const client_server_protocol::NetworkMessage& message) const;
    void deleteInactiveAndroidSessions() const;

    TarnelServer* const m_server;
    const ConnectionSelector m_select;
};
