#include "storage/TextMessageDao.h"

#include "model/sync/SummaryChecksum.h"
#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/EntityIdCounter.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

// The last of these is carried out by the commit, when the DAO may have gone.
class UpdateOfAllButText : SqlDao
{
public:
    UpdateOfAllButText(DaoImplNeeds* needs, const TextMessage& message) : SqlDao(needs), m_message(message) {}

    // SQLite makes a copy of the whole row, and wipes the old one. Unwiped, that would keep the text in the
    // file when the message has long been deleted.
    void operator()() const
    {
        exec("UPDATE TEXT_MESSAGE SET TEXT_MESSAGE_TYPE = ?, TEXT_MARKUP_TYPE = ?, PROPERTIES = ?, "
             "LAST_MODIFIED_UTC_MILLIS = ? WHERE TEXT_MESSAGE_ID = ?",
             m_message.m_textMessageType, m_message.m_textMarkupType, m_message.m_properties,
             m_message.m_lastModifiedUtcMillis, m_message.m_textMessageId);
    }

private:
    TextMessage m_message;
};

// For statements about one message. The changes of others can wait on, whoever may have made them.
class SingleMessageDao : SqlDao
{
public:
    using SqlDao::exec;
    using SqlDao::first;
    using SqlDao::SqlDao;

    const SingleMessageDao& of(qint64 textMessageId) const
    {
        m_needs->m_transaction.writeWhatIsLate(textMessageId);
        return *this;
    }
};

class TextMessageDaoImpl final : public TextMessageDao, SqlDao
{
public:
    explicit TextMessageDaoImpl(DaoImplNeeds* needs) : SqlDao(needs, LateWritesOfTable::Some), m_single(needs)
    {
    }

    qint64 nextTextMessageId() override { return m_ids.nextEntityId(); }

    void insertTextMessage(const TextMessage& message) override
    {
        storeMessage("INSERT INTO TEXT_MESSAGE VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)", message);
    }

    bool insertTextMessageIfNew(const TextMessage& message) override
    {
        storeMessage("INSERT INTO TEXT_MESSAGE VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?) "
                     "ON CONFLICT (TEXT_MESSAGE_ID) DO NOTHING",
                     message);
        return m_needs->m_database.changedRowCount() == 1;
    }

    void updateTextMessage(const TextMessage& message) override
    {
        storeMessage("UPDATE TEXT_MESSAGE SET USER_ID = ?2, ROOM_ID = ?3, PARENT_TEXT_MESSAGE_ID = ?4, "
                     "TEXT_MESSAGE_TYPE = ?5, TEXT_MARKUP_TYPE = ?6, TEXT_MESSAGE_TEXT = ?7, "
                     "PROPERTIES = ?8, CREATED_UTC_MILLIS = ?9, LAST_MODIFIED_UTC_MILLIS = ?10 "
                     "WHERE TEXT_MESSAGE_ID = ?1",
                     message);
    }

    void updateAllButText(const TextMessage& message) override
    {
        m_needs->m_transaction.writeLater(message.m_textMessageId, message.m_text.size(),
                                          UpdateOfAllButText(m_needs, message));
    }

    void deleteTextMessageByTextMessageId(qint64 textMessageId) override
    {
        m_single.of(textMessageId).exec("DELETE FROM TEXT_MESSAGE WHERE TEXT_MESSAGE_ID = ?", textMessageId);
    }

    void deleteTextMessagesByUserId(qint64 userId) override
    {
        exec("DELETE FROM TEXT_MESSAGE WHERE USER_ID = ?", userId);
    }

    void deleteTextMessagesByRoomId(qint64 roomId) override
    {
        exec("DELETE FROM TEXT_MESSAGE WHERE ROOM_ID = ?", roomId);
    }

    void deleteTextMessagesByRoomIdAndTextMessageIdRange(qint64 roomId, const EntityIdRange& range) override
    {
        exec("DELETE FROM TEXT_MESSAGE WHERE ROOM_ID = ? AND TEXT_MESSAGE_ID BETWEEN ? AND ?", roomId,
             range.m_minEntityId, range.m_maxEntityId);
    }

    TextMessage findTextMessageByTextMessageId(qint64 textMessageId) override
    {
        return m_single.of(textMessageId)
            .first<TextMessage>("SELECT * FROM TEXT_MESSAGE WHERE TEXT_MESSAGE_ID = ?", textMessageId);
    }

    // By the room's index, a member who has never written would have the whole room searched.
    TextMessage lastTextMessageByUserIdAndRoomId(qint64 userId, qint64 roomId) override
    {
        return first<TextMessage>("SELECT * FROM TEXT_MESSAGE INDEXED BY IDX_TEXT_MESSAGE_USER_ID "
                                  "WHERE USER_ID = ? AND ROOM_ID = ? ORDER BY TEXT_MESSAGE_ID DESC LIMIT 1",
                                  userId, roomId);
    }

