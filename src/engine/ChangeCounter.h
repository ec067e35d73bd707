// Counts the writes that change what users see of each other and of their rooms, so that an answer derived
// from that can be kept: it holds as long as lastChangeSeenBy gives the same number. The writes raise the
// counter themselves. Listening to the engine's signal would not do, since an import blocks it.
#pragma once

#include "common/FlatSet.h"

#include <QHash>

class ChangeCounter
{
public:
    void everythingChanged();
    // The room itself, or who has written in it.
    void roomChanged(qint64 roomId);
    void membershipChanged(qint64 userId, qint64 roomId);

    qint64 lastChangeSeenBy(qint64 userId, const FlatSet<qint64>& hisRoomIds) const;
    qint64 lastChangeSeenIn(qint64 roomId) const;

private:
    qint64 m_count = 0;
    qint64 m_lastChangeOfEverything = 0;
    QHash<qint64, qint64> m_lastChangeByRoomId;
    QHash<qint64, qint64> m_lastChangeByMemberId; // tells of a room that is no longer among his
};
