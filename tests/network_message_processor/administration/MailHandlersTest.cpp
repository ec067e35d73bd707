// The two mails, and the registration that one of them is for.
#include "client_server_protocol/messages/SelfRegistration.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/routines/EmailAddressVerificationDataPool.h"
#include "support/peers/FaultyPeer.h"
#include "support/peers/MailPeer.h"
#include "support/server/ServerFixture.h"
#include "support/storage/FullDisk.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

// Each helper opens a connection of its own, so no attempt is influenced by an earlier one. Errors
// are compared by name, which makes a failed expectation readable, and a missing answer shows up
// as "no answer".
class Registration : public ServerFixture
{
protected:
    void allow(bool isEnabled, bool isVerificationRequired)
    {
        engine()->serverPropertyEngine()->setUserSelfRegistrationOptions(
            UserSelfRegistrationOptions::of(isEnabled, isVerificationRequired));
    }

    // The name of the error.
    QString registerAs(const QString& name, const QString& password, const QString& address = {},
                       const QString& code = {})
    {
        const auto response = connectClient().ask<UserSelfRegistrationRequest>(name, password, address, code);
        return response.isNull() ? "no answer" : response.userSelfRegistrationError().name();
    }

    LoginResponseStatus loginStatus(const QString& name, const QString& password)
    {
        return connectClient().ask<LoginRequest>(name, password, ClientType::Windows, "", false).status();
    }

    User user(const QString& name) const { return engine()->userEngine()->findUserByUserName(name); }
};

TEST_F(Registration, isClosedUntilTheAdministratorOpensIt)
{
    // The two switches are reported independently: verification counts as required even while
    // registration is closed.
    allow(false, true);
    const auto requirements = connectClient().ask<UserSelfRegistrationRequirementsRequest>();
    EXPECT_FALSE(requirements.isUserSelfRegistrationEnabled());
    EXPECT_TRUE(requirements.isEmailVerificationRequired());
    EXPECT_EQ(registerAs("ann", "secret"), "UserSelfRegistrationDisabled");

    allow(true, false);
    // With verification switched off an address is accepted but not kept, as the empty properties
    // in the comparison below show.
    EXPECT_EQ(registerAs("ann", "secret", "unverified@example.org"), "NoError");
    const User ann = user("ann");
    // The id and the creation time cannot be known beforehand, so they are taken from the result.
    // The comparison still demands that both times of a new user are equal.
    EXPECT_EQ(ann, User::of(ann.m_userId, "ann", User::passwordHash("secret"), UserStatus::Active, false,
                            UserProperties(), ann.m_createdUtcMillis, ann.m_createdUtcMillis));
    EXPECT_EQ(loginStatus("ann", "secret"), LoginResponseStatus::Success);
}

TEST_F(Registration, takesOnlyAWellFormedFreeNameAndAWellFormedPassword)
{
    addUser("ann");
    allow(true, false);
    // Names are compared with regard to case, so "Ann" is free beside "ann". The length limit lies
    // between 128 and 129 characters.
    const std::pair<QString, bool> cases[] = {{"ann", false},
                                              {"Ann", true},
                                              {"", false},
                                              {"a b", false},
                                              {"zoë", false},
                                              {QString(128, u'x'), true},
                                              {QString(129, u'x'), false}};
    for (const auto& [name, isAvailable] : cases) {
        SCOPED_TRACE(name.toStdString());
        EXPECT_EQ(connectClient().ask<IsUserNameAvailableRequest>(name).isUserNameAvailable(), isAvailable);
        // The name is judged before the password, so a bad name hides the bad password. A refusal
        // for the password must also leave the name free, because the next line registers it.
        EXPECT_EQ(registerAs(name, "two words"), isAvailable ? "InvalidPassword" : "InvalidUserName");
        EXPECT_EQ(registerAs(name, "secret"), isAvailable ? "NoError" : "InvalidUserName");
    }
}

TEST_F(Registration, thatTheDatabaseDoesNotTakeIsNoSuccess)
{
    allow(true, false);
    connectClient(); // for the commit
    {
        // Lasts until the end of this block, after which writing works again.
        const FullDisk fullDisk;
        EXPECT_EQ(registerAs("ann", "secret"), "CannotCreateUserInDatabase");
    }
    // The same name succeeds now, so the failed attempt left no trace of a user, not even in
    // memory.
    EXPECT_EQ(registerAs("ann", "secret"), "NoError");
}