    TextMessage lastTopLevelTextMessageInRoom(qint64 roomId) override
    {
        return first<TextMessage>(
            "SELECT * FROM TEXT_MESSAGE WHERE ROOM_ID = ? AND PARENT_TEXT_MESSAGE_ID < 1 "
            "ORDER BY TEXT_MESSAGE_ID DESC LIMIT 1",
            roomId);
    }

    TextMessageSet selectTextMessagesByTextMessageIds(const FlatSet<qint64>& textMessageIds) override
    {
        return all<TextMessage>({"SELECT * FROM TEXT_MESSAGE WHERE TEXT_MESSAGE_ID IN (%1)", textMessageIds});
    }

    TextMessageSet selectTextMessagesByRoomIdsAndTextMessageType(const FlatSet<qint64>& roomIds,
                                                                 const TextMessageType& type) override
    {
        return all<TextMessage>(
            {"SELECT * FROM TEXT_MESSAGE WHERE ROOM_ID IN (%1) AND TEXT_MESSAGE_TYPE = ?", roomIds}, type);
    }

    FlatSet<qint64> selectAllTextMessageIds() override
    {
        return all<qint64>("SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE");
    }

    FlatSet<qint64> selectTextMessageIdsByUserId(qint64 userId) override
    {
        return all<qint64>("SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE WHERE USER_ID = ?", userId);
    }

    FlatSet<qint64> selectTextMessageIdsByUserIdAndRoomId(qint64 userId, qint64 roomId) override
    {
        return all<qint64>("SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE WHERE USER_ID = ? AND ROOM_ID = ?",
                           userId, roomId);
    }

    qint64 textMessageCount() override { return first<qint64>("SELECT COUNT (*) FROM TEXT_MESSAGE"); }

    TextMessageSet selectLatestTextMessagesInRoom(qint64 roomId, qint64 greaterThanId, int limit) override
    {
        return reversed(
            all<TextMessage>("SELECT * FROM TEXT_MESSAGE WHERE ROOM_ID = ? AND TEXT_MESSAGE_ID > ? "
                             "ORDER BY TEXT_MESSAGE_ID DESC LIMIT ?",
                             roomId, greaterThanId, limit));
    }

    TextMessageSet selectPreviousTextMessagesInRoom(qint64 roomId, qint64 parentId, qint64 boundaryId,
                                                    int limit) override
    {
        return reversed(
            all<TextMessage>("SELECT * FROM TEXT_MESSAGE WHERE ROOM_ID = ? AND PARENT_TEXT_MESSAGE_ID = ? "
                             "AND TEXT_MESSAGE_ID < ? ORDER BY TEXT_MESSAGE_ID DESC LIMIT ?",
                             roomId, parentId, boundaryId, limit));
    }

    TextMessageSet selectNextTextMessagesInRoom(qint64 roomId, qint64 parentId, qint64 boundaryId,
                                                int limit) override
    {
        return all<TextMessage>("SELECT * FROM TEXT_MESSAGE WHERE ROOM_ID = ? AND PARENT_TEXT_MESSAGE_ID = ? "
                                "AND TEXT_MESSAGE_ID > ? ORDER BY TEXT_MESSAGE_ID LIMIT ?",
                                roomId, parentId, boundaryId, limit);
    }

    QMap<qint64, FlatSet<qint64>> textMessageIdsByNegativeParentId(qint64 roomId) override
    {
        QMap<qint64, FlatSet<qint64>> idsByParentId;
        const auto takeRow = [&](SQLiteStatementWrapper& row) {
            const qint64 parentId = row.nextInt64();
            idsByParentId[parentId].insert(row.nextInt64());
        };
        each(takeRow,
             "SELECT PARENT_TEXT_MESSAGE_ID, TEXT_MESSAGE_ID FROM TEXT_MESSAGE "
             "WHERE ROOM_ID = ? AND PARENT_TEXT_MESSAGE_ID < 0 ORDER BY TEXT_MESSAGE_ID",
             roomId);
        return idsByParentId;
    }

    EntityIdRange topLevelTextMessageIdRangeByRoomIdAndCreatedTimeRange(qint64 roomId,
                                                                        const TimeRange& span) override
    {
        const auto firstId = first<std::optional<qint64>>(
            "SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE WHERE ROOM_ID = ? AND PARENT_TEXT_MESSAGE_ID = 0 "
            "AND CREATED_UTC_MILLIS >= ? ORDER BY TEXT_MESSAGE_ID",
            roomId, span.m_fromUtcInMillis);
        if (!firstId)
            return EntityIdRange();
        const auto lastId = first<std::optional<qint64>>(
            "SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE WHERE ROOM_ID = ? AND PARENT_TEXT_MESSAGE_ID = 0 "
            "AND CREATED_UTC_MILLIS < ? ORDER BY TEXT_MESSAGE_ID DESC",
            roomId, span.m_toUtcInMillis);
        return lastId ? EntityIdRange::of(*firstId, *lastId) : EntityIdRange();
    }

