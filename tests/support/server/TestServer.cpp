/*
 * Runs a ServerStack on a temporary database, fills it through the engine and connects clients to
 * it. Clients with a session pass through addClient() for the handshake and then finishBinding(),
 * which leaves their inboxes empty. restart() replaces the stack but keeps the configuration, the
 * database and the client objects, so pointers to the old engine, server or sessions must not be
 * used after it.
 */
#include "support/server/TestServer.h"

#include "client_server_protocol/messages/Sessions.h"
#include "common/files/FileUtil.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/users/UserEngine.h"
#include "network/TcpConnectionPool.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSessionPool.h"
#include "support/Require.h"
#include "support/Wait.h"
#include "support/client/TestCertificate.h"
#include "support/storage/Entities.h"

using namespace client_server_protocol;

namespace {

// The last thing that the binding of a connection brings is the news of it.
void finishBinding(LoggedInClient& client)
{
    const QByteArray hash = NetworkMessage::userSessionIdHash(client.m_userSessionId);
    // News of other sessions may reach this client too, so only the hash of its own session ends
    // the wait.
    client.waitFor<UserSessionInfoChangedEvent>(
        [&](const auto& event) { return event.userSessionInfo().m_userSessionIdHash == hash; });
    client.takeEverything();
}

} // namespace

SslArgs writeTestCertificate(const QString& folder)
{
    const TestCertificate certificate;
    const SslArgs args = SslArgs::of(folder + "/certificate.pem", folder + "/key.pem", QString());
    require(FileUtil::writeAll(args.m_sslCertificatePath, certificate.m_certificatePem)
                && FileUtil::writeAll(args.m_sslPrivateKeyPath, certificate.m_privateKeyPem),
            "The test server could not write its certificate.");
    return args;
}

TestServer::TestServer()
{
    // Port 0 lets the system choose a free one, so several test programs can run side by side.
    // port() asks the server which it became.
    m_config.m_listenHostPort = HostPort("127.0.0.1", 0);
    m_config.m_sslArgs = writeTestCertificate(m_database.folder());
    m_config.m_attachmentsDir = m_database.folder() + "/attachments";
    // Half an hour for the web, and seven days for mobile clients: 7 * 86400 = 604800 seconds.
    m_config.m_webApiUserSessionTimeoutInSeconds = 1800;
    m_config.m_mobileUserSessionTimeoutInSeconds = 604'800;
    restart();
}

TestServer::~TestServer()
{
    // The clients go while their server still exists, then the server goes while its database
    // does. The database is a member, so it outlives this body.
    m_clients.clear();
    stop();
}

void TestServer::restart()
{
    // Assigning the new stack alone would build it before the old one is destroyed, and two
    // servers would have the same database open for a while.
    stop();
    m_stack = std::make_unique<ServerStack>(m_database.path());
    m_stack->serve(m_config);
    runPendingEvents(); // restores the saved sessions
}

void TestServer::stop()
{
    // From here until restart() there is no stack, so engine(), server(), port() and whatever uses
    // them must not be called.
    m_stack.reset();
}

quint16 TestServer::port() const
{
    return server()->currentlyListeningHostPort().m_port;
}

User TestServer::addUser(const QString& userName)
{
    return addUser(userName, /*isAdmin=*/false);
}

User TestServer::addAdmin(const QString& userName)
{
    return addUser(userName, /*isAdmin=*/true);
}

User TestServer::addUser(const QString& userName, bool isAdmin)
{
    User user = makeUser(engine()->userEngine()->nextUserId(), userName);
    user.m_isAdmin = isAdmin;
    require(engine()->userEngine()->createUser(user), "The test server could not add a user.");
    return user;
}

Room TestServer::addPublicRoom(const QList<User>& members, const QString& roomName)
{
    // The id is taken first because each membership has to name it.
    Room room = makeRoom(engine()->roomEngine()->nextRoomId());
    room.m_roomName = roomName;
    UserToRoomRelationSet memberships;
    for (const User& member : members)
        memberships.insert(makeMembership(member.m_userId, room.m_roomId));
    require(engine()->roomEngine()->createRoom(room, memberships),
            "The test server could not add a public room.");
    return room;
}