// Adds a mail server of the test's own and an administrator, and requires a verified address for
// registration. Tests change m_options and hand it to use, which makes the change take effect.
class Mail : public Registration
{
protected:
    // The peer exists before this body runs. Its certificates are put into the configuration
    // first, then the server is restarted with them, and then the running server gets its
    // settings.
    Mail()
    {
        config().m_caBundlePath = m_peer.caBundlePath();
        restart();
        allow(true, true);
        use(m_options);
    }
    // Runs after each test of this fixture: no password such as "wrong-secret" may turn up in the
    // log.
    ~Mail() override { EXPECT_FALSE(m_log.contains("-secret")); }

    void use(const SmtpServerOptions& options)
    {
        engine()->serverPropertyEngine()->setSmtpServerOptions(options);
    }

    // The name of the error, and its text.
    QString askForCode(const QString& name, const QString& address)
    {
        const auto response = connectClient().ask<SendEmailAddressVerificationCodeRequest>(name, address);
        // A success has no error text, so the space between the two parts is trimmed away and
        // plain "NoError" remains.
        return response.isNull()
                   ? "no answer"
                   : (response.sendEmailAddressVerificationCodeError().name() + ' ' + response.errorString())
                         .trimmed();
    }

    QString obtainCode(const QString& name, const QString& address)
    {
        EXPECT_EQ(askForCode(name, address), "NoError");
        // The code is the last 16 characters of the newest mail. If there is no mail, value gives
        // an empty one and the code is "", so the caller's expectations fail without a crash.
        return m_peer.mails().value(m_peer.mails().size() - 1).m_body.right(16);
    }

    bool isValid(const QString& name, const QString& address, const QString& code)
    {
        return connectClient()
            .ask<CheckEmailAddressVerificationCodeRequest>(name, address, code)
            .isVerificationCodeValid();
    }

    QString sendTestMail(const QString& address)
    {
        // Logs the administrator in anew for each mail. An empty text means that the mail was
        // sent.
        const auto response = logIn(m_admin).ask<SendTestEmailRequest>(address);
        return response.isNull() ? "no answer" : response.errorText();
    }

    MailPeer m_peer;
    // Must stand after m_peer, which it asks for its options.
    SmtpServerOptions m_options = m_peer.options();
    const User m_admin = addAdmin("admin");
};

TEST_F(Mail, bringsTheCodeWithWhichAPersonRegisters)
{
    EXPECT_EQ(registerAs("ann", "secret", "ann@example.org", ""), "EmailAddressVerificationFailed");
    const QString code = obtainCode("ann", "ann@example.org");
    const ReceivedMail mail = m_peer.mails().value(0);
    EXPECT_THAT(mail.m_recipients, ElementsAre("ann@example.org"));
    EXPECT_EQ(mail.m_headers["From"], "Tarnel Server <server@example.org>");
    EXPECT_EQ(mail.m_headers["To"], "ann <ann@example.org>");
    EXPECT_EQ(mail.m_headers["Subject"], "Email Address Verification Code");
    EXPECT_THAT(mail.m_body.toStdString(), MatchesRegex("Your verification code is: [0-9A-F]{16}"));

    // Each try differs from the right one in a single point: the last character, which becomes an
    // X and thus no hexadecimal digit, the whole code, the case of the address, or the name. A
    // code is bound to exactly the name and address it was sent for.
    const QStringList wrongTries[] = {{"ann", "ann@example.org", code.chopped(1) + 'X'},
                                      {"ann", "ann@example.org", ""},
                                      {"ann", "Ann@example.org", code},
                                      {"bob", "ann@example.org", code}};
    for (const QStringList& wrong : wrongTries) {
        EXPECT_FALSE(isValid(wrong[0], wrong[1], wrong[2]));
        EXPECT_EQ(registerAs(wrong[0], "secret", wrong[1], wrong[2]), "EmailAddressVerificationFailed");
    }

    // Works after four wrong tries, so these do not use up the code.
    EXPECT_EQ(registerAs("ann", "secret", "ann@example.org", code), "NoError");
    EXPECT_EQ(user("ann").m_properties.emailAddress(), "ann@example.org");
    EXPECT_EQ(loginStatus("ann", "secret"), LoginResponseStatus::Success);
    // Neither does registering: the code stays valid until it expires or is displaced.
    EXPECT_TRUE(isValid("ann", "ann@example.org", code));
    EXPECT_FALSE(m_log.contains(code));
}

