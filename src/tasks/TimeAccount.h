// How much somebody has lately had the main thread do. Whoever has used little comes before whoever has used
// much, in the order in which they come.
//
//     account->charge(timer.nsecsElapsed());
#pragma once

#include <QDeadlineTimer>

#include <algorithm>

class TimeAccount
{
public:
    // The turns of all who wait are ordered by this. Who owes nothing is placed by the moment at which he has
    // come, and who does by the moment at which he has paid it off. So everybody's turn comes.
    qint64 placeSince(qint64 arrival) const { return std::max(m_paidOffNanoseconds, arrival); }

    // Whoever usually asks for much at a time comes so much later: a ping passes by a crowd that has just
    // sent large requests.
    qint64 patience() const { return std::min(Patience * m_usualNanoseconds, MaxDebt); }

    static qint64 now() { return QDeadlineTimer::current().deadlineNSecs(); }

    bool isInDebt() const { return m_paidOffNanoseconds > now() + Credit; }

    void charge(qint64 nanoseconds)
    {
        m_usualNanoseconds += (nanoseconds - m_usualNanoseconds) / UsualTurnCount;
        const qint64 time = now();
        m_paidOffNanoseconds =
            std::min(std::max(m_paidOffNanoseconds, time) + nanoseconds * ShareOfOne, time + MaxDebt);
    }

private:
    // Nobody gets into debt with less than a tenth of the main thread's time, or with 5 ms at once.
    static constexpr qint64 ShareOfOne = 10;
    static constexpr qint64 Credit = 5'000'000 * ShareOfOne;
    static constexpr qint64 MaxDebt = 5'000'000'000;

    // So many equal requests can be waiting, and a lighter one still comes before them all.
    static constexpr qint64 Patience = 1000;

    // So many turns tell what is usual. With fewer, some pings would hide a large request.
    static constexpr qint64 UsualTurnCount = 64;

    // A newcomer comes after all who are known to ask for little, and before those who have asked for much.
    static constexpr qint64 NewcomersNanoseconds = 2'000'000;

    qint64 m_paidOffNanoseconds = 0;
    qint64 m_usualNanoseconds = NewcomersNanoseconds;
};
