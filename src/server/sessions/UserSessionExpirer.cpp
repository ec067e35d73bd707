#include "server/sessions/UserSessionExpirer.h"

#include "server/TarnelServerConfig.h"
#include "server/sessions/UserSession.h"
#include "server/sessions/UserSessionUtil.h"

#include <QDateTime>

UserSessionExpirer::UserSessionExpirer(UserSession* session, const TarnelServerConfig& config)
    : m_session(session),
      m_lastAccessedByClientUtcMillis(QDateTime::currentMSecsSinceEpoch())
{
    const qint64 timeoutMs = UserSessionUtil::userSessionExpireTimeoutInMillis(session->clientType(), config);
    m_hasTimeout = timeoutMs != UserSessionUtil::NeverExpires;

    QObject::connect(&m_timer, &GreenTimer::timeout, [this] { onExpireTimeout(); });
    m_timer.setSingleShot(true);
    m_timer.start(m_hasTimeout ? timeoutMs : config.m_delays.unboundSessionMs);
}

void UserSessionExpirer::onUserSessionAccessedByClient()
{
    m_lastAccessedByClientUtcMillis = QDateTime::currentMSecsSinceEpoch();
    if (m_hasTimeout)
        m_timer.start();
}

void UserSessionExpirer::onExpireTimeout()
{
    if (!m_hasTimeout && m_session->connection())
        return;
    qDebug() << "The" << m_session->clientType().name()
             << "client UserSession will be deleted because it has expired by timeout.";
    m_session->end();
}
