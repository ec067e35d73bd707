// One mail on its way through the mail server of the stored options, with a limit on its time. It deletes
// itself when it has told the outcome.
#pragma once

#include "email_kit/SmtpClient.h"
#include "network_message_processor/routines/LimitedPlaces.h"

#include <QTimer>

class Engine;
struct TarnelServerConfig;

class MailDelivery : public QObject
{
    Q_OBJECT

public:
    enum class Outcome { Sent, Failed, NotBegun, TimedOut };

    // If it needs a place, the wait for that counts for its time.
    MailDelivery(const EmailMessage& message, std::unique_ptr<Place> place, Engine* engine,
                 const TarnelServerConfig& config, QObject* parent);

signals:
    // Once, and later than the construction. Only Sent comes with NoError.
    void finished(MailDelivery::Outcome outcome, SmtpClientError error);

private:
    void giveUp();
    void finish(Outcome outcome, SmtpClientError error);

    const std::unique_ptr<Place> m_place;
    SmtpClient m_client;
    QTimer m_timeLimit;
    bool m_isFinished = false;
};