    EntityIdToLastModifiedMap textMessageIdToLastModifiedMap(qint64 roomId) override
    {
        return EntityIdToLastModifiedMap(all<IdAndTime>(
            "SELECT TEXT_MESSAGE_ID, LAST_MODIFIED_UTC_MILLIS FROM TEXT_MESSAGE WHERE ROOM_ID = ?", roomId));
    }

    EntityIdToLastModifiedMap textMessageIdToLastModifiedMap(qint64 roomId,
                                                             const EntityIdRange& range) override
    {
        return EntityIdToLastModifiedMap(
            all<IdAndTime>("SELECT TEXT_MESSAGE_ID, LAST_MODIFIED_UTC_MILLIS FROM TEXT_MESSAGE "
                           "WHERE ROOM_ID = ? AND TEXT_MESSAGE_ID BETWEEN ? AND ?",
                           roomId, range.m_minEntityId, range.m_maxEntityId));
    }

    QByteArray textMessageSummaryChecksum(qint64 roomId, int pageSize) override
    {
        return SummaryChecksum(pageSize).calculate(textMessageIdToLastModifiedMap(roomId));
    }

    void walkTextMessages(qint64 firstId, const std::function<bool(const TextMessageHead&)>& take) override
    {
        SQLiteStatementWrapper row =
            open("SELECT TEXT_MESSAGE_ID, USER_ID, ROOM_ID, LAST_MODIFIED_UTC_MILLIS FROM TEXT_MESSAGE "
                 "WHERE TEXT_MESSAGE_ID >= ? ORDER BY TEXT_MESSAGE_ID");
        row.bind(firstId);
        while (row.nextRow() && take({row.nextInt64(), row.nextInt64(), row.nextInt64(), row.nextInt64()})) {
        }
    }

    void setTextMessageReadTimestampsByTextMessageIds(const FlatSet<qint64>& textMessageIds, qint64 userId,
                                                      qint64 readUtcMillis) override
    {
        for (const qint64 id : textMessageIds) {
            auto properties = first<TextMessageProperties>(
                "SELECT PROPERTIES FROM TEXT_MESSAGE WHERE TEXT_MESSAGE_ID = ?", id);
            properties.m_textMessageReadTimestamps.insert(userId, readUtcMillis);
            exec("UPDATE TEXT_MESSAGE SET PROPERTIES = ? WHERE TEXT_MESSAGE_ID = ?", properties, id);
        }
    }

    FlatSet<qint64> setReadTimestampsForUnreadTextMessagesInRoom(qint64 roomId, qint64 userId,
                                                                 qint64 readUtcMillis) override
    {
        const FlatSet<qint64> ids = unreadIds(roomId, userId);
        setTextMessageReadTimestampsByTextMessageIds(ids, userId, readUtcMillis);
        return ids;
    }

    // Room by room, since the index gives each room's messages in order and nothing needs sorting.
    UnreadTextMessagesSummary unreadTextMessagesSummaryByUserId(qint64 userId) override
    {
        QMap<qint64, FlatSet<qint64>> idsByRoomId;
        for (const qint64 roomId :
             all<qint64>("SELECT ROOM_ID FROM USER_TO_ROOM_RELATION WHERE USER_ID = ?", userId)) {
            FlatSet<qint64> ids = unreadIds(roomId, userId);
            if (!ids.isEmpty())
                ids = ids.without(discussionChartByRoomId(roomId).unreachableTextMessageIds());
            if (!ids.isEmpty())
                idsByRoomId.insert(roomId, ids);
        }
        return UnreadTextMessagesSummary::of(userId, idsByRoomId);
    }

    int unreadTextMessageCount(qint64 userId, qint64 roomId) override
    {
        return unreadTextMessagesSummaryByUserId(userId).unreadTextMessagesByRoomCount(roomId);
    }

    void walkReadMarks(qint64 roomId, qint64 firstId, const TakeReadMarks& take) override
    {
        SQLiteStatementWrapper row =
            open("SELECT TEXT_MESSAGE_ID, PARENT_TEXT_MESSAGE_ID, CREATED_UTC_MILLIS, PROPERTIES "
                 "FROM TEXT_MESSAGE WHERE ROOM_ID = ? AND TEXT_MESSAGE_ID >= ? ORDER BY TEXT_MESSAGE_ID");
        row.bind(roomId);
        row.bind(firstId);
        while (row.nextRow()) {
            const qint64 id = row.nextInt64();
            const qint64 parentId = row.nextInt64();
            const qint64 createdUtcMillis = row.nextInt64();
            if (!take(id, parentId, createdUtcMillis,
                      TextMessageProperties::extractTextMessageReadTimestamps(row.nextBytesInPlace())))
                return;
        }
    }

