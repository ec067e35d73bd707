// How much of the history may be loaded in one go. By default all of it.
#pragma once

#include <QDeadlineTimer>

#include <limits>

namespace storage_cache_impl {

struct Slice
{
    qint64 m_messagesLeft = std::numeric_limits<qint64>::max();
    QDeadlineTimer m_end = QDeadlineTimer::Forever;

    // For what nobody waits for yet. A cold disk ends it early.
    static Slice ofPreload()
    {
        constexpr qint64 MaxMessages = 4096;
        constexpr qint64 MaxMs = 5;
        return {MaxMessages, QDeadlineTimer(MaxMs)};
    }

    bool isFull() const { return m_messagesLeft == 0 || m_end.hasExpired(); }
};

} // namespace storage_cache_impl
