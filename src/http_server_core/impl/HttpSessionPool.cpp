#include "http_server_core/impl/HttpSessionPool.h"

#include <QDeadlineTimer>

namespace http_server_core_impl {

namespace {

constexpr int SweepIntervalMs = 60'000;

} // namespace

HttpSessionPool::HttpSessionPool(int maxSessionCount) : m_maxSessionCount(maxSessionCount)
{
    m_sweepTimer.callOnTimeout([this] { removeIdleSessions(QDeadlineTimer::current().deadline()); });
    m_sweepTimer.start(SweepIntervalMs);
}

std::shared_ptr<HttpSession> HttpSessionPool::findSessionBySessionId(const QByteArray& sessionId)
{
    const auto place = m_placeById.constFind(sessionId);
    if (place == m_placeById.constEnd())
        return nullptr;
    m_sessions.splice(m_sessions.end(), m_sessions, *place);
    m_sessions.back()->touch();
    return m_sessions.back();
}

void HttpSessionPool::registerSession(std::shared_ptr<HttpSession> session)
{
    if (m_placeById.size() >= m_maxSessionCount)
        removeLongestUnused();
    const auto place = m_sessions.insert(m_sessions.end(), std::move(session));
    m_placeById.insert((*place)->sessionId(), place);
}

void HttpSessionPool::removeIdleSessions(qint64 nowMs)
{
    while (!m_sessions.empty() && m_sessions.front()->lastUseMs() + IdleLimitMs < nowMs)
        removeLongestUnused();
}

void HttpSessionPool::removeLongestUnused()
{
    m_placeById.remove(m_sessions.front()->sessionId());
    m_sessions.pop_front();
}

} // namespace http_server_core_impl
