// One mail on its way through the mail server of the stored options, with a limit on its time. It deletes
// itself when it has told the outcome.
#pragma once

#include "email_kit/SmtpClient.h"

#include <QTimer>

class Engine;
struct TarnelServerConfig;

class MailDelivery : public QObject
{
    Q_OBJECT

public:
    enum class Outcome { Sent, Failed, NotBegun, TimedOut };

    MailDelivery(const EmailMessage& message, Engine* engine, const TarnelServerConfig& config,
                 QObject* parent);

signals:
    // Once, and later than the construction. Only Sent comes with NoError.
    void finished(MailDelivery::Outcome outcome, SmtpClientError error);

private:
    void finish(Outcome outcome, SmtpClientError error);

    SmtpClient m_client;
    QTimer m_timeLimit;
    bool m_isFinished = false;
};
