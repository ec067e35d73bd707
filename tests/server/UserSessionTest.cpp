#include "Office.h"

#include "client_server_protocol/messages/Sessions.h"
#include "server/sessions/UserSessionUtil.h"

#include <QDeadlineTimer>
#include <QThread>

namespace {

constexpr quint32 Loopback = 0x7f000001;

using UserSessions = Office;
using SessionLifetime = ServerFixture;

QStringList typesOf(const TestClient::Messages& messages)
{
    QStringList types;
    for (const auto& message : messages)
        types += message->type().name();
    return types;
}

} // namespace

TEST_F(UserSessions, areAnnouncedToTheirOwnUserFromBeginningToEnd)
{
    LoggedInClient& second = logIn(ann, ClientType::MacOS);
    UserSessionInfo info =
        UserSessionInfo::of(NetworkMessage::userSessionIdHash(second.m_userSessionId),
                            sessionOf(second)->createdUtcMillis(), Loopback, ClientType::MacOS);
    EXPECT_EQ(whoGot<UserSessionCreatedEvent>([&](auto& e) { EXPECT_EQ(e.userSessionInfo(), info); }), "ann");
    EXPECT_EQ(whoGot<UserSessionInfoChangedEvent>([&](auto& e) { EXPECT_EQ(e.userSessionInfo(), info); }),
              "ann");

    disconnect(second);
    info.m_clientIpV4Address = 0;
    const TestClient::Messages heard = anns.takeEverything();
    ASSERT_THAT(typesOf(heard), ElementsAre("UserSessionInfoChangedEvent", "UserSessionDeletedEvent"));
    EXPECT_EQ(heard[0]->as<UserSessionInfoChangedEvent>()->userSessionInfo(), info);
    EXPECT_EQ(heard[1]->as<UserSessionDeletedEvent>()->userSessionIdHash(), info.m_userSessionIdHash);
    EXPECT_EQ(whoGot<UserSessionDeletedEvent>(), "");
}

TEST_F(UserSessions, outliveTheirLastConnectionOnlyOnAPhoneWithADeviceToken)
{
    const std::tuple<ClientType, const char*, bool> cases[] = {
        {ClientType::Android, "token", true},  {ClientType::iOS, "token", true}, {ClientType::iOS, "", false},
        {ClientType::Windows, "token", false}, {ClientType::Web, "", false},
    };
    for (const auto& [type, token, isKept] : cases) {
        LoggedInClient& first = logIn(ann, type, token);
        LoggedInClient& second = resume(first.m_userSessionId);
        disconnect(first);
        ASSERT_TRUE(sessionOf(first));
        disconnect(second);
        EXPECT_EQ(sessionOf(first) != nullptr, isKept) << qPrintable(type.name()) << token;
    }
}

TEST_F(UserSessions, forgetWhatBelongedToALostConnection)
{
    LoggedInClient& phone = logIn(ann, ClientType::iOS, "token");
    UserSession* session = sessionOf(phone);
    session->setUserSessionDiagnosticSettings(UserSessionDiagnosticSettings::of(true, true, true));
    session->pingStats().appendRoundTripTimeInMillis(30);

    disconnect(phone);
    EXPECT_EQ(session->userSessionDiagnosticSettings(), UserSessionDiagnosticSettings());
    EXPECT_THAT(session->pingStats().tail(10), IsEmpty());
}

TEST_F(UserSessions, takeAllTheirConnectionsWithThem)
{
    TestClient& second = resume(anns.m_userSessionId);
    const QByteArray hash = sessionOf(anns)->userSessionIdHash();
    sessionOf(anns)->end();

    EXPECT_TRUE(anns.waitUntilClosed() && second.waitUntilClosed());
    EXPECT_FALSE(server()->userSessionPool()->findUserSessionByUserSessionIdHash(hash));
    EXPECT_TRUE(m_log.contains(R"(UserSession destroyed for user "ann" (LinuxDesktop))"));
}

TEST_F(UserSessions, areListedByRoomAndUserWithTheNewestFirstAndNoneTwice)
{
    const LoggedInClient& newer = logIn(bob);
    const Room shared = addPrivateRoom(bob, eve);
    EXPECT_THAT(server()->userSessionPool()->userSessionsByRoomIds({room.m_roomId, shared.m_roomId}),
                ElementsAre(sessionOf(anns), sessionOf(newer), sessionOf(bobs), sessionOf(eves)));
}

