/*
 * Plays the way a client brings its copy of the messages up to date after an absence, and checks
 * the server's part in each step. The client compares one checksum per room, then one per page of
 * messages, then the modification times within the pages that differ, and at last fetches the
 * messages that are new or changed. Copy does its own hashing, so that it can disagree with the
 * server. The later tests change messages while pages are being made, or ask for more than one
 * answer can hold.
 */
#include "../ConversationFixture.h"
#include "support/BlockedPool.h"

#include <QCryptographicHash>
#include <QTimer>

namespace {

QByteArray sha1(const QByteArray& bytes)
{
    return QCryptographicHash::hash(bytes, QCryptographicHash::Sha1);
}

// A client's copy of one room, with its own arithmetic.
struct Copy
{
    static constexpr int PageSize = 10;

    // Both ends belong to the range. minId must not be above maxId, since the loop stops just
    // where it meets the upper bound.
    QByteArray checksumOf(qint64 minId, qint64 maxId) const
    {
        QByteArray bytes;
        for (auto each = messages.lowerBound(minId); each != messages.upperBound(maxId); ++each) {
            // Each message adds 16 bytes, its id before its time, in ascending order of ids. The
            // server must hash the same bytes, or no page would match.
            const qint64 idAndTime[] = {each.key(), each->m_lastModifiedUtcMillis};
            bytes.append(reinterpret_cast<const char*>(idAndTime), sizeof(idAndTime));
        }
        return sha1(bytes);
    }

    // Hashes the checksums of the pages one after another. 45 messages make five of them, for four
    // pages of 10 and a last one of 5, where mid gives what is left.
    QByteArray summary() const
    {
        const Ids ids = messages.keys();
        QByteArray checksums;
        for (qsizetype first = 0; first < ids.size(); first += PageSize)
            checksums += checksumOf(ids[first], ids.mid(first, PageSize).last());
        return sha1(checksums);
    }

    // Gives the ids of the messages that it had to fetch.
    Ids synchronise(TestClient& client)
    {
        // Equal summaries end it here, before any page is asked for.
        if (client.ask<TextMessageSummaryChecksumsRequest>(PageSize).roomIdToChecksumMap()[roomId]
            == summary())
            return {};

        PackedIdSet wanted;
        const auto response = client.ask<TextMessagePagesRequest>(roomId, PageSize);
        for (const EntityPage& page : response.textMessagePages()) {
            if (page.m_checksum == checksumOf(page.m_minEntityId, page.m_maxEntityId))
                continue;
            const auto range = EntityIdRange::of(page.m_minEntityId, page.m_maxEntityId);
            const EntityIdToLastModifiedMap times =
                client.ask<TextMessageIdToLastModifiedRequest>(roomId, range)
                    .textMessageIdToLastModifiedMap();
            // Removes messages just inside the range that was asked about, as the answer says
            // nothing of those outside it.
            messages.removeIf(
                [&](auto each) { return range.isInRange(each.key()) && !times.contains(each.key()); });
            for (const auto& [id, utcMillis] : times) {
                // An unknown id gives a default message here, whose time differs, so new messages
                // are wanted as well as changed ones.
                if (messages.value(id).m_lastModifiedUtcMillis != utcMillis)
                    wanted.insert(id);
            }
        }
        const TextMessageSet fetched = client.ask<TextMessagesRequest>(wanted).textMessages();
        for (const TextMessage& message : fetched)
            messages.insert(message.m_textMessageId, message);
        return idsOf(fetched);
    }

    qint64 roomId = 0;
    QMap<qint64, TextMessage> messages = {};
};

class Synchronisation : public ConversationFixture
{
protected:
    QList<EntityPage> pages(TestClient& client, int pageSize)
    {
        return client.ask<TextMessagePagesRequest>(roomId, pageSize).textMessagePages().m_pages;
    }

    TextMessageIdToLastModifiedResponse times(TestClient& client, qint64 minId, qint64 maxId)
    {
        return client.ask<TextMessageIdToLastModifiedRequest>(roomId, EntityIdRange::of(minId, maxId));
    }

