// The real program between a client and its peers, set up as an administrator would.
#include "client_server_protocol/messages/SelfRegistration.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "client_server_protocol/messages/Users.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/http/HttpTestClient.h"
#include "support/peers/DirectoryPeer.h"
#include "support/peers/FaultyPeer.h"
#include "support/peers/MailPeer.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

// Runs the program with an administrator made from its arguments, and lets that administrator's
// connection point it at a mail server or directory that lives inside the test. Settings go
// through the admin client, and their effect is then observed from outside: in mails received, in
// logins accepted or refused, in connections closed and in the program's output. The last test
// does without the fixture, because its settings have to be in the database before the program
// starts.
struct ServerWithPeers : Test
{
    ServerWithPeers() { EXPECT_EQ(logIn(admin, "admin", "admin-secret"), "Success"); }
    // Runs after each test body, while the program still exists. Passwords in these tests, those
    // of the directory's people included, end in "-secret", so one search finds any that was
    // printed. A new password needs the same ending to be covered.
    ~ServerWithPeers() override
    {
        EXPECT_THAT((program.output() + program.errorOutput()).toStdString(), Not(HasSubstr("-secret")));
    }

    // Leaves the connection open and in the caller's hands, for tests that go on to ask something
    // or wait for the server to close it.
    static QString logIn(TestClient& client, const QString& userName, const QString& password)
    {
        client.handshake();
        return client.ask<LoginRequest>(userName, password, ClientType::Windows, "", false).status().name();
    }

    // Uses a connection of its own that ends on return, so it tests the credentials and leaves no
    // session behind.
    QString logIn(const QString& userName, const QString& password)
    {
        TestClient client(program.port());
        return logIn(client, userName, password);
    }

    // The order of these members counts: the program needs the folder, and the admin client needs
    // the program's port.
    TemporaryDatabase data;
    ServerProgram program{data.folder(),
                          writeTestCertificate(data.folder()),
                          {"--create-admin", "--username", "admin", "--password", "admin-secret"}};
    TestClient admin{program.port()};
};

} // namespace

TEST_F(ServerWithPeers, mailsACodeWithWhichAPersonRegisters)
{
    MailPeer mailServer(MailPeer::Unencrypted);
    admin.ask<SetSmtpServerOptionsRequest>(mailServer.options());
    admin.ask<SetUserSelfRegistrationOptionsRequest>(UserSelfRegistrationOptions::of(true, true));
    admin.ask<SendTestEmailRequest>("admin@example.org");

    TestClient ann(program.port());
    ann.handshake();
    ann.ask<SendEmailAddressVerificationCodeRequest>("ann", "ann@example.org");
    // One is the administrator's test mail, the other Ann's code, so the code is in the last.
    ASSERT_EQ(mailServer.mails().size(), 2);
    // The body ends with the code, which is 16 characters long.
    const QString code = mailServer.mails().last().m_body.right(16);

    // A wrong code of the right length. The answer is not looked at; the login after it shows that
    // no account was made. The next attempt uses the same name and address, so a failure must not
    // use up the real code.
    ann.ask<UserSelfRegistrationRequest>("ann", "ann-secret", "ann@example.org", "0123456789ABCDEF");
    EXPECT_EQ(logIn("ann", "ann-secret"), "NoSuchUserError");
    ann.ask<UserSelfRegistrationRequest>("ann", "ann-secret", "ann@example.org", code);
    EXPECT_EQ(logIn("ann", "ann-secret"), "Success");
}