TEST_F(UserSessions, endAMomentAfterTheNamePasswordOrStatusHasChanged)
{
    change(admin, [](User& user) { user.m_properties.m_nickname = "Boss"; });
    change(ann, [](User& user) { user.m_userName = "anne"; });
    change(bob, [](User& user) { user.m_passwordHash = User::passwordHash("new"); });
    change(eve, [](User& user) { user.m_status = UserStatus::Suspended; });
    runPendingEvents();

    for (LoggedInClient* client : {&anns, &bobs, &eves})
        EXPECT_TRUE(sessionOf(*client) && sessionOf(*client)->isEnding());
    for (LoggedInClient* client : {&anns, &bobs, &eves})
        EXPECT_TRUE(client->waitUntilClosed());
    EXPECT_FALSE(sessionOf(admins)->isEnding());
}

TEST_F(SessionLifetime, renewsTheUdpKeyAndSendsItToTheConnectionBoundLast)
{
    config().m_delays.udpCryptKeyMs = 50;
    restart();
    LoggedInClient& first = logIn(addUser("ann"));
    TestClient& second = resume(first.m_userSessionId);
    first.takeEverything();

    const QByteArray key = second.waitFor<UdpCryptKeyChangedEvent>().udpCryptKey();
    EXPECT_EQ(key.size(), 32);
    EXPECT_NE(second.waitFor<UdpCryptKeyChangedEvent>().udpCryptKey(), key);
    EXPECT_THAT(first.takeAll<UdpCryptKeyChangedEvent>(), IsEmpty());
}

TEST_F(SessionLifetime, hasATimeoutForBrowsersAndPhonesOnly)
{
    config().m_webApiUserSessionTimeoutInSeconds = 2;
    config().m_mobileUserSessionTimeoutInSeconds = INT_MAX;
    QList<qint64> timeouts;
    for (const ClientType type : ClientType::all())
        timeouts += UserSessionUtil::userSessionExpireTimeoutInMillis(type, config());
    EXPECT_THAT(timeouts, ElementsAre(-1, -1, -1, -1, 2'147'483'647'000, 2'147'483'647'000, 2000));
}

TEST_F(SessionLifetime, isRenewedByRequestsButNotByPings)
{
    config().m_webApiUserSessionTimeoutInSeconds = 2;
    restart();
    const User ann = addUser("ann");
    LoggedInClient& busy = logIn(ann, ClientType::Web);
    LoggedInClient& pinging = logIn(ann, ClientType::Web);

    const QDeadlineTimer patience(30'000);
    while (!pinging.isClosed() && !patience.hasExpired()) {
        pinging.catchUp();
        busy.ask<UserSessionInfosRequest>(ann.m_userId);
        waitForLateEvents();
    }
    EXPECT_FALSE(sessionOf(pinging));
    EXPECT_TRUE(sessionOf(busy));
    EXPECT_TRUE(
        m_log.contains(R"(The "Web" client UserSession will be deleted because it has expired by timeout.)"));
}

TEST_F(SessionLifetime, isShortForADesktopSessionThatNeverGetsAConnection)
{
    config().m_delays.unboundSessionMs = 50;
    restart();
    LoggedInClient& client = logIn(addUser("ann"));

    const LoginResponse second = client.ask<LoginRequest>("ann", "ann", ClientType::Windows, "", false);
    ASSERT_EQ(second.status(), LoginResponseStatus::Success);
    EXPECT_EQ(client.waitFor<UserSessionDeletedEvent>().userSessionIdHash(),
              NetworkMessage::userSessionIdHash(second.userSessionId()));
    EXPECT_TRUE(sessionOf(client));
}

TEST_F(SessionLifetime, endsForTooManyLoginsOnlyIfUnusedAndOfTheSameKind)
{
    const User ann = addUser("ann");
    UserSessionPool* sessions = server()->userSessionPool();
    const LoggedInClient& desktop = logIn(ann);
    LoggedInClient& phone = logIn(ann, ClientType::Android, "token");
    disconnect(phone);
    const LoggedInClient& connectedBrowser = logIn(ann, ClientType::Web);
    UserSessionSnapshotProperties web;
    web.m_clientType = ClientType::Web;
    const QObject webSocket;
    for (int i = 0; i < UserSessionPool::MaxUnusedSessions + 2; ++i)
        sessions->createUserSession(ann.m_userId, QByteArray::number(i), web);
    sessions->findUserSessionByUserSessionId("0")->addWebSocket(&webSocket);
    QThread::msleep(2); // so that the next one is used later than the rest
    sessions->findUserSessionByUserSessionId("1")->expirer()->onUserSessionAccessedByClient();

    const int countBefore = sessions->userSessionCount();
    sessions->limitUnusedSessions(ann.m_userId, ClientType::Web);
    ASSERT_TRUE(waitUntil([&] { return sessions->userSessionCount() < countBefore; }));
    EXPECT_FALSE(sessions->findUserSessionByUserSessionId("2"));
    EXPECT_TRUE(sessionOf(desktop) && sessionOf(phone) && sessionOf(connectedBrowser));
    EXPECT_EQ(sessions->userSessionCount(), countBefore - 1);
}
