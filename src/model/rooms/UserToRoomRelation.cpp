#include "model/rooms/UserToRoomRelation.h"

namespace {

// Most memberships never leave the defaults. Loading, sending and hashing them all is spared the 303 bytes'
// worth of keys for each.
const QByteArray& defaultBytes()
{
    static const QByteArray bytes = UserToRoomRelationProperties().KeyedRecord::toByteArray();
    return bytes;
}

} // namespace

QByteArray UserToRoomRelationProperties::toByteArray() const
{
    return *this == UserToRoomRelationProperties() ? defaultBytes() : KeyedRecord::toByteArray();
}

UserToRoomRelationProperties UserToRoomRelationProperties::fromByteArray(const QByteArray& bytes)
{
    return bytes == defaultBytes() ? UserToRoomRelationProperties() : KeyedRecord::fromByteArray(bytes);
}
