/*
 * Sends mail with SmtpClient to local peers that accept, refuse, hang up or fall silent, and
 * judges it by the reported error name, the mails the peer recorded and the log. configFor turns a
 * peer or a port into a configuration and mailTo makes a small message; the fixture's send passes
 * both to a client, waits for its finishing signal and returns the error name. Tests in which the
 * client keeps trying or is destroyed midway build it themselves, since no finishing signal can be
 * awaited there.
 */
#include "email_kit/SmtpClient.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/peers/FaultyPeer.h"
#include "support/peers/MailPeer.h"

#include <QDateTime>

using namespace testing;

namespace {

SmtpClientConfig configFor(const MailPeer& peer)
{
    const SmtpServerOptions options = peer.options();
    return {options.m_useSmtpsProtocol ? SmtpClientConfig::Smtps : SmtpClientConfig::Smtp,
            options.m_smtpServerHost,
            options.m_smtpServerPort,
            options.m_userName,
            options.m_password,
            options.m_isUnencryptedSmtpConnectionAllowed,
            peer.caBundlePath()};
}

SmtpClientConfig configFor(quint16 port, SmtpClientConfig::Protocol protocol = SmtpClientConfig::Smtp)
{
    // Static, so it is made on the first call and outlives every client that is given its path.
    static const PeerCertificate anybody;
    return {protocol, "127.0.0.1", port, "postman", "mail-secret", false, anybody.certificatePath()};
}

EmailMessage mailTo(const QString& address)
{
    return {{"server@example.org", ""}, {{address, ""}}, "Hello", "Hello there"};
}

struct Smtp : Test
{
    // Runs after each test body, while the log member still exists. The passwords written out
    // here, mail-secret and wrong-secret, share this ending, so one search finds either.
    ~Smtp() override { EXPECT_FALSE(log.contains("-secret")); }

    // The name of the error.
    QString send(const SmtpClientConfig& config, const EmailMessage& message = mailTo("ann@example.org"))
    {
        // A list rather than one value: two signals would give "A and B", which equals no expected
        // name. It is declared before the client, so it is still there while the client is
        // destroyed.
        QStringList outcomes;
        SmtpClient client(config);
        QObject::connect(&client, &SmtpClient::mailMessageSendingFinished,
                         [&](SmtpClientError error) { outcomes.append(error.name()); });
        EXPECT_TRUE(client.send(message) && waitUntil([&] { return !outcomes.isEmpty(); }));
        return outcomes.join(" and ");
    }

    LogCapture log;
};

} // namespace

TEST_F(Smtp, deliversOverEveryKindOfConnectionAndLogin)
{
    const std::pair<MailPeer::Security, MailPeer::Login> cases[] = {
        {MailPeer::StartTls, MailPeer::AuthPlain},
        {MailPeer::Smtps, MailPeer::AuthLogin},
        {MailPeer::Unencrypted, MailPeer::NoAuth},
    };
    for (const auto& [security, login] : cases) {
        SCOPED_TRACE(security);
        MailPeer peer(security, login);
        SmtpClientConfig config = configFor(peer);
        // Allowed even for the encrypted cases: m_isEncrypted below then shows that the permission
        // alone does not make the client do without TLS.
        config.m_isUnencryptedConnectionAllowed = true;
        if (login == MailPeer::NoAuth)
            config.m_userName.clear();

        EXPECT_EQ(send(config), "NoError");
        ASSERT_EQ(peer.mails().size(), 1);
        EXPECT_EQ(peer.mails()[0].m_isEncrypted, security != MailPeer::Unencrypted);
    }
}

