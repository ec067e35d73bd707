// Where the requests stand in line that may look at all rooms of their user, and that everybody sends at
// once: after a start, or after a change or a message in a large room. They wait until the engine has the
// rooms at hand, and get only a few milliseconds of each pass of the event loop, so that others are served in
// between.
#pragma once

#include <QPointer>
#include <QTimer>

#include <deque>
#include <functional>
#include <memory>

class TcpConnection;
class TextMessageEngine;

class SynchronisationQueue
{
public:
    using Task = std::function<void()>;

    explicit SynchronisationQueue(const TextMessageEngine* messages);

    // At once, if nothing stands in its way. Otherwise the requester's next messages wait with it, and it is
    // dropped if he has gone.
    void run(TcpConnection* requester, Task task);

private:
    struct Waiting
    {
        QPointer<TcpConnection> m_requester;
        std::shared_ptr<void> m_holdOnHisMessages;
        Task m_task;
    };

    void workOff();
    bool mayRunNext();
    void spendTimeOn(const Task& task);

    const TextMessageEngine* const m_messages;
    std::deque<Waiting> m_waiting;
    QTimer m_nextPass;             // repeats while anybody waits
    qint64 m_spentNanoseconds = 0; // since it last fired
};