    Ids fetch(TestClient& client, const Ids& ids)
    {
        const auto response = client.ask<TextMessagesRequest>(PackedIdSet(ids));
        EXPECT_FALSE(response.isNull());
        return idsOf(response.textMessages());
    }
};

TEST_F(Synchronisation, aClientThatWasAwayFetchesOnlyWhatHasChanged)
{
    const Ids ids = storeMany(45, roomId);
    Copy copy{roomId};
    EXPECT_EQ(copy.synchronise(bobs), ids);
    disconnect(bobs);

    anns.ask(editing(ids[3], "Edited"));
    anns.ask<DeleteTextMessageRequest>(ids[24]);
    // A read mark changes the modification time too, so this message has to be fetched again.
    anns.ask<SetTextMessagesReadTimestampsRequest>(Ids{ids[40]}, Ids());
    const qint64 reply = anns.ask(posting(roomId, "Reply", ids[0])).createdTextMessageId();
    restart();

    TestClient& back = logIn(bob);
    // The deleted ids[24] is not among them: its absence from the times is enough to remove it
    // from the copy.
    EXPECT_EQ(copy.synchronise(back), (Ids{ids[3], ids[40], reply}));
    EXPECT_EQ(copy.messages.values(), messages()->latestTextMessagesInRoom(roomId, 0, -1).toList());
    EXPECT_EQ(back.ask<TextMessageSummaryChecksumsRequest>(Copy::PageSize).roomIdToChecksumMap(),
              (RoomChecksums{{roomId, copy.summary()}}));
}

TEST_F(Synchronisation, anEmptyRoomHasTheChecksumOfNothing)
{
    // An empty room is listed with the hash of no pages, whereas a room that the client is not in
    // is missing from the map.
    EXPECT_EQ(bobs.ask<TextMessageSummaryChecksumsRequest>(10).roomIdToChecksumMap(),
              (RoomChecksums{{roomId, sha1("")}}));
    EXPECT_TRUE(pages(bobs, 10).isEmpty());
}

TEST_F(Synchronisation, anyPageSizeAndAnyRangeIsAnswered)
{
    const Ids ids = storeMany(5, roomId);

    // Sizes below 1 count as 1 and give five pages of one message each; a size of 2 gives pages of
    // 2, 2 and 1.
    const std::pair<int, int> sizesAndCounts[] = {{INT_MIN, 5}, {-1, 5}, {0, 5},
                                                  {1, 5},       {2, 3},  {INT_MAX, 1}};
    for (const auto& [size, count] : sizesAndCounts) {
        const QList<EntityPage> list = pages(bobs, size);
        EXPECT_EQ(list.size(), count) << size;
        EXPECT_EQ(bobs.ask<TextMessageSummaryChecksumsRequest>(size).roomIdToChecksumMap()[roomId],
                  EntityPageList(list).calculateChecksum());
    }

    EXPECT_EQ(times(bobs, ids[1], ids[3]).textMessageIdToLastModifiedMap().keys(), ids.mid(1, 3));
    EXPECT_EQ(times(bobs, -LastId - 1, LastId).textMessageIdToLastModifiedMap().keys(), ids);
    // A range whose ends are crossed holds nothing, and it comes back as it was sent.
    const auto crossed = times(bobs, ids[3], ids[1]);
    EXPECT_TRUE(crossed.textMessageIdToLastModifiedMap().isEmpty());
    EXPECT_EQ(crossed.requestedTextMessageIdRange(), EntityIdRange::of(ids[3], ids[1]));
}

TEST_F(Synchronisation, aNonMemberLearnsNothingOfARoom)
{
    const Ids ids = storeMany(3, roomId);
    // Has to come before the room with ann is made, as long as eve has none of her own.
    EXPECT_TRUE(eves.ask<TextMessageSummaryChecksumsRequest>(10).roomIdToChecksumMap().isEmpty());
    const Ids own = storeMany(3, addPrivateRoom(ann, eve).m_roomId);

    EXPECT_TRUE(pages(eves, 10).isEmpty());
    EXPECT_TRUE(times(eves, 0, LastId).textMessageIdToLastModifiedMap().isEmpty());
    EXPECT_EQ(fetch(eves, {ids[0], own[1]}), Ids{own[1]});
    EXPECT_EQ(fetch(eves, ids + own + Ids{NoSuchId}), own);
}

TEST_F(Synchronisation, messagesEndWhereTheAnswerIsFull)
{
    disconnectAll();
    // Stored first, so it has the lowest id of all and is the first in line when it is asked for
    // below.
    const qint64 neverFits = store(roomId, QString(8'000'000, 'x'));
    Ids ids = storeMany(3, roomId, QString(3'000'000, 'x'));
    ids.append(store(roomId));
    TestClient& client = logIn(bob);

    // The small fourth message would still fit, but the answer ends at the third, which does not,
    // so two are left out.
    EXPECT_EQ(fetch(client, ids), ids.first(2));
    EXPECT_TRUE(m_log.contains("2 TextMessages were not serialized due to buffer overflow."));
    // A message that is too large even alone is passed over and does not end the answer, or
    // nothing would come at all.
    EXPECT_EQ(fetch(client, ids.last(2) + Ids{neverFits}), ids.last(2));
}

TEST_F(Synchronisation, manyShortPagesAreHashedWhileOthersAreServed)
{
    restartWithEmptyMessages(20'000);
    TestClient& client = logIn(bob);
    // A size of 0 counts as 1, so there are 20'000 pages to hash.
    const auto request = make<TextMessageSummaryChecksumsRequest>(0);

    EXPECT_EQ(outcomeBehindGate(bob, request), "no answer");
    EXPECT_EQ(client.ask(request).roomIdToChecksumMap(),
              (RoomChecksums{{roomId, EntityPageList(pages(client, 1)).calculateChecksum()}}));
}

// The client has heard of these changes by then. What lies on no page it would delete.
TEST_F(Synchronisation, pagesAndChartHoldWhatHasChangedWhileTheyWereHashed)
{
    const Ids ids = storeMany(45, roomId);
    const UsersToRoomsChart chart = bobs.ask<UsersToRoomsChartRequest>(QByteArray()).chart();
    addUser("newcomer"); // so that no checksum is kept
    settle();

    BlockedPool pool;
    bobs.send(make<TextMessagePagesRequest>(roomId, Copy::PageSize));
    bobs.send(make<UsersToRoomsChartRequest>(chart.checksum()));
    // Both requests have to be with the server before anything changes, or they would simply be
    // answered from the new state.
    bobs.catchUp();

    // ids[13] lies on the second page, whose checksum must follow the edit; the new message lies
    // beyond the last page.
    anns.ask(editing(ids[13], "Edited"));
    const qint64 newId = anns.ask(posting(roomId, "New")).createdTextMessageId();
    const qint64 newRoomId = addPublicRoom({ann, bob}, "New").m_roomId;
    EXPECT_EQ(bobs.waitFor<TextMessageCreatedEvent>().textMessage().m_textMessageId, newId);
    pool.release();

    const QList<EntityPage> made = bobs.waitFor<TextMessagePagesResponse>().textMessagePages().m_pages;
    EXPECT_EQ(made.last().m_maxEntityId, newId);
    // Asked again, with nothing changing any more, the server must give the same pages.
    EXPECT_EQ(made, pages(bobs, Copy::PageSize));
    EXPECT_TRUE(
        bobs.waitFor<UsersToRoomsChartResponse>().chart().m_roomIdToLastModifiedPairs.contains(newRoomId));
}

// As while a newcomer reads a long room from its beginning, or its history is being cleared.
TEST_F(Synchronisation, pagesComeEvenIfOldMessagesAreChangedAllTheTime)
{
    restartWithEmptyMessages(50'000);
    TestClient& client = logIn(bob);
    const auto edit = [this](qint64) {
        TextMessage first = stored(1);
        ++first.m_lastModifiedUtcMillis;
        EXPECT_TRUE(messages()->updateTextMessage(first));
    };
    const auto deleteNext = [this](qint64 passCount) {
        // Takes every 25th message: 1, 26, 51 and so on. That is enough for 2000 passes, the last
        // one at 49'976; a further one would find no message and fail.
        EXPECT_TRUE(messages()->deleteTextMessageByTextMessageId(1 + 25 * passCount));
    };

    // The edits come first because they need message 1, which the first deletion removes.
    for (const std::function<void(qint64)>& change : {std::function<void(qint64)>(edit), {deleteNext}}) {
        qint64 passCount = 0;
        QTimer eachPass;
        eachPass.callOnTimeout([&] { change(passCount++); });
        // An interval of 0 fires on each pass of the event loop, so the changes go on while the
        // client waits for its pages.
        eachPass.start(0);
        const QList<EntityPage> made = pages(client, Copy::PageSize);
        eachPass.stop();

        // Both lists ascend, so one walk over the pages is enough. A page may cover deleted ids,
        // but each message that is left must lie on a page.
        auto page = made.begin();
        for (const auto& [id, utcMillis] : messages()->textMessageIdToLastModifiedMap(roomId)) {
            while (page != made.end() && page->m_maxEntityId < id)
                ++page;
            ASSERT_TRUE(page != made.end() && page->m_minEntityId <= id) << id;
        }
    }
}

TEST_F(Synchronisation, theAnswersOfAHugeRoomFitAndPassNoMessageOffAsDeleted)
{
    constexpr qint64 Count = 480'000;
    restartWithEmptyMessages(Count);
    TestClient& client = logIn(bob);
    client.handshake(Compression::Forbidden);

    const QList<EntityPage> list = pages(client, 1);
    ASSERT_FALSE(list.isEmpty());
    // However many pages there are, they must reach from the first message to the last.
    EXPECT_EQ(list.first().m_minEntityId, 1);
    EXPECT_EQ(list.last().m_maxEntityId, Count);

    const auto response = times(client, 1, LastId);
    const qint64 lastCovered = response.requestedTextMessageIdRange().m_maxEntityId;
    // The answer has shortened the range to what it covers. The ids 471'860 to 480'000 lie
    // outside, so the client does not take those 8141 messages for deleted.
    EXPECT_EQ(lastCovered, 471'859);
    EXPECT_EQ(response.textMessageIdToLastModifiedMap().size(), lastCovered);
}

} // namespace
