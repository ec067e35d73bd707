/*
 * Times writes through the cache: storing messages in transactions beside bare SQLite, changing a
 * user's profile, and changing a room that holds a million messages. Summaries, charts and users
 * are asked for before the clock starts, so that the figures show the cost of a change and not of
 * the first loading.
 */
#include "Figure.h"
#include "storage/TextMessageDao.h"
#include "storage/UserDao.h"
#include "storage_cache/Organisation.h"

namespace {

// The text and the properties come ready-made: this is SQLite's share of the work alone.
void insertRow(sqlite3_stmt* insert, const TextMessage& message, const QByteArray& text,
               const QByteArray& properties)
{
    // The INSERT names no columns, so these numbers, which start at 1, have to follow the order of
    // the table's columns.
    sqlite3_bind_int64(insert, 1, message.m_textMessageId);
    sqlite3_bind_int64(insert, 2, message.m_userId);
    sqlite3_bind_int64(insert, 3, message.m_roomId);
    sqlite3_bind_int64(insert, 4, message.m_parentTextMessageId);
    sqlite3_bind_int(insert, 5, message.m_textMessageType.value());
    sqlite3_bind_int(insert, 6, message.m_textMarkupType.value());
    // SQLITE_STATIC makes SQLite use the caller's bytes without a copy, so they have to live until
    // the step is done.
    sqlite3_bind_blob(insert, 7, text.constData(), int(text.size()), SQLITE_STATIC);
    sqlite3_bind_blob(insert, 8, properties.constData(), int(properties.size()), SQLITE_STATIC);
    sqlite3_bind_int64(insert, 9, message.m_createdUtcMillis);
    sqlite3_bind_int64(insert, 10, message.m_lastModifiedUtcMillis);
    if (sqlite3_step(insert) != SQLITE_DONE)
        qFatal("The baseline cannot insert");
    // Readies the statement for the next row, whose bindings replace these.
    sqlite3_reset(insert);
}

// Both take turns, a transaction at a time, so that a busy disk is as slow for one as for the other.
void reportStoring(const QString& title, qint64 userCount, qint64 roomCount)
{
    constexpr qint64 MessageCount = 100'000;
    constexpr qint64 MessagesPerTransaction = 100;

    // Two databases of one shape, so that the same message ids can go into both.
    const Organisation ours(100, 200, 0);
    const Organisation theirs(100, 200, 0);
    const auto cache = ours.open();
    TextMessageDao* dao = cache->textMessageDao();
    for (qint64 roomId = 1; roomId <= roomCount; ++roomId) {
        dao->textMessageSummaryChecksum(roomId, 1000);
        dao->discussionChartByRoomId(roomId);
        dao->selectUserIdsWhoCreatedTextMessagesInRoom(roomId);
    }
    BareSqlite sqlite(theirs.path());
    sqlite3_stmt* insert = sqlite.prepare("INSERT INTO TEXT_MESSAGE VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)");

    Times times;
    for (qint64 firstId = 1; firstId <= MessageCount; firstId += MessagesPerTransaction) {
        QList<TextMessage> messages;
        QByteArrayList properties;
        for (qint64 id = firstId; id < firstId + MessagesPerTransaction; ++id) {
            // With 100 users and 200 rooms, message 1 is by user 2 in room 2, and message 200 by
            // user 1 in room 1; with one of each, everything falls to user 1 and room 1.
            messages.append(Organisation::message(id, 1 + id % userCount, 1 + id % roomCount));
            properties.append(messages.last().m_properties.toByteArray());
        }
        // message() gives the same text each time, so one conversion serves all rows.
        const QByteArray text = messages.first().m_text.toUtf8();

        times.seconds += secondsOf([&] {
            for (TextMessage& message : messages) {
                // The id from the cache replaces the one made above, and the baseline, which runs
                // second, inserts the same ids.
                message.m_textMessageId = dao->nextTextMessageId();
                dao->insertTextMessage(message);
            }
            cache->commit();
        });
        times.baselineSeconds += secondsOf([&] {
            sqlite.exec("BEGIN");
            for (qsizetype i = 0; i < messages.size(); ++i)
                insertRow(insert, messages.at(i), text, properties.at(i));
            sqlite.exec("COMMIT");
        });
    }
    // These are rates, so the limit is a lower one: if SQLite stores 100,000 a second, the cache
    // has to reach 60,000.
    report(title, MessageCount / times.seconds, MessageCount / times.baselineSeconds, "/s", atLeast(0.6));
}

} // namespace

FIGURE(storage_cache, storeMessages)
{
    reportStoring("100,000 messages in 200 rooms, 100 a transaction, beside bare SQLite", 100, 200);
    reportStoring("the same in one room, where SQLite has least to do", 1, 1);
}

FIGURE(storage_cache, profileChange)
{
    // As many users and rooms as in large(), so that the messages are the one difference.
    const Organisation silent(10'000, 20'000, 0);
    const auto withMessages = Organisation::large().open();
    const auto withoutMessages = silent.open();
    const auto change = [](const Storage& storage) {
        User user = storage.userDao()->findUserByUserId(1);
        // Makes each write a real change, not a repeat of the row that is there.
        ++user.m_lastModifiedUtcMillis;
        storage.userDao()->insertOrReplaceUser(user);
    };
    // The first change loads the users.
    change(*withMessages);
    change(*withoutMessages);

    // The tenth is for the noise between two measurements of the same work.
    report("profile change of a user with 1,000,000 messages, beside one with none",
           timeBoth([&] { change(*withMessages); }, [&] { change(*withoutMessages); }), atMost(1.1));
}

FIGURE(storage_cache, changeInALargeRoom)
{
    constexpr int PageSize = 1000;
    const auto cache = Organisation::large().open();
    TextMessageDao* dao = cache->textMessageDao();
    for (qint64 userId = 1; userId <= 1000; ++userId)
        dao->unreadTextMessagesSummaryByUserId(userId);

    // Above the ids 1 to 1,000,000 that are taken.
    qint64 lastId = 2'000'000;
    // The delete takes out what the insert put in, so the room does not grow over many runs.
    const auto postReadAndDelete = [&](qint64 roomId) {
        TextMessage message = Organisation::message(++lastId, 1, roomId);
        dao->insertTextMessage(message);
        message.makeUnread(2);
        dao->updateTextMessage(message);
        dao->deleteTextMessageByTextMessageId(lastId);
    };
    // Room 2 has no messages, since the organisation puts them all in room 1.
    for (const qint64 roomId : {1, 2}) {
        dao->textMessageSummaryChecksum(roomId, PageSize);
        dao->discussionChartByRoomId(roomId);
    }
    report("posting, marking, deleting among 1,000,000 messages, beside an empty room",
           timeBoth([&] { postReadAndDelete(1); }, [&] { postReadAndDelete(2); }), atMost(2));

    const auto postAndHash = [&] {
        postReadAndDelete(1);
        keep(dao->textMessageSummaryChecksum(1, PageSize));
    };
    // Pages and hashes the whole room from the start; a change with its new checksum may take a
    // twentieth of that.
    const auto hashAll = [&] {
        keep(EntityPageList(dao->textMessageIdToLastModifiedMap(1).paginate(PageSize)).calculateChecksum());
    };
    report("the same and the room's new checksum, beside hashing the room", timeBoth(postAndHash, hashAll),
           atMost(0.05));
}
