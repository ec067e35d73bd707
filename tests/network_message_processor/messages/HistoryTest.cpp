/*
 * Checks how the server answers requests for stretches of a room's messages: pages of one thread,
 * the latest across threads, and bundles over several rooms. The fixture's helpers send a request
 * through the client that reader points to and reduce the answer to message ids, so that a test
 * compares plain lists. Tests that log bob in anew must point reader at the new client before they
 * read. The later tests are about long answers, which are read in slices and cut at a size limit.
 */
#include "../ConversationFixture.h"

#include "engine/attachments/AttachmentEngine.h"
#include "network/TcpConnection.h"
#include "server/TarnelServer.h"

namespace {

constexpr auto Previous = MessageFetchDirection::Previous;
constexpr auto Next = MessageFetchDirection::Next;

class History : public ConversationFixture
{
protected:
    // A null response is recorded as a failure, but the ids are still taken from it, so the test
    // runs on.
    template<class Request, class... Fields>
    Ids idsFrom(const Fields&... fields)
    {
        const auto response = reader->ask<Request>(fields...);
        EXPECT_FALSE(response.isNull());
        return idsOf(response.textMessages());
    }

    // The boundary itself is left out in both directions, so the last id of one page can be the
    // boundary of the next.
    Ids page(qint64 parentId, qint64 boundaryId, int limit, MessageFetchDirection direction)
    {
        return idsFrom<TextMessagesInRoomRequest>(roomId, parentId, boundaryId, limit, direction);
    }

    Ids latest(qint64 afterId, int limit)
    {
        return idsFrom<LatestTextMessagesInRoomRequest>(roomId, afterId, limit);
    }
    // Unlike the boundary of a page, the id given for a room is included: it is the lowest one
    // wanted.
    Ids bundle(const MinTextMessageIds& minIds) { return idsFrom<TextMessageBundleRequest>(minIds); }

    // Compression would let an answer through that is too large for a client without it.
    void reconnectWithoutCompression()
    {
        reader = &logIn(bob);
        // Holds for the new connection, so it has to follow the login.
        reader->handshake(Compression::Forbidden);
    }

