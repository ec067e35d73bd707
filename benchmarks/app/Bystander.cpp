/*
 * Pings in a thread of its own until told to stop, then reports the longest wait for an answer.
 * The atomic flag ends the loop, and the future carries the result back to the thread that
 * reports.
 */
#include "app/Bystander.h"

#include "Figure.h"
#include "app/Stage.h"
#include "support/Wait.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QThread>

namespace {

constexpr int PauseMs = 10;
constexpr double BearableSeconds = 0.25;

} // namespace

Bystander::Bystander(quint16 port) : m_client(port, 1)
{
    catchUp(m_client);
    m_longestSeconds = std::async(std::launch::async, [this] { return pingUntilStopped(); });
}

void Bystander::reportLongestPing(const QString& title)
{
    m_isStopping = true;
    waitUntil(
        [this] { return m_longestSeconds.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
    report(title, {m_longestSeconds.get(), BearableSeconds}, atMost(1));
}

double Bystander::pingUntilStopped()
{
    // Gives this thread, started by std::async, a Qt event dispatcher; run waits here through
    // waitUntil.
    const QEventLoop eventsOfThisThread;
    QElapsedTimer timer;
    qint64 longestNanoseconds = 0;
    const auto ping = [&](Crowd::Client& client) {
        timer.start();
        sendPing(client);
    };
    m_client.run(ping, [&](Crowd::Client& client, const Crowd::Arrival&) {
        longestNanoseconds = std::max(longestNanoseconds, timer.nsecsElapsed());
        // Tested only when an answer has come, so the last ping is measured too.
        if (m_isStopping)
            return true;
        QThread::msleep(PauseMs);
        ping(client);
        return false;
    });
    return double(longestNanoseconds) / 1e9;
}
