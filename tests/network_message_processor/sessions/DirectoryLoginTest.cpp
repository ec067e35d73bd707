/*
 * Logs clients in to a server that leaves the check of a password to a directory, which the test
 * itself runs as a peer. The fixture points the server at that peer; a test then alters the people
 * in it, the options or the stored users, and compares the name of the status that comes back.
 * m_options is only a working copy: a change to it reaches the server when use() hands it to the
 * engine, and a test that restarts the server does that after the restart. Where logins have to
 * hang, a FaultyPeer takes the place of the directory, and its count of connections shows what the
 * server still holds open.
 */
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSessionPool.h"
#include "support/peers/DirectoryPeer.h"
#include "support/peers/FaultyPeer.h"
#include "support/server/ServerFixture.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

class DirectoryLogin : public ServerFixture
{
protected:
    DirectoryLogin()
    {
        m_directory.addPeople({"ann"}, "givenName: Ann");
        use(m_options);
    }
    // Runs after each test. The people in the directory have their name and "-secret" as password,
    // and the wrong passwords end the same way, so one search of the log finds any of them that
    // was written there.
    ~DirectoryLogin() override { EXPECT_FALSE(m_log.contains("-secret")); }

    void use(const DirectoryServerOptions& options)
    {
        engine()->serverPropertyEngine()->setDirectoryServerOptions(options);
    }

    // The name of the status.
    QString tryLogin(const QString& name, const QString& password)
    {
        // Each call opens a connection of its own, so a login is not influenced by what an earlier
        // one left bound.
        return connectClient()
            .ask<LoginRequest>(name, password, ClientType::Windows, "", false)
            .status()
            .name();
    }

    // Edits a copy, so each case starts from the working m_options and the cases do not add up.
    // The server itself keeps the edited options until the next use().
    QString tryLoginWith(const std::function<void(DirectoryServerOptions&)>& change)
    {
        DirectoryServerOptions options = m_options;
        change(options);
        use(options);
        return tryLogin("ann", "ann-secret");
    }

    // The callers compare the whole list, so an account too many shows up just as one that is
    // absent. They expect the order in which the accounts came into being.
    QStringList allNames() const
    {
        QStringList names;
        for (const User& user : engine()->userEngine()->allUsers())
            names.append(user.m_userName);
        return names;
    }

    User user(const QString& name) const { return engine()->userEngine()->findUserByUserName(name); }

    DirectoryPeer m_directory;
    // Is initialised from m_directory and so has to be declared after it; both are ready when the
    // constructor's body runs.
    DirectoryServerOptions m_options = m_directory.options();
};

TEST_F(DirectoryLogin, createsTheUserAndGivesHimASession)
{
    // Without this bundle the certificate of the peer is not accepted:
    // tellsWhatIsWrongWithTheDirectory uses the same port without it and gets
    // DirectoryServerUnavailableError.
    config().m_caBundlePath = m_directory.caBundlePath();
    restart();
    m_options.m_isSslEnabled = true;
    m_options.m_hostPort.m_port = m_directory.tlsPort();
    use(m_options);

    TestClient& client = connectClient();
    const LoginResponse response =
        client.ask<LoginRequest>("ann", "ann-secret", ClientType::Windows, "", false);
    ASSERT_EQ(response.status(), LoginResponseStatus::Success);
    // Nobody added this user to the server; the login itself has stored her, with the givenName
    // that the constructor put into the directory.
    EXPECT_EQ(response.userId(), user("ann").m_userId);
    EXPECT_EQ(user("ann").displayName(), "Ann Doe");
    EXPECT_TRUE(user("ann").m_properties.m_isUserFromDirectoryServer);
    client.ask<LogoutRequest>();
}

