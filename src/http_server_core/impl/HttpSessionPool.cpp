#include "http_server_core/impl/HttpSessionPool.h"

#include <QDateTime>

namespace http_server_core_impl {

namespace {

constexpr int SweepIntervalMs = 60'000;

} // namespace

HttpSessionPool::HttpSessionPool(int maxSessionCount) : m_maxSessionCount(maxSessionCount)
{
    m_sweepTimer.callOnTimeout(this, [this] { removeIdleSessions(QDateTime::currentMSecsSinceEpoch()); });
    m_sweepTimer.start(SweepIntervalMs);
}

HttpSessionPool::~HttpSessionPool()
{
    while (!m_sessions.empty())
        delete m_sessions.front();
}

HttpSession* HttpSessionPool::findSessionBySessionId(const QByteArray& sessionId)
{
    const auto place = m_placeById.constFind(sessionId);
    if (place == m_placeById.constEnd())
        return nullptr;
    m_sessions.splice(m_sessions.end(), m_sessions, *place);
    m_sessions.back()->touch();
    return m_sessions.back();
}

HttpSession* HttpSessionPool::registerSession(std::unique_ptr<HttpSession> newSession)
{
    if (m_placeById.size() >= m_maxSessionCount)
        delete m_sessions.front();

    HttpSession* session = newSession.release();
    connect(session, &HttpSession::isAboutToBeDestroyed, this, &HttpSessionPool::forget);
    m_placeById.insert(session->sessionId(), m_sessions.insert(m_sessions.end(), session));
    return session;
}

void HttpSessionPool::removeIdleSessions(qint64 nowUtcMillis)
{
    while (!m_sessions.empty() && m_sessions.front()->lastUseUtcMillis() + IdleLimitMs < nowUtcMillis)
        delete m_sessions.front();
}

void HttpSessionPool::forget(HttpSession* session)
{
    m_sessions.erase(m_placeById.take(session->sessionId()));
}

} // namespace http_server_core_impl
