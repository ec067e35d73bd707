// Keeps the sessions of one server. They go after half an hour without use, or when there are too many: every
// request of a script that keeps no cookies leaves one.
#pragma once

#include "http_server_core/HttpSession.h"

#include <QHash>
#include <QTimer>

#include <list>
#include <memory>

namespace http_server_core_impl {

class HttpSessionPool
{
public:
    static constexpr qint64 IdleLimitMs = 1'800'000;

    explicit HttpSessionPool(int maxSessionCount);

    // Finding it counts as use.
    std::shared_ptr<HttpSession> findSessionBySessionId(const QByteArray& sessionId);
    void registerSession(std::shared_ptr<HttpSession> session);

    void removeIdleSessions(qint64 nowMs);

private:
    using Sessions = std::list<std::shared_ptr<HttpSession>>;

    void removeLongestUnused();

    const int m_maxSessionCount;
    Sessions m_sessions; // the one unused for longest first
    QHash<QByteArray, Sessions::iterator> m_placeById;
    QTimer m_sweepTimer;
};

} // namespace http_server_core_impl
