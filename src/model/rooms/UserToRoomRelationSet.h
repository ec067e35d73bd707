// Memberships, ascending by user id and then by room id. Only what names both ids is a search; the rest walks
// the whole set. UserToRoomRelationBundle has the indexes.
#pragma once

#include "model/EntitySet.h"
#include "model/rooms/UserToRoomRelation.h"

class UserToRoomRelationSet : public EntitySet<UserToRoomRelation>
{
public:
    using EntitySet::EntitySet;

    UserToRoomRelation findByUserIdAndRoomId(qint64 userId, qint64 roomId) const
    {
        return find({userId, roomId});
    }
    void removeByUserIdAndRoomId(qint64 userId, qint64 roomId) { remove({userId, roomId}); }
    void removeAllByUserId(qint64 userId);
    void removeAllByRoomId(qint64 roomId);

    FlatSet<qint64> userIds() const { return distinct(&UserToRoomRelation::m_userId); }
    FlatSet<qint64> roomIds() const { return distinct(&UserToRoomRelation::m_roomId); }
    QMap<qint64, FlatSet<qint64>> roomIdToUserIdsMap() const;
    UserToRoomRelationSet selectByRoomId(qint64 roomId) const;

    QString toString() const;

private:
    FlatSet<qint64> distinct(qint64 UserToRoomRelation::*id) const;
};
