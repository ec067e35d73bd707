// What one user may see of the organisation: users and rooms with the times of their last changes, and the
// memberships of those rooms. A client sends the checksum of its copy, and gets the chart only if it differs.
#pragma once

#include "model/rooms/UserToRoomRelationSet.h"
#include "model/sync/EntityIdToLastModifiedMap.h"

struct UsersToRoomsChart : ListRecord<UsersToRoomsChart>
{
    static constexpr bool isWrittenWhenNull = true;
    static constexpr Unreadable unreadable = Unreadable::LogsList;

    qint64 m_targetUserId = 0;
    EntityIdToLastModifiedMap m_userIdToLastModifiedPairs;
    EntityIdToLastModifiedMap m_roomIdToLastModifiedPairs;
    UserToRoomRelationSet m_userToRoomRelations;

    FIELDS(m_targetUserId, m_userIdToLastModifiedPairs, m_roomIdToLastModifiedPairs, m_userToRoomRelations)

    // SHA-1, as clients compute it. It hashes 319 bytes for each membership: work for the thread pool.
    QByteArray checksum() const;

    // With the sizes of the three, or with all that is in them.
    QString toString() const;
    QString toDetailedString() const;
};

// In a message the null chart, which says "yours is up to date", is no bytes.
template<>
struct WireItem<UsersToRoomsChart>
{
    static void write(ArgList& args, const UsersToRoomsChart& chart);
    static UsersToRoomsChart read(ArgReader& reader);
};
