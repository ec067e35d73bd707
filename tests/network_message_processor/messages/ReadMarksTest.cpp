/*
 * Checks the request with which a reader marks messages as read, giving ids and, if he likes, a
 * time for each. The marks are read back from the store, while events and the log show who was
 * told and what was skipped. The last two tests send lists that take the server a while, and look
 * at its state before the answer comes.
 */
#include "../ConversationFixture.h"
#include "network/TcpConnection.h"
#include "server/TarnelServer.h"

namespace {

class ReadMarks : public ConversationFixture
{
protected:
    using Marks = SetTextMessagesReadTimestampsRequest;

    // 0 if he has not read it.
    qint64 bobsReadTime(qint64 id) const
    {
        return stored(id).m_properties.m_textMessageReadTimestamps.value(bob.m_userId);
    }

    bool hasBobReadAll(const Ids& ids) const
    {
        return std::ranges::all_of(ids, [this](qint64 id) { return bobsReadTime(id) != 0; });
    }
};

TEST_F(ReadMarks, areSentToTheRoomAndSkipWhatTheReaderCannotSee)
{
    const Ids ids = storeMany(2, roomId);
    const qint64 foreignId = store(addPrivateRoom(ann, eve).m_roomId);
    const qint64 before = now();

    EXPECT_EQ(outcome(bobs, make<Marks>(Ids{NoSuchId, foreignId, ids[0]}, Ids())), "");

    EXPECT_GE(bobsReadTime(ids[0]), before);
    EXPECT_EQ(bobsReadTime(ids[1]), 0);
    EXPECT_EQ(bobsReadTime(foreignId), 0);
    EXPECT_EQ(anns.waitFor<TextMessageChangedEvent>().textMessage(), stored(ids[0]));
    // Ann's own event was taken by waitFor above, so she is missing here.
    EXPECT_EQ(whoHeard<TextMessageChangedEvent>(), (QStringList{"annsPhone", "bob"}));
    EXPECT_TRUE(m_log.contains("the reader is not related to the room"));
}

TEST_F(ReadMarks, haveTheClientsTimesWithinBounds)
{
    const Ids ids = storeMany(3, roomId);
    const qint64 before = now();

    // Ids and times pair up by position, and of two entries for one id the later wins. LastId is
    // cut to the present, and -5 is raised to a fixed lower bound.
    bobs.ask<Marks>(Ids{ids[2], ids[0], ids[1], ids[2]}, Ids{before - 1, LastId, -5, before - 2000});

    EXPECT_GE(bobsReadTime(ids[0]), before);
    EXPECT_LE(bobsReadTime(ids[0]), now());
    EXPECT_EQ(bobsReadTime(ids[1]), 1'658'610'000'000);
    EXPECT_EQ(bobsReadTime(ids[2]), before - 2000);

    // A later request may also move a mark back.
    bobs.ask<Marks>(Ids{ids[2]}, Ids{before - 3000});
    EXPECT_EQ(bobsReadTime(ids[2]), before - 3000);
}

TEST_F(ReadMarks, listsOfUnequalLengthChangeNothing)
{
    const Ids ids = storeMany(2, roomId);

    // Two ids but one time: nothing is marked, not even the id that has a time, and no error is
    // reported.
    EXPECT_EQ(outcomeBehindGate(bob, make<Marks>(ids, Ids{now()})), "");

    EXPECT_EQ(bobsReadTime(ids[0]), 0);
}

TEST_F(ReadMarks, aLongListLetsOthersGoFirstAndIsDoneWhenItIsAnswered)
{
    disconnectAll();
    const Ids ids = storeMany(2000, roomId);
    Ids withUnknownIds(200'000);
    // The 2000 stored ids come first, then 198'000 unknown ones, which together make one critical
    // log entry.
    std::iota(withUnknownIds.begin(), withUnknownIds.end(), ids.first());
    TestClient& client = logIn(bob);
    m_log.take();

    client.send(make<Marks>(withUnknownIds, Ids()));
    ASSERT_TRUE(waitUntil([&] { return bobsReadTime(ids.first()) != 0; }));
    EXPECT_EQ(bobsReadTime(ids.last()), 0);

    client.waitFor<SetTextMessagesReadTimestampsResponse>();
    EXPECT_TRUE(hasBobReadAll(ids));
    // One event for each marked message; the answer itself has been taken out by waitFor.
    EXPECT_EQ(std::ssize(client.inbox()), ids.size());
    EXPECT_EQ(m_log.take(QtCriticalMsg).size(), 1);
}

TEST_F(ReadMarks, manyLongListsHoldBackTheirSenderAndAreAllAnswered)
{
    disconnectAll();
    const Ids ids = storeMany(2000, roomId);
    TestClient& client = logIn(bob);
    int takenBeforeAnyWasDone = 0;
    // Ends the connection before the locals that its lambda refers to are gone.
    QObject scope;
    QObject::connect(server(), &TarnelServer::networkMessage, &scope, [&](const NetworkMessage& message) {
        // Counts the lists taken while the last id is still unread, that is, before the first list
        // is done.
        takenBeforeAnyWasDone += message.as<Marks>() && bobsReadTime(ids.last()) == 0;
    });

    constexpr int Count = 12;
    for (int i = 0; i < Count; ++i)
        client.send(make<Marks>(ids, Ids()));
    for (int i = 0; i < Count; ++i)
        client.waitFor<SetTextMessagesReadTimestampsResponse>();

    EXPECT_LE(takenBeforeAnyWasDone, 4);
}

} // namespace