TEST_F(Mail, aCodeExpires)
{
    // Takes effect with the restart. Expiry is then polled for, so the test does not depend on how
    // fast the mail arrives.
    config().m_delays.verificationCodeMs = 50;
    restart();
    const QString code = obtainCode("ann", "ann@example.org");
    ASSERT_TRUE(waitUntil([&] { return !isValid("ann", "ann@example.org", code); }));
    EXPECT_EQ(registerAs("ann", "secret", "ann@example.org", code), "EmailAddressVerificationFailed");
}

TEST(VerificationCodes, giveWayToNewOnesForTheSameNameOrAddressOrWhenThereAreTooMany)
{
    EmailAddressVerificationDataPool pool(/*lifetimeMs=*/3'600'000);
    const QString ann = pool.insert("ann", "a"), bob = pool.insert("bob", "b"),
                  carol = pool.insert("carol", "c");
    // Shares the name with the first entry and the address with the second, so it displaces both.
    // Carol has neither in common with it and keeps her code.
    const QString annAgain = pool.insert("ann", "b");
    EXPECT_FALSE(pool.isValid("ann", "a", ann));
    EXPECT_FALSE(pool.isValid("bob", "b", bob));
    EXPECT_TRUE(pool.isValid("carol", "c", carol));

    // Two entries are left, and Capacity - 1 new ones make one too many. The oldest has to go:
    // that is carol's, while the second code for ann just survives.
    for (int i = 1; i < EmailAddressVerificationDataPool::Capacity; ++i)
        pool.insert(QString::number(i), QString::number(i));
    EXPECT_FALSE(pool.isValid("carol", "c", carol));
    EXPECT_TRUE(pool.isValid("ann", "b", annAgain));
}

TEST_F(Mail, noCodeIsSentWhereItIsOfNoUseOrCouldDoHarm)
{
    User bob = addUser("bob");
    bob.m_properties.setEmailAddress("bob@example.org");
    // Bob now owns an address, which makes the two kinds of "already in use" distinguishable.
    engine()->userEngine()->updateUser(bob);

    EXPECT_EQ(askForCode("bob", "bob@example.org"), "UsernameIsAlreadyInUse");
    // The address counts as taken in spite of its spaces and capitals, although a code is compared
    // with regard to case.
    EXPECT_EQ(askForCode("ann", " BOB@example.org "), "EmailAddressIsAlreadyInUse");
    EXPECT_EQ(askForCode("ann", "unknown@example.org"), "EmailSendingError SmtpClient::ErrorCode: 3");
    // Each of these is appended once to the address and once to the name, since both end up in the
    // mail's header. The first would add a command of its own to the conversation with the mail
    // server if it were passed on; the last is too long.
    for (const QString& bad :
         QStringList{"\r\nRCPT TO:<victim@example.org>", ">", "<", " x", "\x7f", QString(600, u'x')}) {
        EXPECT_EQ(askForCode("ann", "ann@example.org" + bad), "EmailSendingError SmtpClient::ErrorCode: 4");
        EXPECT_EQ(askForCode("ann" + bad, "ann@example.org"), "EmailSendingError SmtpClient::ErrorCode: 4");
    }
    allow(true, false);
    EXPECT_EQ(askForCode("ann", "ann@example.org"), "EmailAddressVerificationDisabled");
    // With both switches off, the closed registration is reported and not the missing
    // verification.
    allow(false, false);
    EXPECT_EQ(askForCode("ann", "ann@example.org"), "UserSelfRegistrationDisabled");
    // Covers the whole test: none of the refusals above came after a mail had already gone out.
    EXPECT_THAT(m_peer.mails(), IsEmpty());
}

TEST_F(Mail, givesUpOnAServerThatIsSilentOrAbsent)
{
    // Short enough that waiting for the silent server in both kinds of mail does not slow the test
    // down.
    config().m_delays.mailMs = 200;
    restart();
    // One peer lets the server connect and then says nothing, the other port takes no connection
    // at all. The outcome is the same for both, though the two requests report it in different
    // words.
    const FaultyPeer silent(FaultyPeer::FallsSilent);
    const ClosedPort closed;
    for (const quint16 port : {silent.port(), closed.port()}) {
        m_options.m_smtpServerPort = port;
        use(m_options);
        EXPECT_EQ(askForCode("ann", "ann@example.org"), "TimedOut");
        EXPECT_EQ(sendTestMail("ann@example.org"), "Connection to SMTP server failed");
    }
    // Giving up must also close the connection, or silent servers would pile them up.
    EXPECT_TRUE(waitUntil([&] { return silent.openCount() == 0; }));
}