    TestClient* reader = &bobs;
};

TEST_F(History, isPagedInBothDirectionsOneThreadAtATime)
{
    Ids top;
    Ids replies;
    // Top-level messages and replies alternate, so neighbouring ids belong to different threads,
    // and a page that ignored the parent would mix them. Both threads end up with 23 messages.
    while (top.size() < 23) {
        top.append(store(roomId));
        replies.append(store(roomId, "Reply", top.first()));
    }

    for (const auto& [parentId, thread] : {std::pair(qint64(0), top), std::pair(top.first(), replies)}) {
        SCOPED_TRACE(parentId);
        EXPECT_EQ(page(parentId, LastId, 10, Previous), thread.last(10));
        // Index 13 and a limit of 10 give the messages 3 to 12; before index 3 there are just 0 to
        // 2, and before index 0 there is nothing.
        EXPECT_EQ(page(parentId, thread[13], 10, Previous), thread.mid(3, 10));
        EXPECT_EQ(page(parentId, thread[3], 10, Previous), thread.first(3));
        EXPECT_EQ(page(parentId, thread[0], 10, Previous), Ids());

        EXPECT_EQ(page(parentId, 0, 8, Next), thread.first(8));
        EXPECT_EQ(page(parentId, thread[7], 1, Next), Ids{thread[8]});
        EXPECT_EQ(page(parentId, thread[18], 10, Next), thread.last(4));
        EXPECT_EQ(page(parentId, thread.last(), 10, Next), Ids());

        // A limit of 0 gives nothing, while a negative one, down to INT_MIN, means no limit.
        EXPECT_EQ(page(parentId, 0, 0, Next), Ids());
        EXPECT_EQ(page(parentId, 0, -1, Next), thread);
        EXPECT_EQ(page(parentId, LastId, INT_MIN, Previous), thread);
    }
}

TEST_F(History, aNegativeParentIsAThreadOfItsOwn)
{
    const qint64 top = store(roomId);
    const qint64 first = store(roomId, "Odd", -1);
    EXPECT_EQ(page(-1, 0, 10, Next), Ids{first});

    const qint64 second = store(roomId, "Odd", -1);
    EXPECT_EQ(page(-1, LastId, 1, Previous), Ids{second});
    anns.ask<DeleteTextMessageRequest>(second);
    // With the newest of the thread deleted, the last page must fall back to the one before it.
    EXPECT_EQ(page(-1, LastId, 1, Previous), Ids{first});
    EXPECT_EQ(page(-2, 0, 10, Next), Ids());
    EXPECT_EQ(page(0, 0, 10, Next), Ids{top});
}

TEST_F(History, theDiscussionOfAnotherRoomIsNotReachedThroughOnesOwn)
{
    const qint64 foreignRoomId = addPrivateRoom(ann, eve).m_roomId;
    const qint64 foreignId = store(foreignRoomId);
    store(foreignRoomId, "Secret", foreignId);
    // A message in bob's room whose parent lies in a room he is not in. The parent's id must not
    // open that thread: the room has to match too, or "Secret" would come along with the bait.
    const qint64 baitId = store(roomId, "Bait", foreignId);

    EXPECT_EQ(page(foreignId, 0, -1, Next), Ids{baitId});
    EXPECT_EQ(page(0, 0, -1, Next), Ids());
}

TEST_F(History, comesWithAttachmentsAndTheNumberOfReplies)
{
    const Ids ids = storeMany(3, roomId);
    store(roomId, "Reply", ids[1]);
    store(roomId, "Reply", ids[1]);
    engine()->attachmentEngine()->createAttachment(ids[0], "not asked for.txt", 1);
    const AttachmentSet attached{engine()->attachmentEngine()->createAttachment(ids[2], "a.txt", 1),
                                 engine()->attachmentEngine()->createAttachment(ids[1], "b.txt", 1)};

    // ids[0] is the boundary, so neither it nor its attachment belongs to the answer.
    const auto response = bobs.ask<TextMessagesInRoomRequest>(roomId, 0, ids[0], 10, Next);

    EXPECT_EQ(response.roomId(), roomId);
    EXPECT_EQ(response.textMessages(), (TextMessageSet{stored(ids[1]), stored(ids[2])}));
    EXPECT_EQ(response.attachments(), attached);
    // A message without replies is listed with 0, not left out.
    EXPECT_EQ(response.commentCountByMessageId(), (CommentCounts{{ids[1], 2}, {ids[2], 0}}));
    // Here the two replies come too, but they have no attachments, so the set is the same.
    EXPECT_EQ(bobs.ask<LatestTextMessagesInRoomRequest>(roomId, ids[0], 10).attachments(), attached);
    EXPECT_EQ(bobs.ask<TextMessageBundleRequest>(MinTextMessageIds{{roomId, ids[1]}}).attachments(),
              attached);
}

TEST_F(History, theLatestMessagesAreOfAllThreads)
{
    Ids ids = storeMany(4, roomId);
    ids.append(store(roomId, "Reply", ids.first()));

    EXPECT_EQ(latest(0, 2), ids.last(2));
    EXPECT_EQ(latest(ids[1], 10), ids.last(3));
    EXPECT_EQ(latest(0, -1), ids);
    EXPECT_EQ(latest(0, 0), Ids());
    EXPECT_EQ(latest(LastId, 10), Ids());
}

TEST_F(History, aBundleHoldsAThousandMessagesOfOwnRoomsTheLowestRoomFirst)
{
    disconnectAll();
    const qint64 foreignRoomId = addPrivateRoom(ann, eve).m_roomId;
    const qint64 secondRoomId = addPrivateRoom(ann, bob).m_roomId;
    store(foreignRoomId);
    // Stored before the 1000 of the other room, so these have the lower ids and lead the expected
    // list, although their room is served last.
    const Ids second = storeMany(10, secondRoomId);
    const Ids first = storeMany(1000, roomId);
    reader = &logIn(bob);

    // roomId is served first and gives first[4] to first[999], which are 996 messages; the 4 that
    // are left of the thousand go to the second room.
    EXPECT_EQ(bundle({{roomId, first[4]}, {foreignRoomId, 0}, {secondRoomId, 0}}),
              second.first(4) + first.mid(4));
    EXPECT_TRUE(m_log.contains("Attempt to retrieve TextMessage-s from not own room: "
                               + QString::number(foreignRoomId)));
}

TEST_F(History, aLongPageIsReadInSlicesAndKnowsWhatHasHappenedInBetween)
{
    constexpr qint64 Count = 30'000;
    restartWithEmptyMessages(Count);
    reader = &logIn(bob);
    latest(0, 1);
    page(0, 0, 1, Next); // all is loaded now

    // Deletes the message that is read first and edits its neighbour while the request is being
    // worked on. firstLoadedId is Count for a reading from the end and 1 for one from the
    // beginning.
    const auto readWhileOthersWrite = [&](qint64 firstLoadedId, const Request& request) {
        // Captures by value, since it may run after the outer lambda has returned and its
        // parameters are gone.
        const auto write = [=, this](const NetworkMessage&, TcpConnection*) {
            messages()->deleteTextMessageByTextMessageId(firstLoadedId);
            TextMessage edited = stored(firstLoadedId == Count ? Count - 1 : firstLoadedId + 1);
            edited.m_text = "Edited";
            edited.makeUnread(ann.m_userId);
            EXPECT_TRUE(messages()->updateTextMessage(edited));
            engine()->attachmentEngine()->createAttachment(edited.m_textMessageId, "late.txt", 1);
        };
        // Right after the server has taken the request, and so the first slice of its work.
        QObject::connect(server(), &TarnelServer::networkMessage, server(), write, Qt::SingleShotConnection);
        reader->send(request);
    };

    // One has gone, but there are more: a client takes a shorter page for the end of the room.
    readWhileOthersWrite(Count, make<LatestTextMessagesInRoomRequest>(roomId, 0, Count - 10));
    const auto latest = reader->waitFor<LatestTextMessagesInRoomResponse>();
    // Without 30'000, the 29'990 newest are 10 to 29'999: an older message has filled the gap.
    ASSERT_EQ(latest.textMessages().size(), Count - 10);
    EXPECT_EQ(latest.textMessages().last().m_text, "Edited");
    EXPECT_EQ(latest.attachments().size(), 1);

    readWhileOthersWrite(1, make<TextMessagesInRoomRequest>(roomId, 0, 0, -1, Next));
    const auto oldest = reader->waitFor<TextMessagesInRoomResponse>();
    // With 1 gone as well, 2 to 29'999 remain. Each of the two edited messages has its late
    // attachment.
    ASSERT_EQ(oldest.textMessages().size(), Count - 2);
    EXPECT_EQ(oldest.textMessages().first().m_text, "Edited");
    EXPECT_EQ(oldest.attachments().size(), 2);
}

TEST_F(History, aFullAnswerKeepsTheMessagesNearestToWhereTheReadingBegan)
{
    disconnectAll();
    const Ids ids = storeMany(5, roomId, QString(3'000'000, 'x'));
    reader = &logIn(bob);
    // Compressed, five texts of three million equal characters fit into one answer; below, without
    // compression, two do and a third does not.
    EXPECT_EQ(page(0, LastId, -1, Previous), ids);
    EXPECT_EQ(bundle({{roomId, 0}}), ids);

    reconnectWithoutCompression();
    EXPECT_EQ(page(0, LastId, -1, Previous), ids.last(2));
    EXPECT_EQ(page(0, ids[0], 100, Next), ids.mid(1, 2));
    EXPECT_EQ(latest(0, -1), ids.last(2));
    // A bundle is read upwards from its lowest id, so it keeps the oldest, where latest keeps the
    // newest.
    EXPECT_EQ(bundle({{roomId, 0}}), ids.first(2));
}

TEST_F(History, attachmentsCountTowardsTheSizeAndWhatCanNeverBeSentIsPassedOver)
{
    disconnectAll();
    const Ids ids = storeMany(3, roomId);
    const QString threeKilobytes(1000, QChar(u'文'));
    // A name takes 3000 bytes in UTF-8, so the messages carry 7.8, 4.8 and 4.8 million bytes of
    // names. The first is too large by itself and is passed over, the second fits, and the third
    // would bring the sum to 9.6 million.
    const int fileCounts[] = {2600, 1600, 1600};
    for (int index = 0; index < ids.size(); ++index) {
        for (int i = 0; i < fileCounts[index]; ++i)
            engine()->attachmentEngine()->createAttachment(ids[index], threeKilobytes, 1);
    }
    reconnectWithoutCompression();

    EXPECT_EQ(page(0, 0, -1, Next), Ids{ids[1]});
}

// The smallest messages leave the least room for their counts of replies.
TEST_F(History, anAnswerFullOfEmptyMessagesFitsIntoAFrame)
{
    constexpr qint64 Count = 50'000;
    restartWithEmptyMessages(Count);
    reconnectWithoutCompression();

    const Ids ids = page(0, LastId, -1, Previous);

    // The messages are of equal size, so the quotient, rounded down, is the number that fits. The
    // counts of replies are not charged to this limit and must find room beside it.
    ASSERT_EQ(ids.size(), TextMessageSet::MaxSerializedSize / stored(1).serializedSize());
    EXPECT_EQ(ids.last(), Count);
}

} // namespace
