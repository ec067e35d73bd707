/*
 * Sends real requests to the server to find out whom it takes the sender for, by password, token
 * or session, and when it stops doing so. Most checks ask for the status and boil the answer down
 * to one string, the user's id or the refusal. For users of a directory, the settings are pointed
 * at a peer that answers, delays or falls silent, and this has to happen before the request that
 * should reach it. The tests then change passwords, accounts or settings while a confirmation is
 * remembered or still pending, and check that the answer follows.
 */
#include "WebApiFixture.h"

#include "client_server_protocol/messages/Login.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "server/sessions/UserSession.h"
#include "support/peers/DirectoryPeer.h"
#include "support/peers/FaultyPeer.h"
#include "support/peers/Relay.h"

using namespace client_server_protocol;
using namespace organisation;

namespace {

const QString NoCredentials = "400 The Authorization HTTP-header or TarnelUserSessionId cookie expected";
// The answer to a Bearer that is proper hex but matches neither a token nor a session, which
// includes those that have been replaced or ended.
const QString WrongBearer = "401 Wrong Bearer, please renew Web API Access Token";

class Authentication : public WebApiFixture
{
protected:
    // The requester's id, or the refusal.
    QString whoIs(const HttpHeaders& headers)
    {
        // The status is open to each active user and contains his own id, which makes it a probe
        // for who was recognised.
        const HttpAnswer answer = m_client.get(api("status"), headers);
        return answer.m_status == 200 ? QString::number(answer.json()["userId"].toInteger())
                                      : outcomeOf(answer);
    }
    QString whoIs(const QString& authorization) { return whoIs({{"Authorization", authorization}}); }
    QString whoHasCookie(const QString& value) { return whoIs({{"Cookie", "TarnelUserSessionId=" + value}}); }

    HttpAnswer postLogin(const QString& userName, const QString& password)
    {
        return m_client.postJson(api("login"), {{"userName", userName}, {"password", password}});
    }
    // The value is good both as a cookie and as a Bearer. Each call logs in anew and gives a
    // session of its own.
    QString newWebSession() { return postLogin("member", "member").cookie("TarnelUserSessionId"); }

    QString newToken()
    {
        // The token is renewed over the binary protocol by an administrator, on behalf of Member.
        // Each call makes the token before it worthless.
        TestClient& administrator = logIn(userOf(Administrator));
        return administrator.ask<RenewWebApiAccessTokenRequest>(Member, qint64(-1))
            .webApiAccessToken()
            .toHex();
    }

    // Makes Colleague a user whose password only the directory at the given port can confirm. The
    // options are returned so that a test can alter them and set them again.
    DirectoryServerOptions giveColleagueToDirectory(quint16 port)
    {
        DirectoryServerOptions options = DirectoryServerOptions::defaultValue();
        options.m_isDirectoryServerEnabled = true;
        // No synchronisation, so that the connections the tests count at the port are those made
        // for checking passwords.
        options.m_isUserSyncEnabled = false;
        options.m_isSslEnabled = false;
        options.m_hostPort = HostPort("127.0.0.1", port);
        engine()->serverPropertyEngine()->setDirectoryServerOptions(options);
        m_organisation.changeUser(Colleague,
                                  [](User& user) { user.m_properties.m_isUserFromDirectoryServer = true; });
        return options;
    }

