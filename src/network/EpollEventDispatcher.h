// The event loop of a thread with many sockets. Qt's own loops hand every socket to the system at every pass,
// so that each idle client slows down all others; here a pass costs only what is ready.
//
// It is made for few timers, keeps all of them to the millisecond, and ignores the flags that would leave out
// kinds of events.
#pragma once

#include <QAbstractEventDispatcher>
#include <QDeadlineTimer>

#include <array>
#include <atomic>
#include <map>
#include <unordered_map>

class EpollEventDispatcher : public QAbstractEventDispatcher
{
public:
    EpollEventDispatcher();
    ~EpollEventDispatcher() override;

    bool processEvents(QEventLoop::ProcessEventsFlags flags) override;

    void registerSocketNotifier(QSocketNotifier* notifier) override;
    void unregisterSocketNotifier(QSocketNotifier* notifier) override;

    void registerTimer(int timerId, qint64 intervalMs, Qt::TimerType type, QObject* object) override;
    bool unregisterTimer(int timerId) override;
    bool unregisterTimers(QObject* object) override;
    QList<TimerInfo> registeredTimers(QObject* object) const override;
    int remainingTime(int timerId) override;

    // These two are for any thread.
    void wakeUp() override;
    void interrupt() override;

private:
    struct Socket
    {
        quint32 wantedEvents() const;

        std::array<QSocketNotifier*, 3> m_notifiers{}; // by their type
        quint32 m_watchedEvents = 0;
    };

    struct Timer
    {
        QObject* m_object;
        qint64 m_intervalMs;
        Qt::TimerType m_type;
        QDeadlineTimer m_due;
    };

    void watchChangedSockets();
    int millisToNextTimer() const;
    void activateSocket(int descriptor, quint32 events);
    bool activateTimers();

    const int m_epoll;
    const int m_alarm;
    std::unordered_map<int, Socket> m_socketsByDescriptor;
    std::vector<int> m_changedDescriptors;
    std::map<int, Timer> m_timersById;

    std::atomic<bool> m_isWakeUpPending = false;
    std::atomic<bool> m_isWaiting = false;
    std::atomic<bool> m_isInterrupted = false;
};
