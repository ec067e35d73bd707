// A membership: a user is a member of a room exactly when the two have a relation.
#pragma once

#include "model/permissions/RoomPermissions.h"

// Clients hash the bytes of this record as part of a UsersToRoomsChart: a new field changes every checksum.
struct UserToRoomRelationProperties : KeyedRecord<UserToRoomRelationProperties>
{
    bool m_isModerator = false;
    bool m_isArchived = false;
    bool m_isPinned = false;
    bool m_isNotificationsMuted = false;
    RoomPermissions m_personalRoomPermissions;

    FIELDS(m_isModerator, m_isArchived, m_isPinned, m_isNotificationsMuted, m_personalRoomPermissions)

    QByteArray toByteArray() const;
    static UserToRoomRelationProperties fromByteArray(QByteArrayView bytes);
};

struct UserToRoomRelation : ListRecord<UserToRoomRelation>
{
    static constexpr bool isWrittenWhenNull = true;
    static constexpr Unreadable unreadable = Unreadable::LogsList;

    qint64 m_userId = 0;
    qint64 m_roomId = 0;
    UserToRoomRelationProperties m_properties;

    FIELDS(m_userId, m_roomId, m_properties)

    bool isSameEntities(const UserToRoomRelation& other) const
    {
        return m_userId == other.m_userId && m_roomId == other.m_roomId;
    }

    size_t hashCode(size_t seed) const { return qHashMulti(seed, m_userId, m_roomId); }
};

Q_DECLARE_TYPEINFO(UserToRoomRelation, Q_RELOCATABLE_TYPE);

inline size_t qHash(const UserToRoomRelation& relation, size_t seed = 0)
{
    return relation.hashCode(seed);
}

inline std::pair<qint64, qint64> primaryKey(const UserToRoomRelation& relation)
{
    return {relation.m_userId, relation.m_roomId};
}
