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

MailDelivery::MailDelivery(const EmailMessage& message, std::unique_ptr<Place> place, Engine* engine,
                           const TarnelServerConfig& config, QObject* parent)
    : QObject(parent),
      m_place(std::move(place)),
      m_client(clientConfigOf(engine->serverPropertyEngine()->smtpServerOptions(), config.m_caBundlePath))
{
    connect(&m_client, &SmtpClient::mailMessageSendingFinished, this, [this](SmtpClientError error) {
        finish(error == SmtpClientError::NoError ? Outcome::Sent : Outcome::Failed, error);
    });
    connect(&m_timeLimit, &QTimer::timeout, this,
            [this] { finish(Outcome::TimedOut, SmtpClientError::ConnectionError); });
    m_timeLimit.setTimerType(Qt::PreciseTimer);
    m_timeLimit.start(config.m_delays.mailMs);

    const auto begin = [this, message] {
        if (!m_isFinished && !m_client.send(message))
            giveUp();
    };
    const auto beginAfterCommit = [this, begin, engine] {
        engine->commitQueue()->afterCommit(this, begin, [this] { giveUp(); });
    };
    if (m_place)
        connect(m_place.get(), &Place::given, this, beginAfterCommit);
    else
        beginAfterCommit();
}

void MailDelivery::giveUp()
{
    QTimer::singleShot(0, this,
                       [this] { finish(Outcome::NotBegun, SmtpClientError::InconsistentStateError); });
}

void MailDelivery::finish(Outcome outcome, SmtpClientError error)
{
    if (std::exchange(m_isFinished, true))
        return;
    deleteLater();
    emit finished(outcome, error);
}
