#include "model/rooms/UserToRoomRelation.h"

namespace {

// Most memberships never leave the defaults. Their bytes are made once and recognised whole, which spares
// loading, sending and hashing them thirty keys each.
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

UserToRoomRelationProperties UserToRoomRelationProperties::fromByteArray(QByteArrayView bytes)
{
    return bytes == defaultBytes() ? UserToRoomRelationProperties() : KeyedRecord::fromByteArray(bytes);
}
