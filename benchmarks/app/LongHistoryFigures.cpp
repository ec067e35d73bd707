// Years of messages: the first questions after a start, and deleting a great many at once.
#include "Figure.h"
#include "app/Bystander.h"
#include "app/Stage.h"
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "storage_cache/Organisation.h"
#include "support/Wait.h"
#include "support/storage/Entities.h"

#include <ctime>

using namespace client_server_protocol;

namespace {

constexpr int UserCount = 100;
constexpr int RoomCount = 100;
constexpr int MessageCount = 1'000'000;
constexpr int MessagesPerPage = 10;

// Everybody is in all these rooms, and writes to them in turns.
void addBusyRooms(const Company& company)
{
    // Writes straight to the database, without a server. The storage is closed on return, before a
    // server is started on the same company.
    const std::unique_ptr<Storage> storage = company.open();
    const QList<User> users = storage->userDao()->selectAllUsers().toList();
    QList<qint64> roomIds;
    for (int i = 0; i < RoomCount; ++i)
        roomIds.append(addRoom(storage.get(), users).m_roomId);
    // The room changes with every id and the author with every hundredth. Ids 100 to 199 go to the
    // rooms at 0 to 99 and come from user 2 (1 + 100 / 100 % 100), and id 10,000 is back at user 1
    // and the room at 0. So each room gets 10,000 messages, 100 of them from each user.
    for (qint64 id = 1; id <= MessageCount; ++id) {
        storage->textMessageDao()->insertTextMessage(
            Organisation::message(id, 1 + id / RoomCount % UserCount, roomIds.at(id % RoomCount)));
    }
}

template<class Answer>
double ask(Crowd& crowd, const NetworkMessage& request)
{
    // All clients of the crowd send the same request at once. The result is the seconds until the
    // last of them has its Answer; other frames are passed over.
    return crowd.run([&](Crowd::Client& client) { client.send(request); },
                     [](Crowd::Client&, const Crowd::Arrival& arrival) { return arrival.is<Answer>(); });
}

template<class Answer>
void reportFirstRequests(const Company& company, const QString& subject, const NetworkMessage& request)
{
    // Each request gets a freshly started server. On a shared one, the second request could profit
    // from what the first had already loaded into memory.
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), UserCount);
    logIn(crowd);
    Bystander bystander(server.port());
    // Made after the login, so that only the work for the request is measured.
    const CpuMeter meter(server);
    const double seconds = ask<Answer>(crowd, request);
    bystander.reportLongestPing("ping during the first " + subject + " on 1,000,000 messages");
    report("until all 100 have theirs, beside the main thread's time", {seconds, meter.mainThreadSeconds()});
}

// In the common room. All but the first are its replies, if a parent is given.
void addMessages(const Company& company, qint64 count, qint64 parentId)
{
    const std::unique_ptr<Storage> storage = company.open();
    for (qint64 id = 1; id <= count; ++id) {
        TextMessage message = Organisation::message(id, 1, Company::CommonRoomId);
        // Message 1 is the one that can be the parent, so it never has one itself. With a count of
        // 200,001 and parent 1, ids 2 to 200,001 become its 200,000 replies; with parent 0 nothing
        // is a reply.
        message.m_parentTextMessageId = id == 1 ? 0 : parentId;
        storage->textMessageDao()->insertTextMessage(message);
    }
}

