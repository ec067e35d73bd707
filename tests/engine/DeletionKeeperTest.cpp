// What others do to a thing between two steps of its deletion.
#include "engine/deletion/DeletionKeeper.h"
#include "EngineFixture.h"
#include "storage/LocalDataItemDao.h"
#include "support/Wait.h"

#include <QTimer>

namespace {

constexpr qint64 AnyTime = std::numeric_limits<qint64>::max();

class DeletionKeeperTest : public EngineFixture
{
protected:
    void SetUp() override { runPendingEvents(); } // it finds nothing that was interrupted

    DeletionKeeper* keeper() const { return engine->deletionKeeper(); }
    DeletionKeeper::Report report()
    {
        return [this, call = m_call] { isReported = true; };
    }

    // Calls it once, as soon as a part of the messages has gone.
    void onceMessagesGo(const std::function<void()>& action)
    {
        const auto isCalled = std::make_shared<bool>(false);
        QObject::connect(engine.get(), &Engine::engineEvent, [=](const EngineEvent& event) {
            visit(event, [&](const ChatHistoryClearedEngineEvent&) {
                if (!std::exchange(*isCalled, true))
                    action();
            });
        });
    }

    void addThreads(int count)
    {
        for (int i = 0; i < count; ++i)
            engine.addReply(bob, engine.addMessage(ann, room));
    }

    QStringList messagesLeft() const
    {
        return engine.query("SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE ORDER BY 1");
    }
    QStringList ordersLeft() const { return engine.query("SELECT DATA_TYPE FROM LOCAL_DATA_ITEM"); }
    bool isAllDone() const
    {
        return waitUntil([&] { return ordersLeft().isEmpty(); });
    }

    // As on a full disk.
    void breakDatabase() const
    {
        engine.query(
            "CREATE TRIGGER FAIL BEFORE DELETE ON TEXT_MESSAGE BEGIN SELECT RAISE(ROLLBACK, 'full'); END");
    }
    void mendDatabase() const { engine.query("DROP TRIGGER FAIL"); }

    // True once the report has been called, or dropped without that.
    bool isAnswered() const { return isReported || m_call.use_count() == 1; }

    bool isReported = false;

private:
    const std::shared_ptr<int> m_call = std::make_shared<int>();
};

using InterruptedDeletionTest = EngineFixture;

} // namespace

TEST_F(DeletionKeeperTest, aHistoryIsClearedOfWhatWasThereWhenTheOrderWasGiven)
{
    addThreads(600);
    const TextMessage first = engine.messages()->findTextMessageByTextMessageId(1);
    keeper()->clearHistory(room.m_roomId, {0, AnyTime});
    const TextMessage later = engine.addMessage(ann, room);
    TextMessage muchLater;
    onceMessagesGo([&] { muchLater = engine.addMessage(ann, room); });
    engine.addReply(bob, first);

    ASSERT_TRUE(isAllDone());
    EXPECT_EQ(messagesLeft(), (QStringList{QString::number(later.m_textMessageId),
                                           QString::number(muchLater.m_textMessageId)}));
}

TEST_F(InterruptedDeletionTest, ofAnEarlierVersionSparesWhatComesFromNowOn)
{
    engine.addMessage(ann, room);
    ArgList args;
    args.appendInt64List({room.m_roomId, 0, AnyTime});
    engine.storage()->localDataItemDao()->insertOrReplaceLocalDataItem(
        LocalDataItem::of(1, LocalDataItemDataType::HistoryToClear, args.data()));

    runPendingEvents(); // the engine has just been made
    engine.addMessage(ann, room);
    ASSERT_TRUE(waitUntil([&] { return engine.query("SELECT * FROM LOCAL_DATA_ITEM").isEmpty(); }));
    EXPECT_EQ(engine.messages()->textMessageCount(), 1);
}

TEST_F(DeletionKeeperTest, aFullDiskDelaysWhatHasBegun)
{
    addThreads(RoomEngine::MessagesPerStep);
    onceMessagesGo([&] { QTimer::singleShot(0, engine.get(), [&] { breakDatabase(); }); });

    keeper()->deleteRoom(room.m_roomId, report());
    ASSERT_TRUE(waitUntil([&] { return isAnswered(); }));
    EXPECT_TRUE(isReported);
    EXPECT_FALSE(messagesLeft().isEmpty());

    mendDatabase();
    ASSERT_TRUE(isAllDone());
    EXPECT_TRUE(engine.rooms()->findRoomByRoomId(room.m_roomId).isNull());
    EXPECT_EQ(messagesLeft(), QStringList());
}

TEST_F(DeletionKeeperTest, aFullDiskPreventsWhatHasNotBegun)
{
    addThreads(RoomEngine::MessagesPerStep / 2 + 1);
    const QStringList rowsBefore = storedRows();
    while (!engine.storage()->textMessageDao()->preloadRooms()) {
    }
    breakDatabase();
    keeper()->deleteRoom(room.m_roomId, report());
    ASSERT_TRUE(waitUntil([&] { return isAnswered(); }));
    EXPECT_FALSE(isReported);

    mendDatabase();
    runPendingEvents();
    EXPECT_EQ(ordersLeft(), QStringList());
    EXPECT_TRUE(storedRows() == rowsBefore);
}

TEST_F(DeletionKeeperTest, nothingIsPromisedWhileTheOrderCannotBeReadAgain)
{
    addThreads(RoomEngine::MessagesPerStep / 2 + 1);
    while (!engine.storage()->textMessageDao()->preloadRooms()) {
    }
    breakDatabase();
    keeper()->deleteRoom(room.m_roomId, report());
    engine.query("ALTER TABLE LOCAL_DATA_ITEM RENAME TO HIDDEN");
    ASSERT_TRUE(waitUntil([&] { return log.contains("SQL logic error"); }));

    engine.query("ALTER TABLE HIDDEN RENAME TO LOCAL_DATA_ITEM");
    ASSERT_TRUE(waitUntil([&] { return isAnswered(); }));
    EXPECT_FALSE(isReported);
}

