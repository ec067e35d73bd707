// A timer that is cheap to have by the thousand and to restart with every message. All green timers of a
// thread share one real timer that ticks every 50 ms, so a timeout comes up to 25 ms early or late.
//
// Start, stop, ask and destroy a timer in the thread that it lives in; stop it before moving it to another.
// The timers that are due at a tick are chosen before the first of them fires: one of these can keep another
// from firing only by deleting it, not by stopping or restarting it. Setting the system clock moves none.
#pragma once

#include <QObject>

class GreenTimer : public QObject
{
    Q_OBJECT

public:
    explicit GreenTimer(QObject* parent = nullptr);
    ~GreenTimer() override;

    // Counts from the next start or repetition.
    void setInterval(qint64 intervalMs) { m_intervalMs = intervalMs; }
    qint64 interval() const { return m_intervalMs; }
    void setSingleShot(bool isSingleShot) { m_isSingleShot = isSingleShot; }

    // A running timer starts anew.
    void start();
    void start(qint64 intervalMs);
    void stop();

    bool isActive() const;

    // In milliseconds: 0 or less while the timer waits for the tick, -1 when it is not active.
    qint64 remainingTime() const;

signals:
    void timeout();

private:
    friend class GreenTimerContext;
    void onKickByMasterTimer();

    qint64 m_intervalMs = 0;
    bool m_isSingleShot = false;
};
