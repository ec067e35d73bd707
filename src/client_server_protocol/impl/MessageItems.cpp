#include "client_server_protocol/impl/MessageItems.h"

#include "serialization/ByteArrayCodec.h"
#include "serialization/MapItems.h"

void WireItem<QList<UserIntercomSummary>>::write(ArgList& args, const QList<UserIntercomSummary>& summaries)
{
    for (const UserIntercomSummary& summary : summaries)
        WireItem<UserIntercomSummary>::write(args, summary);
}

QList<UserIntercomSummary> WireItem<QList<UserIntercomSummary>>::read(ArgReader& reader)
{
    QList<UserIntercomSummary> summaries;
    while (reader.hasNext() && reader.afford(sizeof(UserIntercomSummary)))
        summaries.append(WireItem<UserIntercomSummary>::read(reader));
    return summaries;
}

void WireItem<PingTimes>::write(ArgList& args, const PingTimes& pingTimes)
{
    writeEntries(args, pingTimes.m_roundTripTimesByUserId);
}

// Takes 0 or an empty list for what is missing or mistyped.
PingTimes WireItem<PingTimes>::read(ArgReader& reader)
{
    const auto next = [&reader](auto read) {
        const auto value = (reader.*read)();
        if (reader.hasError()) {
            reader.forgive();
            reader.skip();
        }
        return value;
    };
    PingTimes pingTimes;
    while (reader.hasNext() && reader.afford(MapEntrySize)) {
        const qint64 userId = next(&ArgReader::nextInt64);
        pingTimes.m_roundTripTimesByUserId.insert(userId, next(&ArgReader::nextInt16List));
    }
    return pingTimes;
}

void WireItem<UserThumbnails>::write(ArgList& args, const UserThumbnails& thumbnails)
{
    args.appendInt32(qint32(thumbnails.size()));
    writeEntries(args, thumbnails);
}

UserThumbnails WireItem<UserThumbnails>::read(ArgReader& reader)
{
    UserThumbnails thumbnails;
    readEntries(reader, thumbnails, reader.nextInt32());
    return thumbnails;
}

void WireItem<QMap<qint64, QStringList>>::write(ArgList& args, const QMap<qint64, QStringList>& listsById)
{
    writeEntries(args, listsById);
}

void WireItem<MinTextMessageIds>::write(ArgList& args, const MinTextMessageIds& minIds)
{
    QList<qint64> values;
    for (auto entry = minIds.begin(); entry != minIds.end(); ++entry)
        values << entry.key() << *entry;
    args.appendInt64List(values);
}

MinTextMessageIds WireItem<MinTextMessageIds>::read(ArgReader& reader)
{
    const QList<qint64> values = reader.nextInt64List();
    if (values.size() % 2 != 0)
        reader.fail("A room has no minimum id");
    MinTextMessageIds minIds;
    for (qsizetype i = 0; i + 1 < values.size() && reader.afford(MapEntrySize); i += 2)
        minIds.insert(values[i], values[i + 1]);
    return minIds;
}

void WireItem<RoomChecksums>::write(ArgList& args, const RoomChecksums& checksums)
{
    args.appendByteArrayOf([&] { writeEntries(args, checksums); });
}

RoomChecksums WireItem<RoomChecksums>::read(ArgReader& reader)
{
    const QByteArray bytes = reader.nextByteArray();
    ArgReader items(bytes);
    RoomChecksums checksums;
    readEntries(items, checksums);
    if (items.hasError()) {
        list_record_impl::logList("RoomChecksums", bytes, holdsSecret<RoomChecksums>);
        reader.fail(items.errorText());
    }
    return checksums;
}

void WireItem<CommentCounts>::write(ArgList& args, const CommentCounts& counts)
{
    args.appendByteArrayOf([&] {
        args.appendInt32(qint32(counts.size()));
        writeEntries(args, counts);
    });
}

CommentCounts WireItem<CommentCounts>::read(ArgReader& reader)
{
    ArgReader items(reader.nextByteArrayView());
    CommentCounts counts;
    const qint32 size = items.nextInt32();
    if (size < 0)
        items.fail("Negative number of comment counts");
    readEntries(items, counts, size);
    if (items.hasError())
        reader.fail(items.errorText());
    return counts;
}

void WireItem<PackedIdSet>::write(ArgList& args, const PackedIdSet& ids)
{
    ByteArrayWriter writer;
    writer.writeInt64List(ids.toList());
    args.appendByteArray(writer.bytes());
}

PackedIdSet WireItem<PackedIdSet>::read(ArgReader& reader)
{
    const QByteArray item = reader.nextByteArray();
    ByteArrayReader bytes(&item);
    return PackedIdSet(bytes.readInt64List(-1));
}

void WireItem<PresenceStatuses>::write(ArgList& args, const PresenceStatuses& statuses)
{
    ByteArrayWriter writer;
    for (auto entry = statuses.begin(); entry != statuses.end(); ++entry) {
        writer.writeInt64(entry.key());
        writer.writeInt8(entry->value());
    }
    args.appendByteArray(writer.bytes());
}

PresenceStatuses WireItem<PresenceStatuses>::read(ArgReader& reader)
{
    const QByteArray item = reader.nextByteArray();
    ByteArrayReader bytes(&item);
    PresenceStatuses statuses;
    while (bytes.isNextDataAvailable(sizeof(qint64) + sizeof(qint8)) && reader.afford(MapEntrySize)) {
        const qint64 userId = bytes.readInt64();
        statuses.insert(userId, PresenceStatus::fromInt(bytes.readInt8()));
    }
    return statuses;
}

void WireItem<PingScores>::write(ArgList& args, const PingScores& scores)
{
    ByteArrayWriter writer;
    for (auto entry = scores.begin(); entry != scores.end(); ++entry) {
        writer.writeInt64(entry.key());
        writer.writeInt16(entry->m_latencyInMillis);
        writer.writeInt16(entry->m_jitterInMillis);
    }
    args.appendByteArray(writer.bytes());
}

PingScores WireItem<PingScores>::read(ArgReader& reader)
{
    const QByteArray item = reader.nextByteArray();
    ByteArrayReader bytes(&item);
    PingScores scores;
    while (bytes.isNextDataAvailable(sizeof(qint64) + 2 * sizeof(qint16)) && reader.afford(MapEntrySize)) {
        const qint64 userId = bytes.readInt64();
        PingScore score;
        score.m_latencyInMillis = bytes.readInt16();
        score.m_jitterInMillis = bytes.readInt16();
        scores.insert(userId, score);
    }
    return scores;
}

void WireItem<MessageFetchDirection>::write(ArgList& args, const MessageFetchDirection& direction)
{
    args.appendBool(direction == MessageFetchDirection::Next);
}

MessageFetchDirection WireItem<MessageFetchDirection>::read(ArgReader& reader)
{
    return reader.nextBool() ? MessageFetchDirection::Next : MessageFetchDirection::Previous;
}

void WireItem<PushNotificationTarget>::write(ArgList& args, const PushNotificationTarget& target)
{
    args.appendInt32(qint32(target));
}

PushNotificationTarget WireItem<PushNotificationTarget>::read(ArgReader& reader)
{
    return PushNotificationTarget(reader.nextInt32());
}

void WireItem<TarnelServerHealth>::write(ArgList& args, const TarnelServerHealth& health)
{
    args.appendByteArray(health.toByteArray());
}

TarnelServerHealth WireItem<TarnelServerHealth>::read(ArgReader& reader)
{
    TarnelServerHealth health;
    return TarnelServerHealth::fromByteArray(reader.nextByteArray(), &health) ? health : TarnelServerHealth();
}