TEST_F(DirectoryLogin, leavesThePasswordToTheDirectoryForAsLongAsThatIsInCharge)
{
    EXPECT_EQ(tryLogin("ann", "ann-secret"), "Success");
    // The first login has succeeded with the old password. That it fails from here on shows that
    // the server does not fall back on what it remembers from that login.
    m_directory.replace("ann", "userPassword", {"new-secret"});
    EXPECT_EQ(tryLogin("ann", "ann-secret"), "DirectoryServerInvalidCredentialsError");
    // A local login takes the stored hash in place of the password. Here the hash goes to the
    // directory as if it were a password, and is refused.
    EXPECT_EQ(tryLogin("ann", user("ann").m_passwordHash), "DirectoryServerInvalidCredentialsError");
    EXPECT_EQ(tryLogin("ann", "new-secret"), "Success");

    // This user exists on the server alone, so he can log in while the directory is down, whereas
    // ann cannot, even with the right password.
    addUser("local");
    m_directory.stop();
    EXPECT_EQ(tryLogin("ann", "new-secret"), "DirectoryServerUnavailableError");
    EXPECT_EQ(tryLogin("local", "local"), "Success");

    // With the directory switched off, the server checks ann's password by itself. It knows
    // "new-secret", so a login that the directory has accepted also renews the stored hash.
    m_options.m_isDirectoryServerEnabled = false;
    use(m_options);
    EXPECT_EQ(tryLogin("ann", "new-secret"), "Success");
}

