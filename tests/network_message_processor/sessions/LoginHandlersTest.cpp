/*
 * Checks logins against the password hashes that the server stores itself, then the end of
 * sessions and the renewal of Web API tokens. The fixture creates ann before each test, and
 * expectStatus() makes a complete attempt on a fresh connection, including what a refused login
 * must not leave behind. Logout and WebApiToken are other names for the same fixture, so their
 * tests have the same helpers and the same ann. A test that changes config() restarts the server
 * afterwards, before it relies on the new value.
 */
#include "client_server_protocol/messages/Sessions.h"
#include "common/Sha1.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/handlers/CredentialLimit.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSessionPool.h"
#include "support/server/ServerFixture.h"

#include <source_location>

using namespace client_server_protocol;
using testing::IsEmpty;

namespace {

class Login : public ServerFixture
{
protected:
    static LoginResponse tryLogin(TestClient& client, const QString& userName, const QString& password,
                                  ClientType clientType = ClientType::Windows)
    {
        return client.ask<LoginRequest>(userName, password, clientType, "", /*isProductionClient=*/false);
    }

    // The default argument is evaluated where the function is called, so a failure is reported
    // with the line of the test and the name that was tried. The ASSERT leaves only this function;
    // the test goes on with its next attempt.
    void expectStatus(const QString& userName, const QString& password, LoginResponseStatus expected,
                      std::source_location at = std::source_location::current())
    {
        const testing::ScopedTrace trace(at.file_name(), int(at.line()), userName.toStdString());
        const int sessionsBefore = sessionCount();
        TestClient& client = connectClient();
        const LoginResponse response = tryLogin(client, userName, password);
        ASSERT_EQ(response.status(), expected);
        EXPECT_EQ(response.isCloudModeEnabled(), config().m_isCloudModeEnabled);
        if (expected == LoginResponseStatus::Success)
            return;

        // A refused login gives away neither session nor user id, adds no session, and leaves the
        // connection as it was: the logout is turned down because nobody is logged in on it.
        EXPECT_TRUE(response.userSessionId().isEmpty());
        EXPECT_EQ(response.userId(), -1);
        EXPECT_EQ(sessionCount(), sessionsBefore);
        EXPECT_TRUE(client.askForServerError(LogoutRequest(1)).startsWith("You need to login first"));
    }

    // Takes the user by value, so the caller's copy keeps its old state. A second change() of
    // m_ann therefore starts from the original user again and overwrites the first.
    void change(User user, const std::function<void(User&)>& edit)
    {
        edit(user);
        ASSERT_TRUE(engine()->userEngine()->updateUser(user));
    }

    int sessionCount() const { return server()->userSessionPool()->userSessionCount(); }

