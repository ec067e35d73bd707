// All memberships of the server, indexed by user and by room. Those of one user or one room are a lookup and
// a shared copy, and a change touches only that user's and that room's.
#pragma once

#include "model/rooms/UserToRoomRelationSet.h"

#include <QHash>

class UserToRoomRelationBundle
{
public:
    UserToRoomRelationBundle() = default;
    explicit UserToRoomRelationBundle(const UserToRoomRelationSet& relations);

    // Replaces the membership of the same user in the same room.
    void insert(const UserToRoomRelation& relation);
    void removeByUserIdAndRoomId(qint64 userId, qint64 roomId);
    void clear() { *this = UserToRoomRelationBundle(); }

    UserToRoomRelation findByUserIdAndRoomId(qint64 userId, qint64 roomId) const;
    UserToRoomRelationSet selectByUserId(qint64 userId) const { return m_byUserId.value(userId); }
    UserToRoomRelationSet selectByRoomId(qint64 roomId) const { return m_byRoomId.value(roomId); }
    UserToRoomRelationSet selectByRoomIds(const FlatSet<qint64>& roomIds) const;

    // Put together anew on each call: keeping it would make every change cost as much as this does.
    UserToRoomRelationSet all() const;

    qsizetype size() const;
    QString toString() const;

private:
    // Neither keeps an empty set.
    QHash<qint64, UserToRoomRelationSet> m_byUserId;
    QHash<qint64, UserToRoomRelationSet> m_byRoomId;
};
