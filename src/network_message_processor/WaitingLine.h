// Where requests stand in line that can take long. Together they get only a few milliseconds of each pass of
// the event loop, so that others are served in between. One that is not done after its slice of the work goes
// to the end of the line.
//
//     m_readings.run(connection, [page] { return page->loadSlice(); });
#pragma once

#include <QPointer>
#include <QTimer>

#include <deque>
#include <functional>
#include <memory>

class TcpConnection;

enum class Progress { Unfinished, Done };

class WaitingLine
{
public:
    using Task = std::function<Progress()>;

    // How long one slice should take at most. All that wait share as much of each pass.
    static constexpr int SliceMs = 5;

    // Everybody waits until the condition holds. It may do a slice of what is needed for that.
    explicit WaitingLine(std::function<bool()> mayBegin = {});

    // At once, if nothing stands in its way. Otherwise the requester's next messages wait with it, and it is
    // dropped if he has gone. A request made inside this process has no requester.
    void run(TcpConnection* requester, Task task);

private:
    struct Waiting
    {
        QPointer<TcpConnection> m_requester;
        std::shared_ptr<void> m_holdOnHisMessages;
        Task m_task;
    };

    void add(Waiting waiting);
    void workOff();
    bool mayRunNext() const;
    Progress spendTimeOn(const Task& task);

    const std::function<bool()> m_mayBegin;
    std::deque<Waiting> m_waiting;
    QTimer m_nextPass;             // repeats while anybody waits
    qint64 m_spentNanoseconds = 0; // since it last fired
};
