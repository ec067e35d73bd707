#include "model/messages/UnreadTextMessagesSummary.h"

#include "serialization/MapItems.h"

#include <QDebug>

int UnreadTextMessagesSummary::unreadTextMessagesTotalCount() const
{
    qsizetype count = 0;
    for (const FlatSet<qint64>& ids : m_roomIdToUnreadTextMessageIds)
        count += ids.size();
    return int(count);
}

int UnreadTextMessagesSummary::unreadTextMessagesByRoomCount(qint64 roomId) const
{
    return int(unreadTextMessageIdsByRoomId(roomId).size());
}

FlatSet<qint64> UnreadTextMessagesSummary::unreadTextMessageIdsByRoomId(qint64 roomId) const
{
    return m_roomIdToUnreadTextMessageIds.value(roomId);
}

FlatSet<qint64> UnreadTextMessagesSummary::unreadTextMessageIdsInAllRooms() const
{
    QList<qint64> allIds;
    for (const FlatSet<qint64>& ids : m_roomIdToUnreadTextMessageIds)
        allIds.append(ids.toList());
    return allIds;
}

QByteArray UnreadTextMessagesSummary::toByteArray() const
{
    if (m_isNull)
        return {};
    ArgList args;
    args.appendInt64(m_userId);
    writeEntries(args, m_roomIdToUnreadTextMessageIds);
    return args.data();
}

UnreadTextMessagesSummary UnreadTextMessagesSummary::fromByteArray(const QByteArray& bytes)
{
    if (bytes.isEmpty())
        return {};
    ArgReader reader(bytes);
    UnreadTextMessagesSummary summary;
    summary.m_isNull = false;
    summary.m_userId = reader.nextInt64();
    readEntries(reader, summary.m_roomIdToUnreadTextMessageIds);
    if (reader.hasError()) {
        qCritical() << reader.errorText();
        return {};
    }
    return summary;
}

QString UnreadTextMessagesSummary::toString() const
{
    if (m_isNull)
        return "UnreadTextMessagesSummary[Null]";
    QString text = "UnreadTextMessagesSummary[m_userId=" + logText(m_userId);
    for (const auto& [roomId, ids] : m_roomIdToUnreadTextMessageIds.asKeyValueRange())
        text += ", {roomId=" + logText(roomId) + ", textMessageIds=[" + logTextOfElements(ids) + "]}";
    return text + "]";
}
