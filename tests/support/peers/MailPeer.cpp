/*
 * Runs the mail server as a Python process and learns everything from its output: the first line
 * is the port, and each further line is one mail as JSON. The constructor waits for the port;
 * `mails` parses the whole output anew at each call.
 */
#include "support/peers/MailPeer.h"

#include "support/Require.h"
#include "support/Wait.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

// The enumerators index these arrays, so both must keep the same order: `Unencrypted` is 2 and
// gives "none".
constexpr const char* securityArguments[] = {"starttls", "smtps", "none"};
constexpr const char* loginArguments[] = {"plain", "login", "none"};

ReceivedMail mailOf(const QJsonObject& json)
{
    ReceivedMail mail;
    mail.m_sender = json["sender"].toString();
    mail.m_recipients = json["recipients"].toVariant().toStringList();
    const QJsonObject headers = json["headers"].toObject();
    for (const QString& name : headers.keys())
        mail.m_headers.insert(name, headers[name].toString());
    mail.m_body = json["body"].toString();
    mail.m_isEncrypted = json["isEncrypted"].toBool();
    return mail;
}

} // namespace

MailPeer::MailPeer(Security security, Login login, const QString& certifiedAddress)
    : m_security(security),
      m_certificate(certifiedAddress),
      m_program("/usr/bin/python3", {MAIL_PEER_SCRIPT, securityArguments[security], loginArguments[login],
                                     m_certificate.certificatePath(), m_certificate.keyPath()})
{
    // Waiting for the line's end ensures that the port is read whole.
    require(m_program.waitForOutput("\n"), "The mail server does not start: " + m_program.errorOutput());
    m_port = m_program.output().trimmed().toUShort();
}

SmtpServerOptions MailPeer::options() const
{
    return SmtpServerOptions::of("127.0.0.1", m_port, "postman", "mail-secret", "server@example.org",
                                 QString(), m_security == Smtps, m_security == Unencrypted);
}

QList<ReceivedMail> MailPeer::mails()
{
    runPendingEvents();
    // "2525\n{A}\n{B" splits into three pieces, of which only {A} is kept; {B appears in a later
    // call, once its line is complete.
    QStringList lines = m_program.output().split(u'\n');
    lines.removeFirst(); // the port
    lines.removeLast();  // empty or unfinished
    QList<ReceivedMail> mails;
    for (const QString& line : lines)
        mails.append(mailOf(QJsonDocument::fromJson(line.toUtf8()).object()));
    return mails;
}