    const QString m_member = QString::number(Member);
    // Called while the members are initialised, which works because the base class is complete by
    // then. The client sends no credentials of its own, so each test supplies them in the headers.
    HttpTestClient& m_client = anonymous();
};

TEST_F(Authentication, judgesTheHeader)
{
    // The password holds a colon and a letter outside ASCII. "colleague:a:ü" must be split at the
    // first colon only and read as UTF-8.
    m_organisation.changeUser(Colleague, [](User& user) { user.m_passwordHash = User::passwordHash("a:ü"); });
    // Without a stored hash there is no password that fits, and an empty one must not pass as
    // equal to it.
    m_organisation.changeUser(Stranger, [](User& user) { user.m_passwordHash = QString(); });
    const QString malformed = "400 Malformed the Authorization HTTP-header value";
    // The rows go from the form of the header to its contents. "0" fails as half a byte and "0g"
    // for its second digit, while the case of the scheme does not matter. A stored hash is not
    // accepted as a password. For the suspended user the password is judged first, so his status
    // is told only to one who knows it. The last row allows extra spaces and a character foreign
    // to base64.
    const std::pair<QString, QString> cases[] = {
        {"", NoCredentials},
        {"Bearer", malformed},
        {"Be-arer 00", malformed},
        {"Token 00", "400 Unsupported Authorization scheme: Token"},
        {"Bearer 0", "400 The Bearer must be in hex format"},
        {"Bearer 0g", "400 The Bearer must be in hex format"},
        {"bearer 00", WrongBearer},
        {basic("member"), "401 Invalid authentication parameters"},
        {basic("nobody:x"), "401 No such user \"nobody\""},
        {basic("member:"), "401 Invalid password"},
        {basic("member:" + User::passwordHash("member").toUtf8()), "401 Invalid password"},
        {basic("stranger:"), "401 Invalid password"},
        {basic("suspended:wrong"), "401 Invalid password"},
        {basic("suspended:suspended"), "401 User status must be active for user \"suspended\""},
        {basic("colleague:a:ü"), QString::number(Colleague)},
        {"BASIC   bWVtYm!VyOm1lbWJlcg==", m_member},
    };
    for (const auto& [authorization, expected] : cases)
        EXPECT_EQ(whoIs(authorization), expected) << authorization.toStdString();
}

TEST_F(Authentication, givesACookieForTheRightPasswordOnly)
{
    // A wrong password, an unknown name and a suspended user with the right password get the same
    // text, so the login does not tell them apart. The header check above does.
    for (const auto& [userName, password] :
         {std::pair{"member", "x"}, {"nobody", ""}, {"suspended", "suspended"}}) {
        const HttpAnswer answer = postLogin(userName, password);
        EXPECT_EQ(outcomeOf(answer), "401 The username or password is invalid.");
        EXPECT_FALSE(answer.m_headers.contains("Set-Cookie"));
    }

    const HttpAnswer answer = postLogin("member", "member");
    const QString cookie = answer.cookie("TarnelUserSessionId");
    EXPECT_EQ(answer.m_body, "{\n    \"httpStatusCode\": 200,\n    \"userId\": 102\n}\n");
    // The whole header is compared, so losing one attribute fails the test. The path keeps the
    // cookie to the API, and HttpOnly keeps it from scripts in the page.
    EXPECT_EQ(answer.header("Set-Cookie"),
              "TarnelUserSessionId=" + cookie + ";Path=/api/v1;Secure;HttpOnly;SameSite=Strict;");
    EXPECT_EQ(whoHasCookie(cookie), m_member);
    EXPECT_EQ(whoIs("Bearer " + cookie), m_member);
    // Authorization takes precedence: a valid cookie does not make up for a wrong Bearer sent
    // beside it.
    EXPECT_EQ(whoIs({{"Cookie", "TarnelUserSessionId=" + cookie}, {"Authorization", "Bearer 00"}}),
              WrongBearer);
}

TEST_F(Authentication, endsWithTheSession)
{
    // Two sessions of the same user, to show that logging out ends the one it was asked with and
    // not the other.
    const QString ended = newWebSession(), other = newWebSession();
    EXPECT_EQ(withAuthorization("Bearer " + ended).ask("POST", api("logout")).m_body,
              "{\n    \"httpStatusCode\": 200\n}\n");
    EXPECT_EQ(whoHasCookie(ended), WrongBearer);
    EXPECT_EQ(whoHasCookie(other), m_member);
    EXPECT_EQ(outcomeOf(as(Member).ask("POST", api("logout"))), "200"); // with no session to end
}

TEST_F(Authentication, takesTheSessionOfABinaryClientAndKeepsItAlive)
{
    const LoggedInClient& client = logIn(userOf(Member));
    UserSessionExpirer* expirer = sessionOf(client)->expirer();
    const qint64 before = expirer->lastAccessedByClientUtcMillis();
    // Waits for the clock to leave the recorded millisecond. A request within the same one would
    // store an equal time, and the strict comparison at the end would fail although the session
    // was renewed.
    ASSERT_TRUE(waitUntil([&] { return QDateTime::currentMSecsSinceEpoch() > before; }));
    EXPECT_EQ(whoIs("Bearer " + client.m_userSessionId.toHex()), m_member);
    EXPECT_GT(expirer->lastAccessedByClientUtcMillis(), before);
}

TEST_F(Authentication, takesOnlyTheLatestToken)
{
    const QString first = newToken();
    // Used once before it is replaced, so that its later refusal is known to come from the
    // renewal.
    EXPECT_EQ(whoIs("Bearer " + first), m_member);
    const QString second = newToken();
    EXPECT_EQ(whoIs("Bearer " + first), WrongBearer);
    EXPECT_EQ(whoIs("Bearer " + second), m_member);
}

TEST_F(Authentication, shutsASuspendedUserOutAtOnce)
{
    const QString token = newToken(), session = newWebSession();
    m_organisation.changeUser(Member, [](User& user) { user.m_status = UserStatus::Suspended; });
    // Here the name stands without quotes, unlike in the refusal after a correct password, so the
    // two texts cannot share a constant.
    const QString refusal = "401 User status must be active for user member";
    EXPECT_EQ(whoIs("Bearer " + token), refusal);
    EXPECT_THAT(whoHasCookie(session), testing::AnyOf(refusal, WrongBearer)); // his sessions end soon after
}

TEST_F(Authentication, letsInFromTheDirectoryOnlyWhoProvesHimselfThere)
{
    // A local administrator who has the same name as somebody in the directory. The two must stay
    // different people.
    addAdmin("chief");
    DirectoryPeer directory;
    directory.addPeople({"dirk", "chief"});
    DirectoryServerOptions options = directory.options();
    options.m_isUserSyncEnabled = true;
    engine()->serverPropertyEngine()->setDirectoryServerOptions(options);
    // The people of the directory have to be imported first, or the refusals could be due to
    // accounts that do not exist yet.
    ASSERT_TRUE(waitUntil([&] { return m_log.contains("Directory synchronisation finished"); }));

    // An LDAP server may accept a bind with an empty password without checking who it is, and "*"
    // is a wildcard in LDAP filters, so neither may count as proof. The directory's password for
    // "chief", in either spelling, must not open the local account.
    const std::pair<QByteArray, QByteArray> impostors[] = {{"dirk", ""},
                                                           {"dirk", "wrong"},
                                                           {"*", "dirk-secret"},
                                                           {"Chief", "chief-secret"},
                                                           {"chief", "chief-secret"}};
    for (const auto& [userName, password] : impostors) {
        EXPECT_EQ(postLogin(userName, password).m_status, 401) << userName.toStdString();
        EXPECT_TRUE(whoIs(basic(userName + ':' + password)).startsWith("401")) << userName.toStdString();
    }

    const HttpAnswer answer = postLogin("dirk", "dirk-secret");
    EXPECT_EQ(whoHasCookie(answer.cookie("TarnelUserSessionId")),
              QString::number(answer.json()["userId"].toInteger()));
    // The local administrator keeps his own password and is not shut out by his namesake.
    EXPECT_EQ(postLogin("chief", "chief").m_status, 200);
}

TEST_F(Authentication, asksTheDirectoryForThePasswordsOfItsUsers)
{
    DirectoryPeer directory;
    directory.addPeople({"dirk", "emma"});
    ServerPropertyEngine* settings = engine()->serverPropertyEngine();
    DirectoryServerOptions options = directory.options();
    settings->setDirectoryServerOptions(options);
    // The ids come from the first logins, since they are not known beforehand.
    const QString dirk = QString::number(postLogin("dirk", "dirk-secret").json()["userId"].toInteger());
    const QString emma = QString::number(postLogin("emma", "emma-secret").json()["userId"].toInteger());

    // The new password ends what was confirmed of the old one, but not the sessions of his clients.
    EXPECT_EQ(whoIs(basic("dirk:dirk-secret")), dirk);
    directory.replace("dirk", "userPassword", {"new-secret"});
    EXPECT_EQ(whoIs(basic("dirk:new-secret")), dirk);
    // The stored hash is still that of the old password, yet the old password is refused next.
    // While the directory is in use, its answer decides and not the local hash.
    EXPECT_EQ(userOf(dirk.toLongLong()).m_passwordHash, User::passwordHash("dirk-secret"));
    EXPECT_EQ(whoIs(basic("dirk:dirk-secret")), "401 Invalid password");
    EXPECT_EQ(whoIs(basic("dirk:")), "401 Invalid password");
    directory.remove("emma");
    EXPECT_EQ(whoIs(basic("emma:emma-secret")), "401 No such user \"emma\"");

    // A script's password is not asked for again and again, but a suspension or a new setting counts at once.
    directory.stop();
    const QString unavailable =
        "503 The directory cannot check the password: DirectoryServerUnavailableError";
    // With the directory stopped, dirk is let in on the confirmation he got a moment ago. Emma's
    // went with her refusal, so hers cannot be checked. Member is a local user and does not depend
    // on the directory.
    EXPECT_EQ(whoIs(basic("dirk:new-secret")), dirk);
    EXPECT_EQ(whoIs(basic("emma:emma-secret")), unavailable);
    EXPECT_EQ(whoIs(basic("member:member")), m_member);
    m_organisation.changeUser(dirk.toLongLong(), [](User& user) { user.m_status = UserStatus::Suspended; });
    // The suspension has discarded the confirmation. The password has to be checked again before
    // the status is looked at, so he is told that the directory is unavailable and not that he is
    // suspended.
    EXPECT_EQ(whoIs(basic("dirk:new-secret")), unavailable);

    options.m_isDirectoryServerEnabled = false;
    settings->setDirectoryServerOptions(options);
    // With the directory switched off, the local hash counts again, and emma gets in although the
    // directory has removed her.
    EXPECT_EQ(whoIs(basic("emma:emma-secret")), emma);
}

TEST_F(Authentication, takesNobodyForAUserWhomTheDirectoryWasNotAskedAbout)
{
    DirectoryPeer directory;
    directory.addPeople({"dirk", "emma"});
    DirectoryServerOptions options = directory.options();
    // The relay sits between server and directory, so the test can hold a password check halfway
    // while it changes the account.
    Relay relay(options.m_hostPort.m_port);
    options.m_hostPort.m_port = relay.port();
    engine()->serverPropertyEngine()->setDirectoryServerOptions(options);

    const std::pair<QByteArray, std::function<void(qint64)>> cases[] = {
        {"dirk",
         [&](qint64 userId) {
             // The old owner gives up the name before Member takes it. When the directory then
             // confirms "dirk", the name points to an account that the question was not about.
             m_organisation.changeUser(userId, [](User& user) { user.m_userName = "renamed"; });
             m_organisation.changeUser(Member, [](User& user) { user.m_userName = "dirk"; });
         }},
        {"emma", [&](qint64 userId) { engine()->userEngine()->deleteUserByUserId(userId); }},
    };
    for (const auto& [name, change] : cases) {
        // This login still passes through the relay freely and yields the id of the account. Only
        // the check that follows is held back.
        const qint64 userId = postLogin(name, name + "-secret").json()["userId"].toInteger();
        relay.holdBack();
        HttpTestClient& script = withAuthorization(basic(name + ':' + name + "-secret"));
        script.sendRaw(script.bytesOf("GET", api("status")));
        // The change must come after the question has gone out, or it would simply be made before
        // the check and prove nothing.
        ASSERT_TRUE(waitUntil([&] { return relay.isHoldingBack(); }));
        change(userId);
        relay.letGo();
        EXPECT_EQ(outcomeOf(script.receive()), "401 No such user \"" + name + '"');
    }
    // The directory knows no "renamed", so the old password no longer helps under the new name.
    EXPECT_EQ(whoIs(basic("renamed:dirk-secret")), "401 No such user \"renamed\"");
}

TEST_F(Authentication, asksTheDirectoryNoLongerForAClientWhoHasLeft)
{
    const FaultyPeer silent(FaultyPeer::FallsSilent);
    giveColleagueToDirectory(silent.port());
    // Far longer than the test waits for anything, so that connections close because clients leave
    // and not because the time is up.
    config().m_delays.directoryLoginMs = 10 * patienceMs();
    restart();

    HttpTestClient &first = as(Colleague), &second = as(Colleague), &login = anonymous();
    for (HttpTestClient* script : {&first, &second})
        script->sendRaw(script->bytesOf("GET", api("status")));
    login.sendRaw(login.bytesOf("POST", api("login"), {}, R"({"userName": "colleague", "password": "x"})"));
    // Three requests make two connections: both scripts send the same credentials and share one
    // check, while the login tries another password.
    ASSERT_TRUE(waitUntil([&] { return silent.openCount() == 2; }));

    login.socket().abort();
    first.socket().abort();
    ASSERT_TRUE(waitUntil([&] { return silent.openCount() == 1; }));
    // Gives the server the chance to close the shared connection too early. Without it, the count
    // could be read before such a mistake shows.
    runPendingEvents();
    EXPECT_EQ(silent.openCount(), 1); // for the second
    second.socket().abort();
    EXPECT_TRUE(waitUntil([&] { return silent.openCount() == 0; }));
}

TEST_F(Authentication, waitsForTheDirectoryWithoutHoldingUpOthersAndAsksItOnceForMany)
{
    const FaultyPeer silent(FaultyPeer::FallsSilent);
    DirectoryServerOptions options = giveColleagueToDirectory(silent.port());

    std::vector<HttpTestClient*> scripts;
    // Forty requests with the same credentials, sent without waiting for answers, which the silent
    // peer would never allow.
    for (int i = 0; i < 40; ++i) {
        scripts.push_back(&as(Colleague));
        scripts.back()->sendRaw(scripts.back()->bytesOf("GET", api("status")));
    }
    // This one has a second request behind the first.
    scripts[0]->sendRaw(scripts[0]->bytesOf("GET", "/api/v2/anything"));
    ASSERT_TRUE(waitUntil([&] { return silent.acceptedCount() > 0; }));
    // Answered while the others are still waiting, so a pending check does not block the server.
    EXPECT_EQ(whoIs(basic("member:member")), m_member);

    // The new settings make the pending checks pointless. Those who wait are told 503 instead of
    // being left until the time is up.
    options.m_adminDn = "cn=other";
    engine()->serverPropertyEngine()->setDirectoryServerOptions(options);
    for (HttpTestClient* script : scripts)
        EXPECT_EQ(script->receive().m_status, 503);
    // The second answer follows the first on the same connection, although its request could have
    // been refused at once.
    EXPECT_EQ(outcomeOf(scripts[0]->receive()), "400 Wrong request path");
    // Some of them may have had their turn after the change, and have asked once more.
    EXPECT_LE(silent.acceptedCount(), 2);
}

TEST_F(Authentication, logsNothingOfCredentialsThatAreAlmostRight)
{
    const QString session = newWebSession();
    // One digit less makes the value unreadable as hex, and such a cookie counts as none at all.
    EXPECT_EQ(whoHasCookie(session.chopped(1)), NoCredentials);
    EXPECT_EQ(whoIs("Bearer " + session + "x"), "400 The Bearer must be in hex format");
    // Shows that the failure was logged, so that the next check is about a log that really has a
    // line on it. Looking for the first 16 digits also catches an id that was cut short.
    EXPECT_TRUE(m_log.contains("Cannot parse userSessionIdHex:"));
    EXPECT_FALSE(m_log.contains(session.first(16)));
}

TEST_F(Authentication, takesTheBrowsersSessionCookieForNoProof)
{
    const QString browserSession = as(Member).get(api("status")).cookie("SessionId");
    // If no such cookie were given, the refusal below would say nothing about it.
    ASSERT_EQ(browserSession.size(), 40);
    m_client.setHeader("Cookie", "SessionId=" + browserSession);
    EXPECT_EQ(whoIs(""), NoCredentials);
    // The cookie came from a client of Member, yet the password decides who is asking: Stranger.
    EXPECT_EQ(whoIs(basic("stranger:stranger")), QString::number(Stranger));
}

} // namespace