TEST_F(DeletionKeeperTest, twoOrdersAboutTheSameThingBothEnd)
{
    addThreads(RoomEngine::MessagesPerStep);
    keeper()->clearHistory(room.m_roomId, {0, AnyTime});
    int reportCount = 0;
    const auto count = [&] { ++reportCount; };
    onceMessagesGo([&] { keeper()->deleteRoom(room.m_roomId, count); });
    keeper()->deleteRoom(room.m_roomId, count);

    ASSERT_TRUE(isAllDone());
    EXPECT_TRUE(waitUntil([&] { return reportCount == 2; }));
    EXPECT_EQ(messagesLeft(), QStringList());
}

TEST_F(DeletionKeeperTest, aDiscussionGoesWithTheRepliesThatComeMeanwhile)
{
    const TextMessage top = engine.addMessage(ann, room);
    for (int i = 0; i < 5000; ++i)
        engine.addReply(bob, top);
    const TextMessage other = engine.addMessage(ann, room);
    keeper()->deleteTextMessage(top.m_textMessageId, report());
    ASSERT_FALSE(engine.messages()->findTextMessageByTextMessageId(top.m_textMessageId).isNull());
    engine.addReply(bob, top);

    ASSERT_TRUE(waitUntil([&] { return isReported; }));
    EXPECT_EQ(messagesLeft(), QStringList{QString::number(other.m_textMessageId)});
    EXPECT_EQ(ordersLeft(), QStringList());
}

TEST_F(DeletionKeeperTest, aUserLeavesThousandsOfRoomsInSlices)
{
    constexpr int RoomCount = 4000;
    for (int i = 0; i < RoomCount; ++i)
        addRoom(engine.storage(), {cat}, i % 2 ? RoomType::Public : RoomType::Private);
    bool hasBegun = false;
    qsizetype countBetweenSlices = 0;
    QObject::connect(engine.get(), &Engine::engineEvent, engine.get(), [&](const EngineEvent& event) {
        visit(event, [&](const UserToRoomRelationDeletedEngineEvent&) {
            if (!std::exchange(hasBegun, true)) {
                QTimer::singleShot(0, engine.get(), [&] {
                    countBetweenSlices = engine.memberships()->roomIdsByUserId(cat.m_userId).size();
                });
            }
        });
    });

    User condemned = cat;
    condemned.m_status = UserStatus::DeletionInProgress;
    ASSERT_TRUE(engine.users()->updateUser(condemned));
    ASSERT_TRUE(waitUntil([&] { return engine.users()->findUserByUserId(cat.m_userId).isNull(); }));
    EXPECT_GT(countBetweenSlices, 0);
    EXPECT_LT(countBetweenSlices, RoomCount);
    EXPECT_TRUE(engine.memberships()->roomIdsByUserId(cat.m_userId).isEmpty());
}

TEST_F(DeletionKeeperTest, aUserGoesWithWholeThreadsAndCannotBeReprievedHalfway)
{
    addThreads(300);
    engine.addMessage(cat, engine.addPrivateRoom(ann, cat));
    const TextMessage bobs = engine.addMessage(bob, room);
    User condemned = ann;
    condemned.m_status = UserStatus::DeletionInProgress;
    bool isReprieved = true;
    onceMessagesGo([&] { isReprieved = engine.users()->updateUser(ann); });

    ASSERT_TRUE(engine.users()->updateUser(condemned));
    ASSERT_TRUE(waitUntil([&] { return engine.users()->findUserByUserId(ann.m_userId).isNull(); }));
    EXPECT_FALSE(isReprieved);
    EXPECT_EQ(messagesLeft(), QStringList{QString::number(bobs.m_textMessageId)});
}

TEST_F(DeletionKeeperTest, aUserWithALongDiscussionGoesInStepsToo)
{
    const TextMessage top = engine.addMessage(ann, room);
    for (int i = 0; i < 2 * RoomEngine::MessagesPerStep; ++i)
        engine.addReply(bob, top);
    qint64 countAfterFirstStep = 0;
    onceMessagesGo([&] { countAfterFirstStep = engine.messages()->textMessageCount(); });

    User condemned = ann;
    condemned.m_status = UserStatus::DeletionInProgress;
    ASSERT_TRUE(engine.users()->updateUser(condemned));
    ASSERT_TRUE(waitUntil([&] { return engine.users()->findUserByUserId(ann.m_userId).isNull(); }));
    EXPECT_GE(countAfterFirstStep, RoomEngine::MessagesPerStep);
    EXPECT_EQ(messagesLeft(), QStringList());
}

TEST_F(DeletionKeeperTest, aUserLeavesNoReplyThatComesWhileHeIsBeingDeleted)
{
    const TextMessage lonely = engine.addMessage(ann, room);
    const Room laterRoom = engine.addRoom({ann, bob});
    engine.addReply(bob, engine.addMessage(ann, laterRoom));
    onceMessagesGo([&] {
        QTimer::singleShot(0, engine.get(), [&] {
            if (!engine.messages()->findTextMessageByTextMessageId(lonely.m_textMessageId).isNull())
                engine.addReply(bob, lonely);
        });
    });

    User condemned = ann;
    condemned.m_status = UserStatus::DeletionInProgress;
    ASSERT_TRUE(engine.users()->updateUser(condemned));
    ASSERT_TRUE(waitUntil([&] { return engine.users()->findUserByUserId(ann.m_userId).isNull(); }));
    EXPECT_EQ(messagesLeft(), QStringList());
}