TEST_F(ServerWithPeers, letsThePeopleOfTheDirectoryInUntilTheyLeaveIt)
{
    DirectoryPeer directory;
    directory.addPeople({"ann", "bob"});
    const QStringList namesSpelledOtherwise = directory.addPeopleWithOtherSpellings();
    DirectoryServerOptions options = directory.options();
    options.m_isUserSyncEnabled = true;
    // A sync every second lets the test see a removal soon after it is made.
    options.m_userSyncIntervalInMillis = 1000;
    admin.ask<SetDirectoryServerOptionsRequest>(options, /*changeAdminPassword=*/true);
    ASSERT_TRUE(program.waitForOutput("Directory synchronisation finished"));

    TestClient bob(program.port());
    EXPECT_EQ(logIn(bob, "bob", "bob-secret"), "Success");
    const auto logInThoseSpelledOtherwise = [&] {
        for (const QString& name : namesSpelledOtherwise)
            EXPECT_EQ(logIn(name, name + "-secret"), "Success") << name.toStdString();
    };
    logInThoseSpelledOtherwise();
    directory.remove("bob");
    EXPECT_TRUE(bob.waitUntilClosed());
    // Bob's closed connection shows that a sync has run since his removal. The names with other
    // spellings must have come through that same sync as active accounts.
    logInThoseSpelledOtherwise();

    options.m_isDirectoryServerEnabled = false;
    admin.ask<SetDirectoryServerOptionsRequest>(options, /*changeAdminPassword=*/true);
    // With the directory switched off the server decides from its own records, where Bob's account
    // has to stay inactive.
    EXPECT_EQ(logIn("bob", "bob-secret"), "AccountIsNotActiveError");
    // She has never logged in, so the server knows no password of hers.
    EXPECT_EQ(logIn("ann", ""), "InvalidPasswordError");
}

TEST_F(ServerWithPeers, givesASuccessorAnAccountOfHerOwnOnAllRoads)
{
    DirectoryPeer directory;
    for (const char* name : {"ann", "bob", "carla"})
        directory.addPeople({name}, QString("mail: %1@example.org").arg(name));
    DirectoryServerOptions options = directory.options();
    options.m_attrNameForUserAuth = "mail";
    options.m_isUserSyncEnabled = true;
    options.m_userSyncIntervalInMillis = 1000;
    admin.ask<SetDirectoryServerOptionsRequest>(options, /*changeAdminPassword=*/true);
    TestClient bob(program.port());
    EXPECT_EQ(logIn(bob, "bob@example.org", "bob-secret"), "Success");
    ASSERT_TRUE(program.waitForOutput("Directory synchronisation finished"));

    // Carla keeps her own address and takes over Bob's as a second value, before he is removed.
    // Her entry thus matches a name that an existing account bears.
    directory.replace("carla", "mail", {"carla@example.org", "bob@example.org"});
    directory.remove("bob");
    EXPECT_TRUE(bob.waitUntilClosed());

    TestClient desktop(program.port());
    desktop.handshake();
    const QString name = "carla@example.org", password = "carla-secret";
    // The id from this login is the yardstick: the JSON login and the Basic header below have to
    // lead to the same account.
    const qint64 carlasId =
        desktop.ask<LoginRequest>(name, password, ClientType::Windows, "", false).userId();
    // Proves that the account is Carla's own and not Bob's under a new owner.
    EXPECT_EQ(admin.ask<UsersByUserIdsRequest>(FlatSet<qint64>{carlasId}).users().begin()->m_userName, name);

    HttpTestClient web(program.port());
    EXPECT_EQ(web.postJson("/api/v1/login", {{"userName", name}, {"password", password}}).json()["userId"],
              carlasId);
    web.setHeader("Authorization", "Basic " + (name + ':' + password).toUtf8().toBase64());
    EXPECT_EQ(web.get("/api/v1/status").json()["userId"], carlasId);
    // Bob's address still stands for his deactivated account, even with the password of the person
    // who now holds that address.
    EXPECT_EQ(logIn("bob@example.org", password), "AccountIsNotActiveError");
}

TEST(ServerWithSilentPeer, endsInTheMiddleOfAHandshake)
{
    const FaultyPeer directory(FaultyPeer::FallsSilent);
    const ClosedPort controlServer;
    const LogCapture quiet;
    // Serves only to write the directory settings into a database. It is stopped before the
    // program opens the same folder.
    TestServer before;
    DirectoryServerOptions options = DirectoryServerOptions::defaultValue();
    options.m_isDirectoryServerEnabled = true;
    options.m_hostPort = HostPort("127.0.0.1", directory.port());
    before.engine()->serverPropertyEngine()->setDirectoryServerOptions(options);
    before.stop();

    ServerProgram program(before.database().folder(), before.config().m_sslArgs,
                          {"--cloud", "--control-server", QString("127.0.0.1:%1").arg(controlServer.port()),
                           "--idle-timeout-in-sec", "2"});
    EXPECT_EQ(program.waitForExit(), 0);
    // Shows that the program did reach the silent directory, so that its exit with code 0 came
    // while that connection was getting no answer.
    EXPECT_EQ(directory.acceptedCount(), 1);
    EXPECT_FALSE((program.output() + program.errorOutput()).contains("Directory synchronisation"));
}
