// The messages that one user has not read, room by room. The cache saves it in its snapshot.
#pragma once

#include "common/Record.h"

struct UnreadTextMessagesSummary : NullableRecord<UnreadTextMessagesSummary>
{
    qint64 m_userId = 0;
    QMap<qint64, FlatSet<qint64>> m_roomIdToUnreadTextMessageIds; // a set may be empty

    FIELDS(m_userId, m_roomIdToUnreadTextMessageIds)

    int unreadTextMessagesTotalCount() const;
    int unreadTextMessagesByRoomCount(qint64 roomId) const;
    FlatSet<qint64> unreadTextMessageIdsByRoomId(qint64 roomId) const;
    FlatSet<qint64> unreadTextMessageIdsInAllRooms() const;

    // Unreadable bytes are logged and give a null summary.
    QByteArray toByteArray() const;
    static UnreadTextMessagesSummary fromByteArray(const QByteArray& bytes);

    QString toString() const;
};