TEST_F(DirectoryLogin, letsNobodyInWhoHasNotProvenHimself)
{
    const User admin = addAdmin("admin");
    m_directory.addPeople({"admin", "twin", "other", "two words"});
    // Two entries now have the uid "twin", so a search for that name has two results and the login
    // must not pick one of them.
    m_directory.replace("other", "uid", {"twin"});

    EXPECT_EQ(tryLogin("ann", "wrong-secret"), "DirectoryServerInvalidCredentialsError");
    // An LDAP bind with a name and an empty password counts as unauthenticated, and a directory
    // may answer it with success. Such an answer must not pass for a proof of identity.
    EXPECT_EQ(tryLogin("ann", ""), "DirectoryServerInvalidCredentialsError");
    EXPECT_EQ(tryLogin("nobody", ""), "NoSuchUserError");
    EXPECT_EQ(tryLogin("", ""), "NoSuchUserError");
    // The asterisk is a wildcard in an LDAP filter. If it went there unescaped, "an*" would find
    // ann, and her correct password would complete the login.
    EXPECT_EQ(tryLogin("*", "ann-secret"), "NoSuchUserError");
    EXPECT_EQ(tryLogin("an*", "ann-secret"), "NoSuchUserError");
    EXPECT_EQ(tryLogin(QString(100'000, u'x'), "ann-secret"), "NoSuchUserError");
    EXPECT_EQ(tryLogin("twin", "twin-secret"), "DirectoryServerDuplicateUsersError");
    EXPECT_EQ(tryLogin("two words", "two words-secret"), "DirectoryServerUnsupportedUserNameError");
    EXPECT_EQ(tryLogin("Admin", "admin-secret"), "NoSuchUserError");
    EXPECT_EQ(tryLogin("admin ", "admin-secret"), "DirectoryServerUnsupportedUserNameError");
    // The stored admin does not come from the directory. His namesake there has "admin-secret" as
    // password, but the name belongs to the local account, and it is the local password that
    // counts.
    EXPECT_EQ(tryLogin("admin", "admin-secret"), "InvalidPasswordError");

    // None of the refused logins has stored a user, altered the admin or left a session.
    EXPECT_THAT(engine()->userEngine()->allUsers(), ElementsAre(admin));
    EXPECT_EQ(server()->userSessionPool()->userSessionCount(), 0);
}

TEST_F(DirectoryLogin, stillHeedsTheExactNameAndTheStatusOfTheStoredUser)
{
    // Nobody has logged in as "ann" yet, but the update below must succeed. So this refused login
    // has already stored the account, under the spelling of the directory, and failed only because
    // "Ann" is not exactly that name.
    EXPECT_EQ(tryLogin("Ann", "ann-secret"), "NoSuchUserError");
    User ann = user("ann");
    ann.m_status = UserStatus::Suspended;
    ASSERT_TRUE(engine()->userEngine()->updateUser(ann));
    EXPECT_EQ(tryLogin("ann", "ann-secret"), "AccountIsNotActiveError");
}

TEST_F(DirectoryLogin, findsTheAccountByTheNameThatIsTypedInAnySpelling)
{
    QStringList names = m_directory.addPeopleWithOtherSpellings();
    for (const QString& name : std::as_const(names))
        EXPECT_EQ(tryLogin(name, name + "-secret"), "Success") << name.toStdString();
    // A space too many leads to the account that is there already; the list of names below has not
    // grown.
    EXPECT_EQ(tryLogin("capital ", "capital-secret"), "Success");
    EXPECT_EQ(tryLogin(" Second", "second-secret"), "Success");
    EXPECT_EQ(allNames(), names);
    // The same password opens "first" and "second", so these are two names of one person. An
    // account belongs to the name that was typed, hence "first" gets a new one beside "second".
    EXPECT_EQ(tryLogin("first", "second-secret"), "Success");
    names.append("first");
    EXPECT_EQ(allNames(), names);

    // After a rename on the server the stored spelling decides: "Second" gets in and "second" does
    // not. The unchanged count shows that the refused name has not been given a fresh account.
    User second = user("second");
    second.m_userName = "Second";
    ASSERT_TRUE(engine()->userEngine()->updateUser(second));
    EXPECT_EQ(tryLogin("Second", "second-secret"), "Success");
    EXPECT_EQ(tryLogin("second", "second-secret"), "NoSuchUserError");
    EXPECT_EQ(allNames().size(), names.size());
}

TEST_F(DirectoryLogin, givesNobodyAnAccountWhoseNameHeHasOnlyAddedToHisOwn)
{
    EXPECT_EQ(tryLogin("ann", "ann-secret"), "Success");
    const User ann = user("ann");
    m_directory.addPeople({"mallory"});
    // Mallory's entry now answers to "ann" as well. Her login must still go by the name she typed,
    // and leave ann's account as it was in every field.
    m_directory.replace("mallory", "uid", {"mallory", "ann"});
    EXPECT_EQ(tryLogin("mallory", "mallory-secret"), "Success");
    EXPECT_EQ(user("ann"), ann);
    EXPECT_THAT(allNames(), ElementsAre("ann", "mallory"));
}

TEST_F(DirectoryLogin, leavesASuccessorOutOfTheAccountOfHerPredecessor)
{
    m_directory.addPeople({"bob", "carla"}, "givenName: Bob");
    EXPECT_EQ(tryLogin("bob", "bob-secret"), "Success");
    const User active = user("bob");
    m_directory.remove("bob");
    // Carla takes over the name of bob, whose entry is gone, and keeps her own. A search for
    // either name now leads to her entry.
    m_directory.replace("carla", "uid", {"carla", "bob"});
    m_directory.replace("carla", "givenName", {"Carla"});

    EXPECT_EQ(tryLogin("carla", "carla-secret"), "Success");
    EXPECT_EQ(user("carla").m_properties.m_firstName, "Carla");
    EXPECT_EQ(user("bob"), active);

    User suspended = active;
    suspended.m_status = UserStatus::Suspended;
    ASSERT_TRUE(engine()->userEngine()->updateUser(suspended));
    // The directory accepts this login, since "bob" with Carla's password fits her entry. It still
    // ends at bob's account, whose suspension counts, while her own account stays open to her.
    EXPECT_EQ(tryLogin("bob", "carla-secret"), "AccountIsNotActiveError");
    EXPECT_EQ(tryLogin("carla", "carla-secret"), "Success");
    EXPECT_EQ(user("bob"), suspended);
}

TEST_F(DirectoryLogin, givesUpThePlaceOfAClientWhoHasLeft)
{
    // The limit is far longer than the test waits, so the connection to the peer can only end
    // because the client has left.
    config().m_delays.directoryLoginMs = 10 * patienceMs();
    restart();
    const FaultyPeer silent(FaultyPeer::FallsSilent);
    m_options.m_hostPort.m_port = silent.port();
    use(m_options);

    TestClient& client = connectClient();
    client.send(LoginRequest(1, "ann", "ann-secret", ClientType::Windows, "", false));
    // The connection has to be seen open first; otherwise the count of 0 below would hold before
    // the login had even reached the peer.
    ASSERT_TRUE(waitUntil([&] { return silent.openCount() == 1; }));
    client.close();
    EXPECT_TRUE(waitUntil([&] { return silent.openCount() == 0; }));
}

TEST_F(DirectoryLogin, letsEverybodyInWhoComesAtOnce)
{
    const int count = 80; // more than there are places
    QStringList names;
    for (int i = 0; i < count; ++i)
        names.append("user" + QString::number(i));
    m_directory.addPeople(names);

    // All clients are connected before the first request goes out, so that the requests arrive
    // together. Each may use the id 1, because ids are matched within one connection.
    QList<TestClient*> clients;
    for (int i = 0; i < count; ++i)
        clients.append(&connectClient());
    for (int i = 0; i < count; ++i)
        clients[i]->send(LoginRequest(1, names[i], names[i] + "-secret", ClientType::Windows, "", false));
    for (TestClient* client : clients)
        EXPECT_EQ(client->waitFor<LoginResponse>().status(), LoginResponseStatus::Success);
}

TEST_F(DirectoryLogin, tellsWhatIsWrongWithTheDirectory)
{
    EXPECT_EQ(tryLoginWith([](auto& options) { options.m_adminPassword = "wrong-secret"; }),
              "DirectoryServerMisconfigurationError");
    EXPECT_EQ(tryLoginWith([](auto& options) { options.m_baseDnForUserAuth = "dc=nowhere"; }),
              "NoSuchUserError");
    // Put as it is into a filter of the form (name=value), this would give (|(uid=*)(cn=ann)),
    // which fits everybody who has a uid. The search has to fail instead.
    EXPECT_EQ(tryLoginWith([](auto& options) { options.m_attrNameForUserAuth = "|(uid=*)(cn"; }),
              "DirectoryServerUserSearchError");
    EXPECT_EQ(tryLoginWith([&](auto& options) {
                  options.m_isSslEnabled = true;
                  options.m_hostPort.m_port =
                      m_directory.tlsPort(); // no authority of the system vouches for it
              }),
              "DirectoryServerUnavailableError");

    // The silent peer accepts the connection and never replies, so it is this limit that ends the
    // login. The connection must be closed along with it.
    config().m_delays.directoryLoginMs = 200;
    restart();
    const FaultyPeer silent(FaultyPeer::FallsSilent);
    EXPECT_EQ(tryLoginWith([&](auto& options) { options.m_hostPort.m_port = silent.port(); }),
              "DirectoryServerUnavailableError");
    EXPECT_TRUE(waitUntil([&] { return silent.openCount() == 0; }));
    EXPECT_FALSE(m_log.contains("no answer in time"));
}

TEST_F(DirectoryLogin, ofOneClientThirtyTwoWaitAtMostAndAChangeOfTheOptionsAnswersEachOnce)
{
    const FaultyPeer silent(FaultyPeer::FallsSilent);
    DirectoryServerOptions toSilent = m_options;
    toSilent.m_hostPort.m_port = silent.port();
    use(toSilent);

    TestClient& stranger = connectClient();
    for (int id = 1; id <= 40; ++id)
        stranger.send(LoginRequest(id, "ann", "ann-secret", ClientType::Windows, "", false));
    // Of the 40 requests 32 hold a connection and 8 are answered at once, so these 8 are in the
    // inbox while the others still wait.
    ASSERT_TRUE(waitUntil([&] { return silent.openCount() == 32 && stranger.inbox().size() == 8; }));

    TestClient& next = connectClient();
    for (int id = 1; id <= 2; ++id)
        next.send(LoginRequest(id, "ann", "ann-secret", ClientType::Windows, "", false));
    EXPECT_EQ(next.waitFor<LoginResponse>().requestId(), 2); // the first stands in line
    // The other client's waiting request has not opened a connection: the 32 places are taken,
    // whoever asks.
    EXPECT_EQ(silent.acceptedCount(), 32);

    // New options end the logins that wait for the old directory. With the 8 from before that
    // makes 40 answers, so no request is left without one or gets two.
    use(m_options);
    ASSERT_TRUE(waitUntil([&] { return silent.openCount() == 0; }));
    const QList<LoginResponse> responses = stranger.takeAll<LoginResponse>();
    EXPECT_EQ(responses.size(), 40);
    EXPECT_THAT(responses,
                Each(Property(&LoginResponse::status, LoginResponseStatus::DirectoryServerUnavailableError)));
    EXPECT_EQ(tryLogin("ann", "ann-secret"), "Success");
}

} // namespace
