/*
 * Stamps each change with the next number of one running count; a query gives the highest stamp
 * that concerns the user or room.
 */
#include "engine/ChangeCounter.h"

void ChangeCounter::everythingChanged()
{
    m_lastChangeOfEverything = ++m_count;
    // Every older stamp is below the new one, so dropping them lowers no answer; a missing entry
    // counts as 0.
    m_lastChangeByRoomId.clear();
    m_lastChangeByMemberId.clear();
}

void ChangeCounter::roomChanged(qint64 roomId)
{
    m_lastChangeByRoomId[roomId] = ++m_count;
}

void ChangeCounter::membershipChanged(qint64 userId, qint64 roomId)
{
    roomChanged(roomId);
    m_lastChangeByMemberId[userId] = m_count;
}

qint64 ChangeCounter::lastChangeSeenBy(qint64 userId, const FlatSet<qint64>& hisRoomIds) const
{
    qint64 last = std::max(m_lastChangeOfEverything, m_lastChangeByMemberId.value(userId));
    for (const qint64 roomId : hisRoomIds)
        last = std::max(last, m_lastChangeByRoomId.value(roomId));
    return last;
}

qint64 ChangeCounter::lastChangeSeenIn(qint64 roomId) const
{
    return std::max(m_lastChangeOfEverything, m_lastChangeByRoomId.value(roomId));
}