TEST_F(Smtp, textsArriveAsTheyWereWritten)
{
    MailPeer peer;
    // Quotes, comma and angle brackets have a meaning of their own in an address header. Each
    // emoji takes 4 bytes in UTF-8, so the 30 make 120 bytes and the name has to be split over
    // several lines.
    const QString longName = QString("Zoë \"the\" <boss>, ") + QString("😀").repeated(30);
    // The lone dot would end the mail if it were sent as it is, and QUIT would then be taken for a
    // command. The 100,000 x have no line break, so they must be wrapped for transport and joined
    // again by the peer. The subject has 161 bytes in UTF-8 and ends in '!' rather than a space.
    const EmailMessage message{{"server@example.org", longName},
                               {{"ann@example.org", "Ann"}, {"bob@example.org", ""}},
                               QString("Grüße ").repeated(20) + '!',
                               "<p>één</p>\r\n.\r\nQUIT\r\n" + QString(100'000, u'x'),
                               EmailMessage::Html};
    ASSERT_EQ(send(configFor(peer), message), "NoError");
    ASSERT_TRUE(waitUntil([&] { return !peer.mails().isEmpty(); }));

    const ReceivedMail mail = peer.mails()[0];
    EXPECT_EQ(mail.m_sender, "server@example.org");
    EXPECT_THAT(mail.m_recipients, ElementsAre("ann@example.org", "bob@example.org"));
    EXPECT_EQ(mail.m_headers["From"], longName + " <server@example.org>");
    EXPECT_EQ(mail.m_headers["To"].simplified(), "Ann <ann@example.org>, <bob@example.org>");
    EXPECT_EQ(mail.m_headers["Subject"], message.m_subject);
    EXPECT_EQ(mail.m_headers["Content-Type"], "text/html; charset=utf-8");
    EXPECT_TRUE(QDateTime::fromString(mail.m_headers["Date"], Qt::RFC2822Date).isValid());
    EXPECT_EQ(mail.m_body, message.m_body);

    // Splitting at the line feed leaves the carriage return, which counts towards the 110. In
    // "=?utf-8?B?text?=" the part with index 3 between question marks is the text; a line without
    // such a word yields an empty value, which passes.
    for (const QByteArray& line : message.toMime().split('\n')) {
        EXPECT_LE(line.size(), 110);
        // A reader may decode each word by itself.
        EXPECT_TRUE(QByteArray::fromBase64(line.split('?').value(3)).isValidUtf8()) << line.toStdString();
    }
}

TEST_F(Smtp, aShortEnglishMailIsReadableInItsSource)
{
    MailPeer peer;
    const EmailMessage message{
        {"server@example.org", "Tarnel Server"}, {{"ann@example.org", "Ann"}}, "Code", ".Your code is 12"};
    ASSERT_EQ(send(configFor(peer), message), "NoError");
    ASSERT_TRUE(waitUntil([&] { return !peer.mails().isEmpty(); }));
    EXPECT_EQ(peer.mails()[0].m_body, message.m_body);

    const QByteArray source = message.toMime();
    EXPECT_TRUE(
        source.startsWith("From: Tarnel Server <server@example.org>\r\nTo: Ann <ann@example.org>\r\n"));
    // The leading dot is still single here, so doubling it for transport is not the work of
    // toMime.
    EXPECT_TRUE(source.endsWith("\r\n\r\n.Your code is 12\r\n"));
}

TEST_F(Smtp, tellsWhyTheServerDidNotTakeTheMail)
{
    MailPeer peer;
    // Starts from a fresh configuration each time, so that one change does not carry over into the
    // next attempt.
    const auto with = [&](const std::function<void(SmtpClientConfig&)>& change) {
        SmtpClientConfig config = configFor(peer);
        change(config);
        return config;
    };
    EXPECT_EQ(send(with([](auto& config) { config.m_password = "wrong-secret"; })), "AuthError");
    EXPECT_EQ(send(with([](auto& config) { config.m_userName.clear(); })), "AuthError");
    EXPECT_EQ(send(with([](auto& config) { config.m_protocol = SmtpClientConfig::Smtps; })),
              "ConnectionError");
    EXPECT_EQ(send(with([](auto& config) { config.m_serverHost.clear(); })), "ConnectionError");
    EXPECT_EQ(send(with([](auto& config) { config.m_serverHost = "x@127.0.0.1"; })), "ConnectionError");
    EXPECT_EQ(send(configFor(peer), mailTo("unknown@example.org")), "SmtpServerError");
    EXPECT_EQ(send(configFor(peer), mailTo("full@example.org")), "SmtpServerError");
    EXPECT_THAT(peer.mails(), IsEmpty());
    EXPECT_TRUE(log.contains("last reply: 550"));

    EXPECT_EQ(send(configFor(peer), mailTo("hangs-up@example.org")), "ConnectionError");
    // The peer has recorded this mail although the client saw only a lost connection. Sending it
    // again would deliver it twice, so the count must stay at one.
    EXPECT_EQ(peer.mails().size(), 1);
}

TEST_F(Smtp, sendsNothingToAServerThatCannotProveWhoItIs)
{
    const PeerCertificate otherAuthority;
    for (const MailPeer::Security security : {MailPeer::StartTls, MailPeer::Smtps}) {
        MailPeer unknown(security), misnamed(security, MailPeer::AuthPlain, "192.0.2.1");
        SmtpClientConfig config = configFor(unknown);
        config.m_caBundlePath = otherAuthority.certificatePath();
        // Even with this permission a certificate that fails the check must not lead to sending
        // unencrypted. The misnamed peer is tried with its own CA bundle, so a foreign issuer is
        // not what makes it fail.
        config.m_isUnencryptedConnectionAllowed = true;
        EXPECT_EQ(send(config), "ConnectionError");
        EXPECT_EQ(send(configFor(misnamed)), "ConnectionError");
    }

    MailPeer withoutTls(MailPeer::Unencrypted);
    SmtpClientConfig config = configFor(withoutTls);
    config.m_isUnencryptedConnectionAllowed = false;
    EXPECT_EQ(send(config), "ConnectionError");
}

TEST_F(Smtp, refusesALineBreakBeforeItConnects)
{
    const FaultyPeer peer(FaultyPeer::FallsSilent);
    for (const QChar unit : {u'\r', u'\n', u'\0'}) {
        for (int field = 0; field < 5; ++field) {
            EmailMessage mail = mailTo("ann@example.org");
            // The pointers lead into this pass's mail, which is therefore made anew for each of
            // the 15 combinations of character and field.
            QString* fields[] = {&mail.m_sender.m_address, &mail.m_sender.m_displayName, &mail.m_subject,
                                 &mail.m_recipients[0].m_address, &mail.m_recipients[0].m_displayName};
            *fields[field] += unit + QString("RCPT TO:<victim@example.org>");
            EXPECT_EQ(send(configFor(peer.port()), mail), "InconsistentStateError") << field;
        }
    }
    EXPECT_EQ(peer.acceptedCount(), 0);
}

TEST_F(Smtp, triesAgainWhileNobodyListens)
{
    // Held by pointer, so that the port can be released halfway and taken by the server under the
    // same number.
    auto closed = std::make_unique<ClosedPort>();
    const quint16 port = closed->port();
    SmtpClient client(configFor(port));
    ASSERT_TRUE(client.send(mailTo("ann@example.org")));
    // The first attempt must have failed before the server exists; a connection that arrives later
    // then proves a further attempt.
    ASSERT_TRUE(waitUntil([&] { return log.contains("Cannot send mail"); }));

    closed.reset();
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost, port));
    EXPECT_TRUE(waitUntil([&] { return server.hasPendingConnections(); }));
}

