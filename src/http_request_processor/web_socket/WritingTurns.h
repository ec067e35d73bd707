// Lets WebSockets write in turns, for a few milliseconds of each pass of the event loop: hundreds of them may
// have megabytes to get.
#pragma once

#include <QPointer>
#include <QTimer>

#include <deque>

class WebSocketConnection;

class WritingTurns
{
public:
    WritingTurns();
    ~WritingTurns();

    // Once for each turn.
    void add(WebSocketConnection* connection);

    // Those who have been added write within this call, as far as there is time left in this pass.
    void begin();

private:
    void onPass();

    std::deque<QPointer<WebSocketConnection>> m_waiting;
    QTimer m_nextPass;        // repeats while anybody writes
    qint64 m_nanoseconds = 0; // since it last fired
};