    FlatSet<qint64> selectUserIdsWhoCreatedTextMessagesInRoom(qint64 roomId) override
    {
        return all<qint64>("SELECT DISTINCT USER_ID FROM TEXT_MESSAGE WHERE ROOM_ID = ?", roomId);
    }

    // GROUP BY would sort the room.
    QMap<qint64, qint64> textMessageCountByUserIdInRoom(qint64 roomId) override
    {
        QMap<qint64, qint64> counts;
        each([&](SQLiteStatementWrapper& row) { ++counts[row.nextInt64()]; },
             "SELECT USER_ID FROM TEXT_MESSAGE WHERE ROOM_ID = ?", roomId);
        return counts;
    }

    DiscussionChart discussionChartByRoomId(qint64 roomId) override
    {
        DiscussionChart chart;
        chart.m_isNull = false;
        chart.m_roomId = roomId;
        walkDiscussions(roomId, std::numeric_limits<qint64>::min(),
                        [&](qint64 id, qint64 parentId, qint64 createdUtcMillis) {
                            chart.insertStored(id, parentId, createdUtcMillis);
                            return true;
                        });
        return chart;
    }

    void walkDiscussions(qint64 roomId, qint64 firstId,
                         const std::function<bool(qint64, qint64, qint64)>& take) override
    {
        SQLiteStatementWrapper row =
            open("SELECT TEXT_MESSAGE_ID, PARENT_TEXT_MESSAGE_ID, CREATED_UTC_MILLIS FROM TEXT_MESSAGE "
                 "WHERE ROOM_ID = ? AND TEXT_MESSAGE_ID >= ? ORDER BY TEXT_MESSAGE_ID");
        row.bind(roomId);
        row.bind(firstId);
        while (row.nextRow()) {
            const qint64 id = row.nextInt64();
            const qint64 parentId = row.nextInt64();
            if (!take(id, parentId, row.nextInt64()))
                return;
        }
    }

    IssueChart issueChart(const IssueFilter& filter) override
    {
        const TextMessageType type = TextMessageType::Issue;
        const TextMessageSet issues =
            filter.m_roomIds.isEmpty()
                ? TextMessageSet(
                    all<TextMessage>("SELECT * FROM TEXT_MESSAGE WHERE TEXT_MESSAGE_TYPE = ?", type))
                : selectTextMessagesByRoomIdsAndTextMessageType(filter.m_roomIds, type);

        IssueChart chart;
        for (const TextMessage& issue : issues) {
            if (!filter.matches(issue))
                continue;
            chart.m_textMessageIdsByIssueStatus[issue.m_properties.m_issueStatus].insert(
                issue.m_textMessageId);
            chart.m_roomIds.insert(issue.m_roomId);
            chart.m_userIds.insert(issue.m_userId);
            for (const qint64 assigneeId : issue.m_properties.m_issueAssignees)
                chart.m_assigneesUserIds.insert(assigneeId);
        }
        return chart;
    }

private:
    // The text is stored as a blob of UTF-8, although its column is declared TEXT.
    void storeMessage(SqlLiteral sql, const TextMessage& message)
    {
        m_single.of(message.m_textMessageId)
            .exec(sql, message.m_textMessageId, message.m_userId, message.m_roomId,
                  message.m_parentTextMessageId, message.m_textMessageType, message.m_textMarkupType,
                  message.m_text.toUtf8(), message.m_properties, message.m_createdUtcMillis,
                  message.m_lastModifiedUtcMillis);
    }

    static QList<TextMessage> reversed(QList<TextMessage> messages)
    {
        std::reverse(messages.begin(), messages.end());
        return messages;
    }

    FlatSet<qint64> unreadIds(qint64 roomId, qint64 userId)
    {
        QList<qint64> ids;
        const auto take = [&](qint64 id, qint64, qint64, const TextMessageReadTimestamps& marks) {
            if (!marks.contains(userId))
                ids.append(id);
            return true;
        };
        walkReadMarks(roomId, std::numeric_limits<qint64>::min(), take);
        return ids;
    }

    SingleMessageDao m_single;
    EntityIdCounter m_ids{m_needs, EntityType::TextMessage};
};

std::unique_ptr<TextMessageDao> createTextMessageDao(DaoImplNeeds* needs)
{
    return std::make_unique<TextMessageDaoImpl>(needs);
}

} // namespace storage_impl
