/*
 * Runs the attempts to deliver a mail on the connection thread, one SmtpDialogue for each, until
 * an outcome is final or the pause between two attempts returns false. Only a final outcome emits
 * the signal.
 */
#include "email_kit/SmtpClient.h"

#include "email_kit/impl/SmtpDialogue.h"

namespace {

constexpr std::chrono::seconds PauseBetweenAttempts(3);

} // namespace

bool SmtpClient::send(const EmailMessage& message)
{
    return m_thread.start([this, config = m_config, message](ConnectionThread::Link& link) {
        do {
            // The dialogue of the attempt before is already destroyed here, as its scope ends
            // before the pause.
            link.releaseSockets();
            SmtpDialogue dialogue(config, &link);
            const SmtpDialogue::Outcome outcome = dialogue.deliver(message);
            link.post([this, outcome] {
                if (outcome.m_error != SmtpClientError::NoError)
                    logFailure(outcome.m_reason);
                if (outcome.m_isFinal)
                    emit mailMessageSendingFinished(outcome.m_error);
            });
            if (outcome.m_isFinal)
                return;
        } while (link.pause(PauseBetweenAttempts));
    });
}

void SmtpClient::logFailure(const QString& reason)
{
    // A reason is logged only when it differs from the last one, so a long outage fills one line.
    if (std::exchange(m_lastLoggedReason, reason) != reason)
        qWarning().nospace() << "Cannot send mail through " << m_config.m_serverHost << ", port "
                             << m_config.m_serverPort << ": " << qUtf8Printable(reason);
}
