#include "network_message_processor/routines/MailDelivery.h"

#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "server/TarnelServerConfig.h"

namespace {

SmtpClientConfig clientConfigOf(const SmtpServerOptions& options, const QString& caBundlePath)
{
    return {.m_protocol = options.m_useSmtpsProtocol ? SmtpClientConfig::Smtps : SmtpClientConfig::Smtp,
            .m_serverHost = options.m_smtpServerHost,
            .m_serverPort = options.m_smtpServerPort,
            .m_userName = options.m_userName,
            .m_password = options.m_password,
            .m_isUnencryptedConnectionAllowed = options.m_isUnencryptedSmtpConnectionAllowed,
            .m_caBundlePath = caBundlePath};
}

} // namespace

MailDelivery::MailDelivery(const EmailMessage& message, Engine* engine, const TarnelServerConfig& config,
                           QObject* parent)
    : QObject(parent),
      m_client(clientConfigOf(engine->serverPropertyEngine()->smtpServerOptions(), config.m_caBundlePath))
{
    connect(&m_client, &SmtpClient::mailMessageSendingFinished, this, [this](SmtpClientError error) {
        finish(error == SmtpClientError::NoError ? Outcome::Sent : Outcome::Failed, error);
    });
    connect(&m_timeLimit, &QTimer::timeout, this,
            [this] { finish(Outcome::TimedOut, SmtpClientError::ConnectionError); });
    m_timeLimit.setTimerType(Qt::PreciseTimer);
    m_timeLimit.start(config.m_delays.mailMs);

    const auto giveUp = [this] {
        QTimer::singleShot(0, this,
                           [this] { finish(Outcome::NotBegun, SmtpClientError::InconsistentStateError); });
    };
    const auto begin = [this, message, giveUp] {
        if (!m_client.send(message))
            giveUp();
    };
    engine->commitQueue()->afterCommit(this, begin, giveUp);
}

void MailDelivery::finish(Outcome outcome, SmtpClientError error)
{
    if (std::exchange(m_isFinished, true))
        return;
    deleteLater();
    emit finished(outcome, error);
}
