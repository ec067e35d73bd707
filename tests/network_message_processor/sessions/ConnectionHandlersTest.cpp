/*
 * Covers what a connection does before and besides ordinary requests: the handshake, pings, and
 * taking up a session by its id. A handshake or ping needs no login. A session id binds a fresh
 * connection to a session that is still alive, and otherwise the client is told to log in. Once
 * bound, a connection stays with its session. The tests look at the answers and at the server's
 * own session objects.
 */
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Sessions.h"
#include "engine/users/UserEngine.h"
#include "network/TcpConnection.h"
#include "server/sessions/UserSession.h"
#include "support/server/ServerFixture.h"

using namespace client_server_protocol;
using testing::ElementsAre;

namespace {

using Handshake = ServerFixture;

TEST_F(Handshake, namesTheVersionTheMessageTypesAndAnIdThatSurvivesARestart)
{
    const HandshakeResponse response = TestClient(port()).handshake();

    EXPECT_FALSE(response.error().hasError());
    EXPECT_EQ(response.minProtocolVersionSupportedByServer(), 21);
    EXPECT_EQ(response.maxProtocolVersionSupportedByServer(), 21);
    EXPECT_EQ(response.redirectHostPort(), HostPort());
    EXPECT_EQ(response.networkMessageTypesSupportedByServer(), NetworkMessageType::all());
    EXPECT_EQ(response.serverId().size(), 16);

    // Clients can recognise a server by this id, so it has to be kept across restarts and not
    // drawn anew.
    restart();
    EXPECT_EQ(TestClient(port()).handshake().serverId(), response.serverId());
}

TEST_F(Handshake, ofAnotherVersionGetsAnErrorButIsRecordedAndServed)
{
    LoggedInClient& ann = logIn(addUser("ann"));
    // In 16 bits 21 + 65536 would be 21 again and pass as supported, so the version must not be
    // narrowed before it is checked. All four go over one connection, which the error does not
    // close.
    for (const int version : {20, 22, 21 + 65536, -5}) {
        const HandshakeResponse response =
            ann.ask<HandshakeRequest>(version, HostPort("host", 1), FlatSet<qint16>());

        EXPECT_EQ(response.error().errorText(),
                  "Unsupported protocol version provided by client: " + QString::number(version)
                      + "; while server expects protocol version from 21 to 21");
        EXPECT_EQ(response.serverId().size(), 16);
        // The version is kept as the client gave it, even if it is negative or unsupported.
        EXPECT_EQ(sessionOf(ann)->connection()->clientProtocolVersion(), version);
    }
}

using Ping = ServerFixture;

TEST_F(Ping, echoesTheClientsTimeBesideTheServers)
{
    const qint64 before = QDateTime::currentMSecsSinceEpoch();
    const TcpPingResponse response = TestClient(port()).ask<TcpPingRequest>(1234, 5);

    EXPECT_EQ(response.clientTimestampUtcInMillis(), 1234);
    EXPECT_GE(response.serverTimestampUtcInMillis(), before);
    EXPECT_LE(response.serverTimestampUtcInMillis(), QDateTime::currentMSecsSinceEpoch());
}

TEST_F(Ping, leavesTheReportedRoundTripWithTheSession)
{
    LoggedInClient& ann = logIn(addUser("ann"));
    ann.ask<TcpPingRequest>(0, 30);
    ann.ask<TcpPingRequest>(0, 40);

    // The second argument of a ping is the round trip that the client measured. The latest stands
    // last.
    EXPECT_THAT(sessionOf(ann)->pingStats().tail(2), ElementsAre(30, 40));
}

using Resuming = ServerFixture;

TEST_F(Resuming, putsANewConnectionIntoTheSession)
{
    LoggedInClient& first = logIn(addUser("ann"));
    TestClient& second = connectClient();

    EXPECT_EQ(second.ask<InitConnectionRequest>(first.m_userSessionId).status(),
              InitConnectionStatus::StatusIsLoggedIn);
    // The session outlives its first connection because the second one has joined it. One session
    // is left, since resuming adds none.
    disconnect(first);
    EXPECT_EQ(second.ask<UserSessionInfosRequest>(first.m_userId).userSessionInfos().size(), 1);
}

// The server cannot tell whether the client still has it: the app may have been restarted while its old
// connection still counts as alive.
TEST_F(Resuming, givesTheUdpKeyEachTime)
{
    // This session stays when its connection is lost, so it can be resumed in the second round
    // too.
    LoggedInClient& phone = logIn(addUser("ann"), ClientType::Android, "token");
    const QByteArray key = sessionOf(phone)->udpCryptKey();

    // The living connection comes first, because its end cannot be undone for the other case.
    for (const bool isOldConnectionAlive : {true, false}) {
        if (!isOldConnectionAlive)
            disconnect(phone);
        TestClient& back = connectClient();
        back.send(InitConnectionRequest(1, phone.m_userSessionId));
        EXPECT_EQ(back.waitFor<UdpCryptKeyChangedEvent>().udpCryptKey(), key);
        // The event has been taken out, so the response at the front had arrived before it. The
        // client thus knows that it is logged in when it gets the key.
        EXPECT_EQ(back.inbox().front()->type(), NetworkMessageType::InitConnectionResponse);
        disconnect(back);
    }
}

TEST_F(Resuming, isRefusedByASessionThatIsEnding)
{
    // Keeps the session in its ending state for ten minutes, so that it is still there when the
    // client tries to resume it. The restart puts the delay into effect.
    config().m_delays.endOfSessionsMs = 600'000;
    restart();
    User ann = addUser("ann");
    const LoggedInClient& client = logIn(ann);
    ann.m_passwordHash = User::passwordHash("new");
    // A new password ends the sessions that were opened with the old one. Resuming must fail at
    // once and not after the delay, while a login with the new password works on the same
    // connection.
    ASSERT_TRUE(engine()->userEngine()->updateUser(ann));

    TestClient& back = connectClient();
    EXPECT_EQ(back.ask<InitConnectionRequest>(client.m_userSessionId).status(),
              InitConnectionStatus::StatusLoginRequired);
    EXPECT_EQ(back.ask<LoginRequest>("ann", "new", ClientType::Windows, "", true).status(),
              LoginResponseStatus::Success);
}

TEST_F(Resuming, takesTheWholeIdOfALivingSession)
{
    const User ann = addUser("ann");
    const QByteArray living = logIn(ann).m_userSessionId;
    LoggedInClient& gone = logIn(ann);
    disconnect(gone);

    TestClient& stranger = connectClient();
    // None of these may pass for a session: no id, an id that lacks its last byte, the hash of a
    // living id, and the id of a session that ended with its connection.
    for (const QByteArray& id :
         {QByteArray(), living.chopped(1), NetworkMessage::userSessionIdHash(living), gone.m_userSessionId}) {
        EXPECT_EQ(stranger.ask<InitConnectionRequest>(id).status(),
                  InitConnectionStatus::StatusLoginRequired);
    }
    // The failed attempts have left the connection without a session, so even a logout is refused.
    EXPECT_TRUE(stranger.askForServerError(LogoutRequest(1)).startsWith("You need to login first"));
}

TEST_F(Resuming, leavesABoundConnectionInItsFirstSession)
{
    LoggedInClient& ann = logIn(addUser("ann"));
    const LoggedInClient& bob = logIn(addUser("bob"));

    // The status is true of Ann's own session and does not mean that she has entered Bob's. The
    // refusal below shows that she still asks as herself.
    EXPECT_EQ(ann.ask<InitConnectionRequest>(bob.m_userSessionId).status(),
              InitConnectionStatus::StatusIsLoggedIn);
    EXPECT_EQ(ann.askForServerError(UserSessionInfosRequest(1, bob.m_userId)), "Permission denied.");
}

} // namespace