double processorSecondsOfBareDeletions(const Company& company, const EntityIdRange& ids)
{
    // The deletions run on a copy, since the server needs the original with all its messages
    // afterwards.
    const QString copy = company.path() + ".copy";
    QFile::copy(company.path(), copy);
    BareSqlite sqlite(copy);
    // This clock counts the processor time of the process, not the time that passes, so waiting
    // for the disk is left out. That makes it comparable with the processor time of the server's
    // main thread. Copying the file is not included.
    const std::clock_t start = std::clock();
    sqlite3_stmt* deletion = sqlite.prepare("DELETE FROM TEXT_MESSAGE WHERE TEXT_MESSAGE_ID = ?");
    // One transaction around all deletions. Without it SQLite would commit after each row, and the
    // commits would outweigh the deletions.
    sqlite.exec("BEGIN");
    for (qint64 id = ids.m_minEntityId; id <= ids.m_maxEntityId; ++id) {
        sqlite3_bind_int64(deletion, 1, id);
        sqlite3_step(deletion);
        // A statement that has been stepped must be reset before a new value can be bound to it.
        sqlite3_reset(deletion);
    }
    sqlite.exec("COMMIT");
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// The client has the room open before and synchronises it afterwards, so every list of it is held.
template<class Answer>
void reportDeleting(const QString& title, qint64 count, qint64 parentId, const EntityIdRange& deletedIds,
                    const NetworkMessage& request)
{
    const Company company(1, 1);
    company.makeModerator(1, Company::CommonRoomId);
    addMessages(company, count, parentId);
    // Has to come before the server deletes the messages, while there is still something to copy.
    const double bareSeconds = processorSecondsOfBareDeletions(company, deletedIds);

    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), 1);
    logIn(crowd);
    // Sent twice: before the measurement, so that the server holds the summaries when the deletion
    // comes, and within it, so that bringing them up to date is part of the cost.
    const TextMessageSummaryChecksumsRequest synchronise(1, MessagesPerPage);
    ask<TextMessageSummaryChecksumsResponse>(crowd, synchronise);
    ask<TextMessagesInRoomResponse>(
        crowd, TextMessagesInRoomRequest(1, Company::CommonRoomId, 0, 0, 1, MessageFetchDirection::Next));

    // Starts after the lists have been loaded, so loading them is not charged to the deletion.
    const CpuMeter meter(server);
    ask<Answer>(crowd, request);

    // A history is cleared behind the answer.
    const qint64 leftCount = count - (deletedIds.m_maxEntityId - deletedIds.m_minEntityId + 1);
    const auto isDone = [&] {
        return company.query("SELECT COUNT(*) FROM TEXT_MESSAGE").first().toLongLong() == leftCount;
    };
    // Looks at the database itself, because only the row count tells when the work is over. If it
    // is not reached within a minute, the program ends instead of reporting a wrong figure.
    if (!waitUntil(isDone, /*timeoutMs=*/60'000))
        qFatal("The messages were not deleted.");
    ask<TextMessageSummaryChecksumsResponse>(crowd, synchronise);
    report(title + ", beside the bare deletions", {meter.mainThreadSeconds(), bareSeconds}, atMost(3));
}

void reportClearing(const QString& title, qint64 count, qint64 firstId, qint64 lastId)
{
    // Relies on the creation time following from the id alone and growing with it. Only then do
    // two ids mark the ends of a span of messages, whatever user and room are given here.
    const auto timeOf = [](qint64 id) { return Organisation::message(id, 1, 1).m_createdUtcMillis; };
    // The range ends at the time of the message after the last one, which has to survive: for
    // 100,001 to 400,000 that is the time of 400,001. Where lastId is the newest message, the next
    // one need not exist, since its time is merely computed.
    const ClearChatHistoryRequest request(1, Company::CommonRoomId,
                                          TimeRange(timeOf(firstId), timeOf(lastId + 1)));
    // A clearing is taken as answered when the event arrives that tells the client to synchronise
    // again.
    reportDeleting<DataSyncRequiredEvent>(title, count, 0, EntityIdRange::of(firstId, lastId), request);
}

} // namespace

FIGURE(app, firstRequestsOnALongHistory)
{
    // One database serves both reports, because filling it with a million messages takes long and
    // the requests only read.
    const Company company(UserCount, UserCount);
    addBusyRooms(company);
    reportFirstRequests<UsersToRoomsChartResponse>(company, "charts",
                                                   UsersToRoomsChartRequest(1, QByteArray()));
    reportFirstRequests<TextMessageSummaryChecksumsResponse>(
        company, "checksums", TextMessageSummaryChecksumsRequest(1, MessagesPerPage));
}

FIGURE(app, deletingManyMessages)
{
    reportClearing("clearing all but the first of 200,000", 200'000, 2, 200'000);
    reportClearing("clearing the middle 300,000 of 500,000", 500'000, 100'001, 400'000);
    // The request names only message 1, but the expected range spans all 200,001 ids: the replies
    // have to go with their parent.
    reportDeleting<DeleteTextMessageResponse>("a message with 200,000 replies", 200'001, 1,
                                              EntityIdRange::of(1, 200'001), DeleteTextMessageRequest(1, 1));
}