Room TestServer::addPrivateRoom(const User& first, const User& second)
{
    require(engine()->roomEngine()->createPrivateRoom(first.m_userId, second.m_userId),
            "The test server could not add a private room.");
    // The engine builds the room itself, and the call above is used only for its success, so the
    // room is looked up by its two members.
    return engine()->roomEngine()->findPrivateRoomByUserIds(first.m_userId, second.m_userId);
}

TextMessage TestServer::addTextMessage(const User& author, const Room& room, const QString& text)
{
    TextMessageEngine* messages = engine()->textMessageEngine();
    const TextMessage message =
        messages->createTextMessage(author.m_userId, room.m_roomId, /*parentTextMessageId=*/0,
                                    TextMessageType(), TextMarkupType(), text, {});
    // A null message is the sign of failure here, where the other functions test the result of the
    // call.
    require(!message.isNull(), "The test server could not add a message.");
    return message;
}

LoggedInClient& TestServer::addClient()
{
    // Each client is allocated on its own, so the references handed out stay valid when the vector
    // grows.
    LoggedInClient& client = *m_clients.emplace_back(std::make_unique<LoggedInClient>(port()));
    client.handshake();
    return client;
}

TestClient& TestServer::connectClient()
{
    return addClient();
}

LoggedInClient& TestServer::logIn(const User& user, ClientType clientType, const QString& clientDeviceToken)
{
    LoggedInClient& client = addClient();
    // The name serves as the password too, as makeUser() sets it. A user made with another
    // password cannot log in through here.
    const LoginResponse response = client.ask<LoginRequest>(user.m_userName, user.m_userName, clientType,
                                                            clientDeviceToken, /*isProductionClient=*/true);
    require(response.status() == LoginResponseStatus::Success, "The test server could not log a user in.");
    client.m_userId = response.userId();
    // Must be set before finishBinding(), which derives the awaited hash from it.
    client.m_userSessionId = response.userSessionId();
    finishBinding(client);
    return client;
}

LoggedInClient& TestServer::resume(const QByteArray& userSessionId)
{
    LoggedInClient& client = addClient();
    const InitConnectionResponse response = client.ask<InitConnectionRequest>(userSessionId);
    require(response.status() == InitConnectionStatus::StatusIsLoggedIn,
            "The test server could not resume a session.");
    // Set before the next line, since sessionOf() searches by this id. The user's id is not taken
    // from the response but from the server's own session.
    client.m_userSessionId = userSessionId;
    client.m_userId = sessionOf(client)->userId();
    finishBinding(client);
    return client;
}

UserSession* TestServer::sessionOf(const LoggedInClient& client) const
{
    return server()->userSessionPool()->findUserSessionByUserSessionId(client.m_userSessionId);
}

void TestServer::disconnect(TestClient& client)
{
    const TcpConnectionPool* connections = server()->tcpConnectionPool();
    // Counted before closing, because the wait ends when the number has fallen: from three
    // connections to two, say. No other client may connect meanwhile, or the number might not
    // fall.
    const int count = connections->connectionCount();
    client.close();
    require(waitUntil([&] { return client.isClosed() && connections->connectionCount() < count; }),
            "The test server could not lose a client.");

    // The session may follow its connection, and the news of that comes a pass later still.
    runPendingEvents();
    runPendingEvents();
}

void TestServer::waitForLateEvents()
{
    // Green timers fire in the order of their times, so this one comes after the server's.
    GreenTimer timer;
    timer.setSingleShot(true);
    // With the same delay as the server's, a timer started now is due no earlier than those the
    // server started before this call. Events that are set off during the wait may still be
    // outstanding afterwards.
    timer.start(server()->config().m_delays.dataSyncMs);
    require(waitUntil([&] { return !timer.isActive(); }), "The test server could not send its late events.");
}

void TestServer::settle()
{
    // Waiting comes first, or the late events would land in inboxes already emptied.
    waitForLateEvents();
    for (const auto& client : m_clients)
        client->takeEverything();
}
