#include "server/sessions/UserSessionExpirer.h"

#include "server/TarnelServerConfig.h"
#include "server/sessions/UserSession.h"
#include "server/sessions/UserSessionUtil.h"

#include <QDateTime>

namespace {

// The two clocks are never read at the same moment.
constexpr qint64 ToleratedDifferenceMs = 1000;

} // namespace

UserSessionExpirer::UserSessionExpirer(UserSession* session, const TarnelServerConfig& config)
    : m_session(session),
      m_lastAccessedByClientUtcMillis(QDateTime::currentMSecsSinceEpoch())
{
    m_sinceLastAccess.start();
    const qint64 timeoutMs = UserSessionUtil::userSessionExpireTimeoutInMillis(session->clientType(), config);
    m_hasTimeout = timeoutMs != UserSessionUtil::NeverExpires;

    QObject::connect(&m_timer, &GreenTimer::timeout, [this] { onExpireTimeout(); });
    m_timer.setSingleShot(true);
    m_timer.start(m_hasTimeout ? timeoutMs : config.m_delays.unboundSessionMs);
}

void UserSessionExpirer::onUserSessionAccessedByClient()
{
    m_sinceLastAccess.start();
    m_lastAccessedByClientUtcMillis = QDateTime::currentMSecsSinceEpoch();
    if (m_hasTimeout)
        m_timer.start();
}

qint64 UserSessionExpirer::lastAccessedByClientUtcMillis()
{
    const qint64 time = QDateTime::currentMSecsSinceEpoch() - m_sinceLastAccess.elapsed();
    if (qAbs(time - m_lastAccessedByClientUtcMillis) > ToleratedDifferenceMs)
        m_lastAccessedByClientUtcMillis = time;
    return m_lastAccessedByClientUtcMillis;
}

void UserSessionExpirer::onExpireTimeout()
{
    if (!m_hasTimeout && m_session->connection())
        return;
    qDebug() << "The" << m_session->clientType().name()
             << "client UserSession will be deleted because it has expired by timeout.";
    m_session->end();
}
