#include "model/rooms/UsersToRoomsChart.h"

#include "common/Sha1.h"

namespace {

void addInt64(Sha1::Hasher& hash, qint64 number)
{
    char bytes[sizeof(number)];
    qToLittleEndian(number, bytes);
    hash.add(QByteArrayView(bytes, sizeof(bytes)));
}

} // namespace

QByteArray UsersToRoomsChart::checksum() const
{
    Sha1::Hasher hash;
    hash.add(QByteArray(1, m_isNull));
    addInt64(hash, m_targetUserId);
    hash.add(m_userIdToLastModifiedPairs.bytes());
    hash.add(m_roomIdToLastModifiedPairs.bytes());
    for (const UserToRoomRelation& relation : m_userToRoomRelations) {
        addInt64(hash, relation.m_userId);
        addInt64(hash, relation.m_roomId);
        hash.add(relation.m_properties.toByteArray());
    }
    return hash.finish();
}

QString UsersToRoomsChart::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_isNull))
        .append(LOG_PAIR(m_targetUserId))
        .append(LOG_PAIR(m_userIdToLastModifiedPairs.size()))
        .append(LOG_PAIR(m_roomIdToLastModifiedPairs.size()))
        .append(LOG_PAIR(m_userToRoomRelations.size()))
        .toString();
}

QString UsersToRoomsChart::toDetailedString() const
{
    return Record::toString();
}

void WireItem<UsersToRoomsChart>::write(ArgList& args, const UsersToRoomsChart& chart)
{
    args.appendByteArrayOf([&] {
        if (!chart.isNull())
            writeFields(args, chart);
    });
}

UsersToRoomsChart WireItem<UsersToRoomsChart>::read(ArgReader& reader)
{
    UsersToRoomsChart chart;
    const QByteArray bytes = reader.nextByteArray();
    if (!bytes.isEmpty() && !UsersToRoomsChart::fromByteArray(bytes, &chart))
        reader.fail(UnreadableRecordText);
    return chart;
}
