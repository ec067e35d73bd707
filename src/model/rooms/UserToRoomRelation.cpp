#include "model/rooms/UserToRoomRelation.h"

namespace {

struct KnownForm
{
    UserToRoomRelationProperties properties;
    QByteArray bytes;
};

// Few memberships have permissions of their own, and the others differ in four flags only. Their bytes are
// made once and recognised whole, which spares loading, sending and hashing them thirty keys each.
const QList<KnownForm>& knownForms()
{
    static const QList<KnownForm> forms = [] {
        QList<KnownForm> list;
        for (int flags = 0; flags < 16; ++flags) {
            const auto properties = UserToRoomRelationProperties::of(
                bool(flags & 1), bool(flags & 2), bool(flags & 4), bool(flags & 8), RoomPermissions());
            list.append({properties, properties.KeyedRecord::toByteArray()});
        }
        return list;
    }();
    return forms;
}

} // namespace

QByteArray UserToRoomRelationProperties::toByteArray() const
{
    for (const KnownForm& form : knownForms()) {
        if (form.properties == *this)
            return form.bytes;
    }
    return KeyedRecord::toByteArray();
}

UserToRoomRelationProperties UserToRoomRelationProperties::fromByteArray(QByteArrayView bytes)
{
    for (const KnownForm& form : knownForms()) {
        if (form.bytes == bytes)
            return form.properties;
    }
    return KeyedRecord::fromByteArray(bytes);
}
