// Hands one mail to one server. While that cannot be reached it tries again and again: the owner sets the
// limit, by destroying the client, which he may do at any moment.
//
//     connect(&client, &SmtpClient::mailMessageSendingFinished, this, &Sender::onFinished);
//     if (!client.send(message))
//         ...
#pragma once

#include "email_kit/EmailMessage.h"
#include "email_kit/SmtpClientConfig.h"
#include "email_kit/SmtpClientError.h"
#include "tasks/ConnectionThread.h"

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