TEST_F(Mail, reachesEverybodyWhoAsksAtOnce)
{
    const int count = 40; // more than there are places
    QList<TestClient*> clients;
    // All clients are connected before the first one asks, so that the requests really come
    // together.
    for (int i = 0; i < count; ++i)
        clients.append(&connectClient());
    for (int i = 0; i < count; ++i) {
        // Names and addresses differ, because a code for the same name or address would displace
        // the earlier one. The request id may repeat, as each client has its own connection.
        const QString name = "user" + QString::number(i);
        clients[i]->send(SendEmailAddressVerificationCodeRequest(1, name, name + "@example.org"));
    }
    for (TestClient* client : clients)
        EXPECT_EQ(client->waitFor<SendEmailAddressVerificationCodeResponse>()
                      .sendEmailAddressVerificationCodeError(),
                  SendEmailAddressVerificationCodeError::NoError);
    EXPECT_EQ(m_peer.mails().size(), count);
}

TEST_F(Mail, strangersHoldSixteenConnectionsAtMostAndNotBeyondTheServersEnd)
{
    // Ten minutes, so that no mail times out during the test. What is refused or closed below is
    // so for another reason.
    config().m_delays.mailMs = 600'000;
    restart();
    const FaultyPeer silent(FaultyPeer::FallsSilent);
    SmtpServerOptions toSilent = m_options;
    toSilent.m_smtpServerPort = silent.port();
    use(toSilent);

    TestClient& stranger = connectClient();
    for (int id = 1; id <= 20; ++id)
        stranger.send(SendEmailAddressVerificationCodeRequest(id, "ann", "ann@example.org"));
    // Of 20 requests 16 are kept waiting by the silent server, and the 4 beyond them are answered
    // at once, with the same error as a timeout.
    const auto refused = stranger.takeAll<SendEmailAddressVerificationCodeResponse>();
    ASSERT_EQ(refused.size(), 4);
    EXPECT_EQ(refused[0].sendEmailAddressVerificationCodeError(),
              SendEmailAddressVerificationCodeError::TimedOut);
    ASSERT_TRUE(waitUntil([&] { return silent.openCount() == 16; }));

    use(m_options);
    // Goes through while the strangers hold all their 16 places, so the administrator's mail does
    // not need one of them.
    EXPECT_EQ(sendTestMail("admin@example.org"), "");
    stop();
    // Stopping the server closes the waiting connections long before their ten minutes are over.
    EXPECT_TRUE(waitUntil([&] { return silent.openCount() == 0; }));
}

TEST_F(Mail, theAdministratorGetsHisTestMailOrTheReason)
{
    EXPECT_EQ(sendTestMail("admin@example.org"), "");
    const ReceivedMail mail = m_peer.mails().value(0);
    // Unlike the mail with the code, this one carries no display name for the sender, and the
    // recipient's address doubles as his name.
    EXPECT_EQ(mail.m_headers["From"], "<server@example.org>");
    EXPECT_EQ(mail.m_headers["To"], "admin@example.org <admin@example.org>");
    EXPECT_EQ(mail.m_headers["Subject"], "Test Email from Tarnel server");
    EXPECT_EQ(mail.m_headers["Content-Type"], "text/plain; charset=utf-8");
    EXPECT_EQ(mail.m_body,
              "If you receive this message, it means that SMTP for Tarnel server settings are correct.");

    EXPECT_EQ(sendTestMail("admin@example.org\n"), "Invalid SMTP Recipient Email address");
    EXPECT_EQ(sendTestMail("unknown@example.org"), "SMTP server internal error occurred");
    // From here on the changes to m_options add up. The wrong password stays, so the different
    // errors that follow show that those checks come before the login to the mail server.
    m_options.m_password = "wrong-secret";
    use(m_options);
    EXPECT_EQ(sendTestMail("admin@example.org"), "Authentication to SMTP server failed");
    // The line break would smuggle another header into the mail. The name is refused although a
    // test mail does not show it.
    m_options.m_senderDisplayName = "Server\r\nBcc: victim@example.org";
    use(m_options);
    EXPECT_EQ(sendTestMail("admin@example.org"), "Inconsistent state error");
    m_options.m_userName.clear();
    use(m_options);
    // Recipient, sender name and user name are all wrong now, and the incomplete options are what
    // is reported.
    EXPECT_EQ(sendTestMail("admin"), "Invalid SMTP options");
    // The one mail is that of the first attempt; none of the refused ones reached the mail server.
    EXPECT_EQ(m_peer.mails().size(), 1);
}

} // namespace
