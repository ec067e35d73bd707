/*
 * Follows messages through the NetworkMessageProcessor: refusal before login, the permission
 * check, the handler found in the HandlerTable, and the way back of the answer or error. Most
 * tests speak through a connected client; others call the processor directly and collect
 * RequestResults, as a caller without a connection would. Refusals come back in two forms, as the
 * request's own response or as a ServerErrorEvent, and the tests pin down which is used where.
 * Further tests take away the connection, session, server or database tables while a request is
 * under way. The last two examine the table itself.
 */
#include "network_message_processor/NetworkMessageProcessor.h"

#include "client_server_protocol/messages/Invitations.h"
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/SelfRegistration.h"
#include "client_server_protocol/messages/Sessions.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "client_server_protocol/messages/Users.h"
#include "common/DataLayerException.h"
#include "network/TcpConnection.h"
#include "network_message_processor/HandlerTable.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSessionPool.h"
#include "support/server/ServerFixture.h"

#include <QThreadPool>

using namespace client_server_protocol;
using testing::IsEmpty;

namespace {

const QString LoginFirst = "You need to login first to perform this action: ";

class Dispatch : public ServerFixture
{
protected:
    // As if the client had sent it, but without the event loop, which in a test catches no exception.
    void dispatchNow(const NetworkMessage& message, const LoggedInClient& client)
    {
        // Called directly, an exception from the handler travels up to the test, where
        // EXPECT_THROW can see it.
        networkMessageProcessor()->onNetworkMessage(message, sessionOf(client)->connection());
    }

    void refuseInsertsInto(const QString& table)
    {
        runPendingEvents(); // commits
        // From now on each INSERT into the table is aborted with an error, while reading it still
        // works. The table's name goes into the trigger's name too, so several tables can be
        // closed in one test.
        database().query(
            QString("CREATE TRIGGER no_%1 BEFORE INSERT ON %1 BEGIN SELECT RAISE(ABORT, 'no'); END")
                .arg(table));
    }

    ResultReceiver receiver()
    {
        // Results are appended in the order of their arrival. The receiver writes into the
        // fixture, which must outlive the request.
        return [this](const RequestResult& result) { m_results.append(result); };
    }

