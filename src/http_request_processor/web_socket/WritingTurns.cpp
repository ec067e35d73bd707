#include "http_request_processor/web_socket/WritingTurns.h"

#include "http_request_processor/web_socket/WebSocketConnection.h"

#include <QElapsedTimer>

namespace {

constexpr qint64 MaxNanosecondsOfPass = 5'000'000;

} // namespace

WritingTurns::WritingTurns()
{
    m_nextPass.callOnTimeout([this] { onPass(); });
}

WritingTurns::~WritingTurns() = default;

void WritingTurns::add(WebSocketConnection* connection)
{
    m_waiting.emplace_back(connection);
    if (!m_nextPass.isActive())
        m_nextPass.start();
}

void WritingTurns::begin()
{
    const qint64 nanosecondsBefore = m_nanoseconds;
    QElapsedTimer timer;
    timer.start();
    while (!m_waiting.empty() && m_nanoseconds < MaxNanosecondsOfPass) {
        const QPointer<WebSocketConnection> connection = std::move(m_waiting.front());
        m_waiting.pop_front();
        if (connection)
            connection->takeTurn();
        m_nanoseconds = nanosecondsBefore + timer.nsecsElapsed();
    }
}

void WritingTurns::onPass()
{
    m_nanoseconds = 0;
    if (m_waiting.empty())
        m_nextPass.stop();
    else
        begin();
}
