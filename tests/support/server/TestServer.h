// A whole server, wired as in the program, on a free port in this process and this thread. It serves while
// the event loop runs, which it does whenever a TestClient waits. For tests there is ServerFixture.
//
// The add... functions go through the engine, so connected clients hear of them.
#pragma once

#include "app/ServerStack.h"
#include "model/messages/TextMessage.h"
#include "model/rooms/Room.h"
#include "model/users/User.h"
#include "server/TarnelServerConfig.h"
#include "support/client/TestClient.h"
#include "support/storage/TemporaryStorage.h"

class UserSession;

class LoggedInClient : public TestClient
{
public:
    using TestClient::TestClient;

    qint64 m_userId = -1;
    QByteArray m_userSessionId;
};

class TestServer
{
public:
    TestServer();
    ~TestServer();

    // Changes take effect at the next restart.
    TarnelServerConfig& config() { return m_config; }

    // On the same data and a new port. The clients so far find their connections closed.
    void restart();
    void stop();

    quint16 port() const;
    Engine* engine() const { return m_stack->engine(); }
    TarnelServer* server() const { return m_stack->server(); }
    AttachmentFileStorage* attachmentFileStorage() const { return m_stack->attachmentFileStorage(); }
    NetworkMessageProcessor* networkMessageProcessor() const { return m_stack->networkMessageProcessor(); }
    const TemporaryDatabase& database() const { return m_database; }

    // Active. The password is the name.
    User addUser(const QString& userName);
    User addAdmin(const QString& userName);
    Room addPublicRoom(const QList<User>& members, const QString& roomName = "Lobby");
    Room addPrivateRoom(const User& first, const User& second);
    TextMessage addTextMessage(const User& author, const Room& room, const QString& text = "Hello");

    // The clients live as long as this object. Those that have a session come with an empty inbox; the other
    // clients may have heard of them.
    TestClient& connectClient(); // with the handshake made
    LoggedInClient& logIn(const User& user, ClientType clientType = ClientType::LinuxDesktop,
                          const QString& clientDeviceToken = {});
    LoggedInClient& resume(const QByteArray& userSessionId);

    // Nullptr if it has ended.
    UserSession* sessionOf(const LoggedInClient& client) const;

    // Closes the client's connection, and waits until the server has dealt with that.
    void disconnect(TestClient& client);

    // Waits for the events that come late, DataSyncRequiredEvent among them. The second also empties all
    // inboxes, as is due between arranging and acting. No client may have stopped reading.
    void waitForLateEvents();
    void settle();

private:
    User addUser(const QString& userName, bool isAdmin);
    LoggedInClient& addClient();

    TemporaryDatabase m_database;
    TarnelServerConfig m_config;
    std::unique_ptr<ServerStack> m_stack;
    std::vector<std::unique_ptr<LoggedInClient>> m_clients;
};

// Writes a new certificate and its key into the folder. It takes a millisecond, the server's own seconds.
SslArgs writeTestCertificate(const QString& folder);
