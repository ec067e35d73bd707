// Hands one mail to one server. While that cannot be reached it tries again and again: the owner sets the
// limit, by destroying the client, which he may do at any moment.
//
//     connect(&client, &SmtpClient::mailMessageSendingFinished, this, &Sender::onFinished);
//     if (!client.send(message))
//         ...
#pragma once

#include "common/EnumValue.h"
#include "common/Secret.h"
#include "email_kit/EmailMessage.h"
#include "tasks/ConnectionThread.h"

// Which mail server is used, and how.
struct SmtpClientConfig
{
    enum Protocol {
        Smtp,  // with STARTTLS
        Smtps, // TLS from the first byte
    };

    Protocol m_protocol = Smtp;
    QString m_serverHost;
    quint16 m_serverPort = 0;
    QString m_userName; // empty for no authentication
    Secret<QString> m_password;

    // For a server without STARTTLS. If it is offered, it is used and verified all the same.
    bool m_isUnencryptedConnectionAllowed = false;

    QString m_caBundlePath; // the authorities that may vouch for the server
};

// What became of a mail.
class SmtpClientError : public EnumValue<SmtpClientError>
{
public:
    enum Value : qint8 { NoError, ConnectionError, AuthError, SmtpServerError, InconsistentStateError };
    static constexpr EnumRow rows[] = {
        {NoError, "NoError"},
        {ConnectionError, "ConnectionError"},
        {AuthError, "AuthError"},
        {SmtpServerError, "SmtpServerError"},
        {InconsistentStateError, "InconsistentStateError"},
    };

    SmtpClientError(Value value = NoError) : EnumValue(value) {}

    // For an administrator. Empty for NoError.
    QString description() const
    {
        static constexpr const char* texts[] = {
            "",
            "Connection to SMTP server failed",
            "Authentication to SMTP server failed",
            "SMTP server internal error occurred",
            "Inconsistent state error",
        };
        return texts[value()];
    }
};

class SmtpClient : public QObject
{
    Q_OBJECT

public:
    explicit SmtpClient(const SmtpClientConfig& config) : m_config(config) {}

    // Once. False if it cannot even begin; no signal follows then.
    [[nodiscard]] bool send(const EmailMessage& message);

signals:
    // Once, and never from within send. The reason for a failure is in the log.
    void mailMessageSendingFinished(SmtpClientError error);

private:
    void logFailure(const QString& reason);

    const SmtpClientConfig m_config;
    QString m_lastLoggedReason;
    ConnectionThread m_thread;
};