    // Created once the base fixture is ready. addUser() makes the name the password too, hence the
    // logins with "ann" and "ann".
    const User m_ann = addUser("ann");
};

TEST_F(Login, givesASessionAndThenItsUdpKey)
{
    // The second time the session is there already, and has its key.
    for (int round = 0; round < 2; ++round) {
        TestClient& client = connectClient();
        client.send(LoginRequest(1, "ann", "ann", ClientType::Android, "token", true));
        // The order is checked on the inbox itself, before waitFor() takes messages out of it: the
        // response has to come ahead of the key.
        ASSERT_TRUE(waitUntil([&] { return !client.inbox().empty(); }));
        EXPECT_EQ(client.inbox().front()->type(), NetworkMessageType::LoginResponse);
        const QByteArray key = client.waitFor<UdpCryptKeyChangedEvent>().udpCryptKey();
        const auto response = client.waitFor<LoginResponse>();

        EXPECT_EQ(response.userId(), m_ann.m_userId);
        EXPECT_EQ(response.userSessionId().size(), 32);
        const auto* session =
            server()->userSessionPool()->findUserSessionByUserSessionId(response.userSessionId());
        ASSERT_NE(session, nullptr);
        EXPECT_EQ(key, QByteArray(session->udpCryptKey()));
        // The key has been sent once per login, in the second round too, where the session already
        // had it.
        EXPECT_THAT(client.takeAll<UdpCryptKeyChangedEvent>(), IsEmpty());
    }
}

TEST_F(Login, takesTheExactNameOfAnActiveUserWithHisPasswordOrItsHash)
{
    change(addUser("suspended"), [](User& user) { user.m_status = UserStatus::Suspended; });
    // With no hash stored, an empty password would equal it in a plain comparison. The attempt
    // below has to fail all the same.
    change(addUser("hashless"), [](User& user) { user.m_passwordHash.clear(); });
    // Switched on so that expectStatus() sees the flag arrive as true, in refusals as well as in
    // the successes.
    config().m_isCloudModeEnabled = true;
    restart();
    const QString hash = User::passwordHash("ann");

    expectStatus("nobody", "ann", LoginResponseStatus::NoSuchUserError);
    expectStatus("Ann", "ann", LoginResponseStatus::NoSuchUserError);
    expectStatus("ann ", "ann", LoginResponseStatus::NoSuchUserError);
    expectStatus("", "", LoginResponseStatus::NoSuchUserError);
    expectStatus("ann", "Ann", LoginResponseStatus::InvalidPasswordError);
    expectStatus("ann", "", LoginResponseStatus::InvalidPasswordError);
    // The hash is compared exactly: neither another case nor a beginning that is one character
    // short will do.
    expectStatus("ann", hash.toUpper(), LoginResponseStatus::InvalidPasswordError);
    expectStatus("ann", hash.chopped(1), LoginResponseStatus::InvalidPasswordError);
    expectStatus("hashless", "", LoginResponseStatus::InvalidPasswordError);
    expectStatus("suspended", "suspended", LoginResponseStatus::AccountIsNotActiveError);
    // A wrong password gets the same status as the right one, so the answer for a suspended
    // account does not tell whether the password was correct.
    expectStatus("suspended", "wrong", LoginResponseStatus::AccountIsNotActiveError);
    expectStatus("ann", "ann", LoginResponseStatus::Success);
    expectStatus("ann", hash, LoginResponseStatus::Success);
    EXPECT_FALSE(m_log.contains(hash));
}

TEST_F(Login, neitherHashesNorKeepsACredentialOfAbsurdLength)
{
    const QString longest(handlers::MaxCredentialLength, u'x');
    const QString tooLong = longest + u'x';
    // The stored hash is that of the overlong password. If the server hashed the input, it would
    // match; only the limit on the length can refuse it.
    change(m_ann, [&](User& user) { user.m_passwordHash = User::passwordHash(tooLong); });
    expectStatus("ann", tooLong, LoginResponseStatus::InvalidPasswordError);

    change(m_ann, [&](User& user) { user.m_passwordHash = User::passwordHash(longest); });
    const auto statusWithToken = [&](const QString& token) {
        return connectClient().ask<LoginRequest>("ann", longest, ClientType::Android, token, true).status();
    };
    // One character above the limit of 4096 for the token fails although the password is right,
    // and no session remains of it.
    EXPECT_EQ(statusWithToken(QString(4097, u'x')), LoginResponseStatus::UnknownError);
    EXPECT_EQ(sessionCount(), 0);
    EXPECT_EQ(statusWithToken(QString(4096, u'x')), LoginResponseStatus::Success);
}

TEST_F(Login, reusesASessionOnlyForTheSameUserOnTheSamePhone)
{
    // Each row that shares a client type with another has its own token, so it cannot pick up a
    // session left by an earlier row. Reuse needs the same phone type and the same token,
    // including its case: "c" and "C" differ. Two empty tokens count as equal for Android but not
    // for Web.
    const struct
    {
        ClientType firstType, secondType;
        QString firstToken, secondToken;
        bool isReused;
    } cases[] = {
        {ClientType::Android, ClientType::Android, "a", "a", true},
        {ClientType::iOS, ClientType::iOS, "b", "b", true},
        {ClientType::Android, ClientType::Android, "", "", true},
        {ClientType::Android, ClientType::Android, "c", "C", false},
        {ClientType::Android, ClientType::iOS, "d", "d", false},
        {ClientType::Windows, ClientType::Windows, "e", "e", false},
        {ClientType::Web, ClientType::Web, "", "", false},
    };
    for (const auto& row : cases) {
        const QByteArray first = logIn(m_ann, row.firstType, row.firstToken).m_userSessionId;
        const QByteArray second = logIn(m_ann, row.secondType, row.secondToken).m_userSessionId;
        EXPECT_EQ(first == second, row.isReused) << "case " << &row - cases;
    }

    // Ann already has a session with the token "a" on Android. Bob must get one of his own, not
    // hers.
    const LoggedInClient& bob = logIn(addUser("bob"), ClientType::Android, "a");
    EXPECT_EQ(sessionOf(bob)->userId(), bob.m_userId);
}

TEST_F(Login, leavesAReusedSessionAsItIs)
{
    LoggedInClient& phone = logIn(m_ann, ClientType::iOS, "token");
    disconnect(phone);

    // This login has the opposite value for the production flag. The session found by the token is
    // handed out again, but the flag in it keeps its first value.
    const LoginResponse again = connectClient().ask<LoginRequest>("ann", "ann", ClientType::iOS, "token",
                                                                  /*isProductionClient=*/false);
    EXPECT_EQ(QByteArray(again.userSessionId()), phone.m_userSessionId);
    EXPECT_TRUE(sessionOf(phone)->isUseProductionAPNs());
}

TEST_F(Login, rightAfterAPasswordChangeDoesNotGetTheSessionThatIsAboutToEnd)
{
    // Ten minutes, so that the old session is certain to exist still when the next login comes.
    // Without the delay the test could not tell a refused reuse from a session that was already
    // gone.
    config().m_delays.endOfSessionsMs = 600'000;
    restart();
    const LoggedInClient& before = logIn(m_ann, ClientType::Android, "");
    change(m_ann, [](User& user) { user.m_passwordHash = User::passwordHash("new"); });

    // Same user, same phone type and the same empty token would normally bring back the old
    // session. The changed password has to prevent that, or the new login would end together with
    // the old session.
    const LoginResponse after = tryLogin(connectClient(), "ann", "new", ClientType::Android);
    EXPECT_EQ(after.status(), LoginResponseStatus::Success);
    EXPECT_NE(sessionOf(before), nullptr);
    EXPECT_NE(QByteArray(after.userSessionId()), before.m_userSessionId);
}

TEST_F(Login, onABoundConnectionChangesNothingThereAndLeavesNoSessionBehind)
{
    addAdmin("admin");
    // The second login makes a session that no connection is bound to. After 50 ms the server may
    // drop it, and the count returns to the one session of ann.
    config().m_delays.unboundSessionMs = 50;
    restart();
    LoggedInClient& ann = logIn(m_ann);

    const LoginResponse second = tryLogin(ann, "admin", "admin");
    EXPECT_EQ(second.status(), LoginResponseStatus::Success);
    // The credentials of the admin were accepted, but the connection still acts as ann, who may
    // not see his sessions.
    EXPECT_EQ(ann.askForServerError(UserSessionInfosRequest(1, second.userId())), "Permission denied.");
    EXPECT_TRUE(waitUntil([&] { return sessionCount() == 1; }));
    EXPECT_NE(sessionOf(ann), nullptr);
}

using Logout = Login;

TEST_F(Logout, isAnsweredAndThenEndsAllConnectionsOfThatSessionAlone)
{
    LoggedInClient& desktop = logIn(m_ann);
    LoggedInClient& phone = logIn(m_ann, ClientType::iOS, "token");
    // A second connection to the same session, which has to close as well, while the desktop has a
    // session of its own and only hears of it.
    LoggedInClient& phoneAgain = resume(phone.m_userSessionId);

    const LogoutResponse response = phone.ask<LogoutRequest>();
    EXPECT_FALSE(response.isNull() || response.error().hasError());
    EXPECT_TRUE(phone.waitUntilClosed());
    EXPECT_TRUE(phoneAgain.waitUntilClosed());
    // The event names the ended session by its hash; the other devices do not learn the id, which
    // would be enough to resume a session.
    EXPECT_EQ(desktop.waitFor<UserSessionDeletedEvent>().userSessionIdHash(),
              NetworkMessage::userSessionIdHash(phone.m_userSessionId));

    // A session that had only been dropped from memory could come back from storage here.
    restart();
    EXPECT_EQ(connectClient().ask<InitConnectionRequest>(phone.m_userSessionId).status(),
              InitConnectionStatus::StatusLoginRequired);
}

using WebApiToken = Login;

TEST_F(WebApiToken, isStoredAsADigestAndReplacesTheOneBefore)
{
    TestClient& admin = logIn(addAdmin("admin"));
    const auto renew = [&]() -> QByteArray {
        return admin.ask<RenewWebApiAccessTokenRequest>(m_ann.m_userId, 5).webApiAccessToken();
    };
    const QByteArray first = renew();
    const QByteArray second = renew();

    const WebApiAccessTokens tokens = engine()->serverPropertyEngine()->webApiAccessTokens();
    EXPECT_EQ(second.size(), 16);
    // Only digests are stored, so the lookup needs the hash of a token. That of the first token
    // leads to nobody once the second has been made.
    EXPECT_EQ(tokens.userIdByTokenDataHash(Sha1::hash(first)), WebApiAccessTokens::NoUser);
    EXPECT_EQ(tokens.findByUserId(m_ann.m_userId),
              WebApiAccessToken::of(m_ann.m_userId, -1, Sha1::hash(second)));
}

TEST_F(WebApiToken, isNotMadeForAnUnknownUserNorForAnotherByAnybody)
{
    const User admin = addAdmin("admin");
    const auto unknown = logIn(admin).ask<RenewWebApiAccessTokenRequest>(999, 0);
    // An unknown user is answered with an empty token, whereas a request for somebody else by a
    // user without the right ends in a server error. Neither leaves an entry behind.
    EXPECT_TRUE(!unknown.isNull() && unknown.webApiAccessToken().isEmpty());
    EXPECT_TRUE(logIn(m_ann)
                    .askForServerError(RenewWebApiAccessTokenRequest(1, admin.m_userId, 0))
                    .startsWith("Permission denied"));

    EXPECT_EQ(engine()->serverPropertyEngine()->webApiAccessTokens(), WebApiAccessTokens());
}

} // namespace
