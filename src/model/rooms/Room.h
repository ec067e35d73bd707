// A conversation: every message, attachment and membership belongs to one. The null room stands for "no such
// room" wherever one is looked up.
#pragma once

#include "common/EnumValue.h"
#include "model/permissions/RoomPermissions.h"

// A private room is the conversation of two users; a public one has a name, moderators and any members.
class RoomType : public EnumValue<RoomType>
{
public:
    enum Value : qint8 { Private, Public };
    static constexpr EnumRow rows[] = {{Private, "Private"}, {Public, "Public"}};

    constexpr RoomType(Value value = Private) : EnumValue(value) {}
};

struct RoomProperties : KeyedRecord<RoomProperties>
{
    RoomPermissions m_specificRoomPermissions;
    bool m_autoAddNewUsersToThisRoom = false;
    bool m_canUserSelfAddToThisRoom = false;
    bool m_canUserSelfRemoveFromThisRoom = true;

    FIELDS(m_specificRoomPermissions, m_autoAddNewUsersToThisRoom, m_canUserSelfAddToThisRoom,
           m_canUserSelfRemoveFromThisRoom)
};

struct Room : ListRecord<Room>
{
    qint64 m_roomId = 0;
    RoomType m_roomType = RoomType::Private;
    QString m_roomName;
    RoomProperties m_properties;
    qint64 m_createdUtcMillis = 0;
    qint64 m_lastModifiedUtcMillis = 0;

    FIELDS(m_roomId, m_roomType, m_roomName, m_properties, m_createdUtcMillis, m_lastModifiedUtcMillis)
};

Q_DECLARE_TYPEINFO(Room, Q_RELOCATABLE_TYPE);

inline qint64 primaryKey(const Room& room)
{
    return room.m_roomId;
}