    const User m_ann = addUser("ann");
    const User m_admin = addAdmin("admin");
    QList<RequestResult> m_results;
};

TEST_F(Dispatch, asksAStrangerToLogInWhateverElseHeSends)
{
    TestClient& stranger = connectClient();
    const auto expectLoginFirst = [&](const NetworkMessage& message) {
        EXPECT_EQ(stranger.askForServerError(message), LoginFirst + message.toString());
    };

    // Four different kinds: an ordinary request, a logout without a login, a broadcast, and a
    // response, which clients do not normally send.
    expectLoginFirst(CreatePublicRoomRequest(1, "Lobby"));
    expectLoginFirst(LogoutRequest(2));
    expectLoginFirst(TypingStateBroadcast(m_ann.m_userId, 1, true, -1, -1));
    expectLoginFirst(LogoutResponse(3));
    EXPECT_THAT(stranger.takeEverything(), IsEmpty());
    EXPECT_THAT(m_log.take(QtWarningMsg), IsEmpty());
}

TEST_F(Dispatch, quotesOnlyTheBeginningOfAStrangersHugeMessage)
{
    // The refusal quotes the message, so without a cut the answer would be over 2,000,000
    // characters long.
    const QString huge(2'000'000, 'x');
    const QString answer = connectClient().askForServerError(SetUserNameRequest(1, 1, huge));

    EXPECT_TRUE(answer.startsWith(LoginFirst));
    EXPECT_LT(answer.size(), 110'000);
}

TEST_F(Dispatch, refusesWithTheRequestsOwnResponseOnlyWhereClientsExpectThat)
{
    TestClient& ann = logIn(m_ann);
    // Ann is not a member of this room, so she may not delete it.
    const Room foreign = addPublicRoom({m_admin});

    // These two refusals arrive as the response that belongs to the request, with the reason in
    // its error; no ServerErrorEvent comes beside it.
    const DeleteRoomResponse refused = ann.ask<DeleteRoomRequest>(foreign.m_roomId);
    EXPECT_EQ(refused.error().errorCode(), 1);
    EXPECT_TRUE(refused.error().errorText().startsWith("Permission denied"));
    EXPECT_EQ(ann.ask<UdpPingRequest>().error().errorText(), "Permission denied: Unsupported Protocol.");
    EXPECT_THAT(ann.takeAll<ServerErrorEvent>(), IsEmpty());

    // Here the refusal is a ServerErrorEvent, and the request's own response must not come as
    // well.
    EXPECT_EQ(ann.askForServerError(UserSessionInfosRequest(1, m_admin.m_userId)), "Permission denied.");
    EXPECT_EQ(ann.askForServerError(LogoutResponse(2)),
              "Permission denied: PermissionManager: Unexpected NetworkMessage: "
                  + LogoutResponse(2).toString() + '.');
    EXPECT_THAT(ann.takeAll<UserSessionInfosResponse>(), IsEmpty());
}

TEST_F(Dispatch, namesTheCodeOfWhatItAdmitsAndDoesNotHandle)
{
    // The permission check lets this request pass, but no handler is found for it; the error then
    // names the numeric code of its type.
    EXPECT_EQ(logIn(m_ann).askForServerError(SendInviteRequest(1, 1, 1)), "Unhandled case: 248");
}

TEST_F(Dispatch, countsARefusedMessageAsAUseOfTheSessionButNoPing)
{
    LoggedInClient& ann = logIn(m_ann);
    const auto lastUse = [&] { return sessionOf(ann)->expirer()->lastAccessedByClientUtcMillis(); };
    const qint64 atLogin = lastUse();
    // The times are in milliseconds, and the whole test may fit into one. Once the clock has moved
    // on, a later use is bound to give a greater number.
    ASSERT_TRUE(waitUntil([&] { return QDateTime::currentMSecsSinceEpoch() > atLogin; }));

    ann.ask<TcpPingRequest>(0, 0);
    // The ping was answered, yet the time of last use is still that of the login.
    EXPECT_EQ(lastUse(), atLogin);
    // This request is refused, as another test shows, and moves the time on all the same.
    ann.ask<UdpPingRequest>();
    EXPECT_GT(lastUse(), atLogin);
}

TEST_F(Dispatch, answersARequestWhoseHandlerRunsIntoADatabaseFailure)
{
    LoggedInClient& admin = logIn(m_admin);
    // The two requests below each run into one of these closed tables.
    refuseInsertsInto("ROOM");
    refuseInsertsInto("SERVER_PROPERTY");

    // The failure goes two ways: the exception leaves the processor, and the client still gets a
    // response with its request id, a general error text and -1 in place of a room id.
    EXPECT_THROW(dispatchNow(CreatePublicRoomRequest(7, "Lobby"), admin), DataLayerException);
    const auto response = admin.waitFor<CreatePublicRoomResponse>();
    EXPECT_EQ(response.requestId(), 7);
    EXPECT_EQ(response.error().errorText(), "Internal server error.");
    EXPECT_EQ(response.createdRoomId(), -1);

    // This response has no room for an error.
    EXPECT_THROW(dispatchNow(RenewWebApiAccessTokenRequest(8, m_ann.m_userId, 0), admin), DataLayerException);
    EXPECT_EQ(admin.waitFor<ServerErrorEvent>().explanation(), "Internal server error.");

    // The same connection still works after both failures, and neither of them was answered twice.
    EXPECT_EQ(admin.ask<UserSessionInfosRequest>(m_admin.m_userId).userSessionInfos().size(), 1);
    EXPECT_THAT(admin.takeAll<ServerErrorEvent>(), IsEmpty());
    EXPECT_THAT(admin.takeAll<CreatePublicRoomResponse>(), IsEmpty());
}

TEST_F(Dispatch, dropsALateAnswerWhoseConnectionSessionOrServerHasGone)
{
    const Room room = addPublicRoom({m_ann});
    addTextMessage(m_ann, room);
    // Each round logs in anew, sends a request whose answer is prepared on the thread pool, and
    // removes something before that answer can be delivered.
    const auto askAndThen = [&](const std::function<void(UserSession*)>& goAway) {
        LoggedInClient& ann = logIn(m_ann);
        dispatchNow(TextMessagePagesRequest(1, room.m_roomId, 10), ann);
        goAway(sessionOf(ann));
        // Makes sure the work has finished and its answer has really met the missing receiver,
        // before the client's inbox is looked at.
        QThreadPool::globalInstance()->waitForDone();
        ASSERT_TRUE(ann.waitUntilClosed());
        EXPECT_THAT(ann.takeAll<ServerErrorEvent>(), IsEmpty());
    };

    // The three rounds remove the connection alone, then the session, then the whole server. In
    // each the client must see its connection close and get no error event.
    askAndThen([](UserSession* session) { delete session->connection(); });
    askAndThen([](UserSession* session) { delete session; });
    askAndThen([&](UserSession*) { restart(); });
}

TEST_F(Dispatch, logsInAndOutWithoutAConnection)
{
    const NetworkMessageProcessor* processor = networkMessageProcessor();
    const LoginRequest login(1, "ann", "ann", ClientType::Web, "", true);
    // The return value only says that the request was accepted; the result comes later through the
    // receiver, hence the wait.
    ASSERT_TRUE(processor->tryHandleBeforeLogin(login, receiver()));
    ASSERT_TRUE(waitUntil([&] { return m_results.size() == 1; }));
    const QByteArray sessionId = m_results[0].m_response->as<LoginResponse>()->userSessionId();
    ASSERT_NE(server()->userSessionPool()->findUserSessionByUserSessionId(sessionId), nullptr);

    // Four refusals for different reasons: a logout is not served before login, a login is not
    // served for a user, the invitation has no handler, and ann may not see the admin's sessions.
    EXPECT_FALSE(processor->tryHandleBeforeLogin(LogoutRequest(2), receiver()));
    EXPECT_FALSE(processor->tryHandleForUser(login, m_ann.m_userId, sessionId, receiver()));
    EXPECT_FALSE(
        processor->tryHandleForUser(SendInviteRequest(3, 1, 1), m_ann.m_userId, sessionId, receiver()));
    EXPECT_FALSE(processor->tryHandleForUser(UserSessionInfosRequest(3, m_admin.m_userId), m_ann.m_userId,
                                             sessionId, receiver()))
        << "the gate was not asked";

    ASSERT_TRUE(processor->tryHandleForUser(LogoutRequest(4), m_ann.m_userId, sessionId, receiver()));
    // The login gave the first result and this logout gives the second. A receiver called by one
    // of the refused requests would upset the count or the request id checked next.
    ASSERT_TRUE(waitUntil([&] { return m_results.size() == 2; }));
    EXPECT_EQ(m_results[1].m_response->requestId(), 4);
    // The session may end a little later than the answer comes, so its removal is waited for.
    EXPECT_TRUE(waitUntil([&] { return server()->userSessionPool()->userSessionCount() == 0; }));
}

TEST_F(Dispatch, admitsOfWhatIsServedBeforeLoginOnlyTheCheckOfAName)
{
    const NetworkMessageProcessor* processor = networkMessageProcessor();
    // A logged-in user may still ask whether a name is free, whereas the permission check denies
    // the ping.
    EXPECT_TRUE(processor->checkPermission(IsUserNameAvailableRequest(1, "bob"), m_ann.m_userId).isGranted());
    EXPECT_TRUE(processor->checkPermission(TcpPingRequest(1, 0, 0), m_ann.m_userId).isDenied());
}

TEST_F(Dispatch, tellsAWaitingCallerWhenTheServerGoesFirst)
{
    const LoginRequest login(1, "ann", "ann", ClientType::Web, "", true);
    ASSERT_TRUE(networkMessageProcessor()->tryHandleBeforeLogin(login, receiver()));
    // The login has been accepted but not answered. The result must be there as soon as stop()
    // returns, so it is checked without waiting.
    stop();

    ASSERT_EQ(m_results.size(), 1);
    EXPECT_EQ(m_results[0].toString(),
              "QString RequestResult[m_response=nullptr, m_errorText=Internal server error.]");
}

TEST(HandlerTable, hasARowForEveryRequestButThoseForTelemetry)
{
    QStringList withoutRow;
    // Goes through the known type codes and picks requests by the ending of their name, so a new
    // request type without a row shows up here by name.
    for (const qint16 code : NetworkMessageType::all()) {
        const NetworkMessageType type = NetworkMessageType::fromInt(code);
        if (type.name().endsWith("Request") && !HandlerTable::global().find(type))
            withoutRow.append(type.name());
    }
    EXPECT_EQ(withoutRow, (QStringList{"TelemetrySnapshotsRequest", "SetTelemetryEventsEnabledRequest"}));
}

TEST(HandlerTableDeathTest, takesNoSecondRowForAType)
{
    // In this style the child process starts the test program afresh instead of only forking,
    // which matters when other threads may be running.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const HandlerRows family{{.m_type = LoginRequest::Type}};
    // The same family is given twice, so LoginRequest turns up a second time. Building the table
    // must end the process with this message.
    EXPECT_DEATH(HandlerTable({family, family}), "two rows for LoginRequest");
}

} // namespace