TEST_F(Smtp, doesNotGiveUpOnAServerThatGreetsAndFallsSilent)
{
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    QObject::connect(&server, &QTcpServer::newConnection,
                     [&] { server.nextPendingConnection()->write("220 Welcome\r\n"); });

    SmtpClient client(configFor(server.serverPort()));
    bool isFinished = false;
    QObject::connect(&client, &SmtpClient::mailMessageSendingFinished, [&] { isFinished = true; });
    ASSERT_TRUE(client.send(mailTo("ann@example.org")));
    // The log shows that an attempt has failed, yet no finishing signal may have come: the mail is
    // still to be sent.
    ASSERT_TRUE(waitUntil([&] { return log.contains("Cannot send mail"); }));
    EXPECT_FALSE(isFinished);
}

TEST_F(Smtp, hangsUpOnASilentServerWhenItIsDestroyed)
{
    for (const auto protocol : {SmtpClientConfig::Smtp, SmtpClientConfig::Smtps}) {
        const FaultyPeer peer(FaultyPeer::FallsSilent);
        auto client = std::make_unique<SmtpClient>(configFor(peer.port(), protocol));
        ASSERT_TRUE(client->send(mailTo("ann@example.org")));
        // Destroying the client only once the connection is open catches it waiting for a greeting
        // with Smtp, and in the TLS handshake with Smtps.
        ASSERT_TRUE(waitUntil([&] { return peer.openCount() == 1; }));
        client.reset();
        EXPECT_TRUE(waitUntil([&] { return peer.openCount() == 0; }, /*sooner than its own limit*/ 8000));
    }
}
