// What others do to a thing between two steps of its deletion.
#include "engine/deletion/DeletionKeeper.h"
#include "EngineFixture.h"
#include "storage/LocalDataItemDao.h"
#include "support/Wait.h"
#include "tasks/LongWorkScheduler.h"

#include <QThread>
#include <QTimer>

namespace {

// As the upper end of a time range it excludes no message for being too new.
constexpr qint64 AnyTime = std::numeric_limits<qint64>::max();

class DeletionKeeperTest : public EngineFixture
{
protected:
    // Lets the engine finish its start before a test gives orders. InterruptedDeletionTest leaves
    // this out, so that its tests can first store what an interrupted run would have left.
    void SetUp() override { runPendingEvents(); } // it finds nothing that was interrupted

    DeletionKeeper* keeper() const { return engine->deletionKeeper(); }
    DeletionKeeper::Report report()
    {
        // The captured copy of m_call looks idle but is what isAnswered counts: when the keeper
        // drops the report without calling it, the count falls back to 1. Before report() is
        // called the count is 1 as well, so isAnswered means something only afterwards.
        return [this, call = m_call] { isReported = true; };
    }

    // A user's deletion is not ordered from the keeper directly; storing this status is what sets
    // it off.
    void condemn(const User& user) const
    {
        User condemned = user;
        condemned.m_status = UserStatus::DeletionInProgress;
        ASSERT_TRUE(engine.users()->updateUser(condemned));
    }
    bool isGone(const User& user) const
    {
        return waitUntil([&] { return engine.users()->findUserByUserId(user.m_userId).isNull(); });
    }

    // Calls it once, as soon as a part of the messages has gone.
    void onceMessagesGo(const std::function<void()>& action)
    {
        // The connection lasts longer than this call, so the lambda keeps its own copies of the
        // action and of the pointer to the flag. The flag is set before the action runs, so an
        // event caused by the action cannot call it again. Tests with many files rely on this
        // event coming also after a step that has taken only files.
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
        // Each thread is two messages, one by ann and a reply by bob, so a count of n adds 2n
        // messages.
        for (int i = 0; i < count; ++i)
            engine.addReply(bob, engine.addMessage(ann, room));
    }

    // More than go in one step.
    QList<qint64> addVeryManyFiles(const TextMessage& message) const
    {
        QList<qint64> ids;
        // Ends at 2 * AttachmentsPerStep + 1 files, one more than two full steps can take.
        while (ids.size() <= 2 * RoomEngine::AttachmentsPerStep)
            ids.append(addAttachment(engine.storage(), message).m_attachmentId);
        return ids;
    }

    // These three ask the tables themselves, so a row left behind is seen even if the engine's own
    // methods no longer return it.
    QStringList filesLeft() const { return engine.query("SELECT ATTACHMENT_ID FROM ATTACHMENT"); }
    QStringList messagesLeft() const
    {
        return engine.query("SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE ORDER BY 1");
    }
    QStringList ordersLeft() const { return engine.query("SELECT DATA_TYPE FROM LOCAL_DATA_ITEM"); }
    bool isAllDone() const
    {
        // An order stays in its table until it has been carried out or withdrawn. The deletion of
        // a user is not waited for here but through isGone.
        return waitUntil([&] { return ordersLeft().isEmpty(); });
    }

    // As on a full disk.
    void breakDatabase() const
    {
        // In SQLite, RAISE(ROLLBACK) undoes the whole transaction, not just the failing statement.
        // Only deleting messages fails; other tables can still be written.
        engine.query(
            "CREATE TRIGGER FAIL BEFORE DELETE ON TEXT_MESSAGE BEGIN SELECT RAISE(ROLLBACK, 'full'); END");
    }
    void mendDatabase() const { engine.query("DROP TRIGGER FAIL"); }

    // True once the report has been called, or dropped without that.
    bool isAnswered() const { return isReported || m_call.use_count() == 1; }

    bool isReported = false;

private:
    // Never read for its value: only the number of its owners matters, this member and the reports
    // still held elsewhere.
    const std::shared_ptr<int> m_call = std::make_shared<int>();
};

using InterruptedDeletionTest = EngineFixture;

} // namespace

TEST_F(DeletionKeeperTest, aHistoryIsClearedOfWhatWasThereWhenTheOrderWasGiven)
{
    addThreads(600);
    const TextMessage first = engine.messages()->findTextMessageByTextMessageId(1);
    // The range would cover the two later messages as well. They stay because the order is bound
    // to what existed when it was given, not to the time range alone.
    keeper()->clearHistory(room.m_roomId, {0, AnyTime});
    const TextMessage later = engine.addMessage(ann, room);
    TextMessage muchLater;
    onceMessagesGo([&] { muchLater = engine.addMessage(ann, room); });
    // This reply is also written after the order, but it belongs to a thread that is being cleared
    // and goes with it.
    engine.addReply(bob, first);

    ASSERT_TRUE(isAllDone());
    EXPECT_EQ(messagesLeft(), (QStringList{QString::number(later.m_textMessageId),
                                           QString::number(muchLater.m_textMessageId)}));
}

TEST_F(DeletionKeeperTest, aHistoryIsClearedOnceHoweverOftenThatIsOrdered)
{
    constexpr int OrderCount = 60; // on a slow machine one clearing has more than 20 steps
    // Gives twice MessagesPerStep messages, hence at least two steps for one clearing. If each of
    // the 60 orders cleared for itself with at least one event, the count would reach 60.
    addThreads(RoomEngine::MessagesPerStep);
    int stepCount = 0;
    QObject::connect(engine.get(), &Engine::engineEvent, [&](const EngineEvent& event) {
        visit(event, [&](const ChatHistoryClearedEngineEvent&) { ++stepCount; });
    });
    for (int i = 0; i < OrderCount; ++i)
        keeper()->clearHistory(room.m_roomId, {0, AnyTime});

    ASSERT_TRUE(isAllDone());
    EXPECT_EQ(messagesLeft(), QStringList());
    EXPECT_LT(stepCount, OrderCount);
}

TEST_F(InterruptedDeletionTest, ofAnEarlierVersionSparesWhatComesFromNowOn)
{
    engine.addMessage(ann, room);
    ArgList args;
    // The stored order holds just the room and the range, with nothing about which messages
    // existed when it was given. The limit can therefore only be drawn when the engine takes the
    // order up.
    args.appendInt64List({room.m_roomId, 0, AnyTime});
    engine.storage()->localDataItemDao()->insertOrReplaceLocalDataItem(
        LocalDataItem::of(1, LocalDataItemDataType::HistoryToClear, args.data()));

    // Has to come between the two messages: here the engine finds the order, so the first message
    // falls under it and the second does not.
    runPendingEvents(); // the engine has just been made
    engine.addMessage(ann, room);
    ASSERT_TRUE(waitUntil([&] { return engine.query("SELECT * FROM LOCAL_DATA_ITEM").isEmpty(); }));
    EXPECT_EQ(engine.messages()->textMessageCount(), 1);
}

TEST_F(DeletionKeeperTest, aFullDiskDelaysWhatHasBegun)
{
    addThreads(RoomEngine::MessagesPerStep);
    // The timer lets the running step end first. Breaking the database inside the event would hit
    // that step instead of the next one.
    onceMessagesGo([&] { QTimer::singleShot(0, engine.get(), [&] { breakDatabase(); }); });

    keeper()->deleteRoom(room.m_roomId, report());
    // Waiting for an answer of either kind ends the wait also if the report is dropped. It must be
    // called although messages are left: once a step has succeeded, the deletion will be
    // completed.
    ASSERT_TRUE(waitUntil([&] { return isAnswered(); }));
    EXPECT_TRUE(isReported);
    EXPECT_FALSE(messagesLeft().isEmpty());

    mendDatabase();
    // No new order is given after the repair, so the keeper has to try again by itself.
    ASSERT_TRUE(isAllDone());
    EXPECT_TRUE(engine.rooms()->findRoomByRoomId(room.m_roomId).isNull());
    EXPECT_EQ(messagesLeft(), QStringList());
}

TEST_F(DeletionKeeperTest, aFullDiskPreventsWhatHasNotBegun)
{
    // Half a step of threads plus one is more messages than one step takes: with 100 per step, 51
    // threads make 102 messages.
    addThreads(RoomEngine::MessagesPerStep / 2 + 1);
    const QStringList rowsBefore = storedRows();
    // Called until it returns true, as a single call may leave some of the work undone.
    while (!engine.storage()->textMessageDao()->preloadRooms()) {
    }
    // Broken before the order is given, so that the very first step fails. The report is then
    // dropped uncalled and the order withdrawn, and the repair must not bring the deletion back to
    // life.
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
    // The order has been stored but not yet carried out. While its table is hidden, the keeper
    // cannot find out what became of it, so it must answer only after the table is back; the
    // trigger still stands, so the answer is a dropped report.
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
    // The room is thus ordered away twice, once right after the clearing was ordered and once from
    // within its first step. Neither report may be lost because the other order did the work.
    onceMessagesGo([&] { keeper()->deleteRoom(room.m_roomId, count); });
    keeper()->deleteRoom(room.m_roomId, count);

    ASSERT_TRUE(isAllDone());
    // Waited for separately, since the orders may be gone before the last report is called.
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
    // The call itself deletes nothing yet, so the next reply really does arrive during the
    // deletion. Unlike a new message after the clearing of a history, it goes with its thread.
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
            // The first departure starts a timer of 0 ms, which fires only when the event loop
            // gets its turn, that is between two slices. If everything went in one go, it would
            // count 0 rooms; the same value remains if it does not fire at all.
            if (!std::exchange(hasBegun, true)) {
                QTimer::singleShot(0, engine.get(), [&] {
                    countBetweenSlices = engine.memberships()->roomIdsByUserId(cat.m_userId).size();
                });
            }
        });
    });

    condemn(cat);
    ASSERT_TRUE(isGone(cat));
    EXPECT_GT(countBetweenSlices, 0);
    EXPECT_LT(countBetweenSlices, RoomCount);
    EXPECT_TRUE(engine.memberships()->roomIdsByUserId(cat.m_userId).isEmpty());
}

TEST_F(DeletionKeeperTest, manyLeaveARoomInSlicesAndAllHearOfItsEnd)
{
    FlatSet<qint64> memberIds;
    QList<User> members;
    for (int i = 0; i < 1000; ++i) {
        members.append(addUser(engine.storage(), QString("member%1").arg(i)));
        memberIds.insert(members.last().m_userId);
    }
    const Room large = addRoom(engine.storage(), members);
    bool hasBegun = false;
    qsizetype countBetweenSlices = 0;
    FlatSet<qint64> usersToNotify;
    const auto joinBetweenSlices = [&] {
        countBetweenSlices = engine.memberships()->userIdsByRoomId(large.m_roomId).size();
        // Joins after others have already left, so this member must be removed and notified too.
        engine.addMember(cat, large);
    };
    QObject::connect(engine.get(), &Engine::engineEvent, engine.get(), [&](const EngineEvent& event) {
        visit(
            event,
            [&](const UserToRoomRelationDeletedEngineEvent&) {
                if (!std::exchange(hasBegun, true)) {
                    QTimer::singleShot(0, engine.get(), joinBetweenSlices);
                    // Uses up the time of the slice at its first departure, so that members are
                    // left for another slice however fast the machine is. The timer is already set
                    // and fires in between.
                    QThread::msleep(LongWorkScheduler::WritingMs); // which ends the slice
                }
            },
            [&](const RoomDeletedEngineEvent& deletion) { usersToNotify = deletion.usersToNotify(); });
    });

    keeper()->deleteRoom(large.m_roomId, report());
    ASSERT_TRUE(waitUntil([&] { return isReported; }));
    EXPECT_GT(countBetweenSlices, 0);
    EXPECT_LT(countBetweenSlices, members.size());
    EXPECT_TRUE(engine.rooms()->findRoomByRoomId(large.m_roomId).isNull());
    EXPECT_TRUE(engine.memberships()->userIdsByRoomId(large.m_roomId).isEmpty());
    // The event comes at the end, when nobody is a member any more, yet it must name all 1000 who
    // left in earlier slices and cat, who came late.
    EXPECT_EQ(usersToNotify, memberIds.unite({cat.m_userId}));
}

TEST_F(DeletionKeeperTest, aUserTakesHisOwnMessagesAloneAndCannotBeReprievedHalfway)
{
    const TextMessage question = engine.addMessage(ann, room);
    const TextMessage answer = engine.addReply(bob, question);
    const Attachment bobsFile = engine.addAttachment(answer);
    engine.addAttachment(engine.addReply(ann, answer));
    const TextMessage bobs = engine.addMessage(bob, room);
    const TextMessage cats = engine.addReply(cat, engine.addReply(ann, bobs));
    // Cat's message is not among the expected ones: a private room goes with ann, including what
    // the other has written there.
    engine.addMessage(cat, engine.addPrivateRoom(ann, cat));
    const QStringList expected{QString::number(answer.m_textMessageId), QString::number(bobs.m_textMessageId),
                               QString::number(cats.m_textMessageId)};
    // The six are the messages just added to the room, bob's own included; the one in the private
    // room does not count.
    ASSERT_EQ(engine.messages()->unreadTextMessageCount(bob.m_userId, room.m_roomId), 6);

    // Starts as true, so the test fails also if the action is not called. ann is the fixture's
    // copy without the deletion status, and storing it halfway must be refused.
    bool isReprieved = true;
    onceMessagesGo([&] { isReprieved = engine.users()->updateUser(ann); });
    condemn(ann);
    ASSERT_TRUE(isGone(ann));

    EXPECT_FALSE(isReprieved);
    EXPECT_EQ(messagesLeft(), expected);
    EXPECT_EQ(filesLeft(), QStringList{QString::number(bobsFile.m_attachmentId)});
    const auto thread = [&] {
        // The question is gone, but its id still leads to bob's answer.
        return engine.messages()->nextTextMessagesInRoom(room.m_roomId, question.m_textMessageId, 0, -1);
    };
    EXPECT_EQ(thread(), TextMessageSet(answer));
    EXPECT_EQ(engine.messages()->unreadTextMessageCount(bob.m_userId, room.m_roomId), 1);
    // Without the cache the same answers must come from the database, which shows that the cached
    // thread and count were kept in step with it.
    engine->clearStorageCache();
    EXPECT_EQ(thread(), TextMessageSet(answer));
    EXPECT_EQ(engine.messages()->unreadTextMessageCount(bob.m_userId, room.m_roomId), 1);
}

TEST_F(DeletionKeeperTest, aUserGoesInStepsWithAllThatHeWritesMeanwhileButNotWithWhatOthersDo)
{
    const TextMessage top = engine.addMessage(ann, room);
    // With the first and the last message this makes 2 * MessagesPerStep + 2, so at least one full
    // step must be left after the first.
    for (int i = 0; i < 2 * RoomEngine::MessagesPerStep; ++i)
        engine.addReply(ann, top);
    const TextMessage last = engine.addMessage(ann, room);
    qint64 countAfterFirstStep = 0;
    TextMessage bobs;
    onceMessagesGo([&] {
        countAfterFirstStep = engine.messages()->textMessageCount();
        // What ann writes now goes with her, and so does the file added to her older message
        // below. Only bob's reply stays, although the message it answers goes.
        engine.addAttachment(engine.addMessage(ann, room));
        bobs = engine.addReply(bob, last);
        engine.addAttachment(last);
    });

    condemn(ann);
    ASSERT_TRUE(isGone(ann));
    EXPECT_GE(countAfterFirstStep, RoomEngine::MessagesPerStep);
    EXPECT_EQ(messagesLeft(), QStringList{QString::number(bobs.m_textMessageId)});
    EXPECT_EQ(filesLeft(), QStringList());
}

TEST_F(DeletionKeeperTest, aUserIsDeletedAlsoIfTheDatabaseCannotBeReadWhenHisTimeHasCome)
{
    condemn(ann);
    engine.query("ALTER TABLE USER RENAME TO HIDDEN");
    // With the user still in the cache, the keeper would not notice that the table cannot be read.
    engine->clearStorageCache();
    ASSERT_TRUE(waitUntil([&] { return log.contains("SQL logic error"); }));

    engine.query("ALTER TABLE HIDDEN RENAME TO USER");
    EXPECT_TRUE(isGone(ann));
}

TEST_F(InterruptedDeletionTest, ofAUserSparesWhatOthersWroteAlsoIfAnEarlierVersionHasBegunIt)
{
    // Made but not stored: it stands for a message of ann's that was deleted before the
    // interruption, so bob's reply answers something that no longer exists.
    const TextMessage deleted = makeMessage(1000, ann.m_userId, room.m_roomId);
    const TextMessage bobs = engine.addReply(bob, deleted);
    engine.addReply(ann, bobs);
    const TextMessage later = engine.addReply(bob, engine.addMessage(ann, room));
    User condemned = ann;
    condemned.m_status = UserStatus::DeletionInProgress;
    // Written to storage past the engine, so the status is found at the start instead of setting
    // off a deletion here.
    engine.storage()->userDao()->insertOrReplaceUser(condemned);

    runPendingEvents(); // the engine has just been made
    ASSERT_TRUE(waitUntil([&] { return engine.users()->findUserByUserId(ann.m_userId).isNull(); }));
    EXPECT_EQ(engine.messages()->textMessageIdToLastModifiedMap(room.m_roomId).keys(),
              (QList<qint64>{bobs.m_textMessageId, later.m_textMessageId}));
}

TEST_F(DeletionKeeperTest, veryManyFilesGoInStepsWhicheverDeletionTakesThem)
{
    // The user's deletion has to stay last, as each pass needs ann to write its message. The empty
    // reports show that an order may come without one.
    const std::function<void(const TextMessage&)> deletions[] = {
        [&](const TextMessage& message) { keeper()->deleteTextMessage(message.m_textMessageId, {}); },
        [&](const TextMessage& message) {
            keeper()->clearHistory(message.m_roomId, {0, AnyTime});
        },
        [&](const TextMessage& message) { keeper()->deleteRoom(message.m_roomId, {}); },
        [&](const TextMessage&) { condemn(ann); },
    };
    for (const auto& deletion : deletions) {
        SCOPED_TRACE(&deletion - deletions);
        const TextMessage message = engine.addMessage(ann, engine.addRoom({ann, bob}));
        const QList<qint64> fileIds = addVeryManyFiles(message);
        addTransferTasks(engine.attachments()->findAttachmentByAttachmentId(fileIds.last()));
        // Shared, because the connection made in this pass still exists in later ones.
        const auto countAfterFirstStep = std::make_shared<qsizetype>(0);
        onceMessagesGo([=, this] { *countAfterFirstStep = engine.attachments()->attachmentCount(); });

        deletion(message);
        ASSERT_TRUE(waitUntil([&] { return messagesLeft().isEmpty() && ordersLeft().isEmpty(); }));
        // Of 2 * AttachmentsPerStep + 1 files at least AttachmentsPerStep are left, so the first
        // step took no more than one file beyond its share.
        EXPECT_GE(*countAfterFirstStep, RoomEngine::AttachmentsPerStep);
        EXPECT_EQ(filesLeft(), QStringList());
    }
}

TEST_F(DeletionKeeperTest, aMessageTakesTheFilesThatComeMeanwhileAndSparesThoseThatLeave)
{
    const TextMessage message = engine.addMessage(ann, room);
    const TextMessage other = engine.addMessage(ann, room);
    // The last file added is still there after the first step, so it can be moved away in time.
    // The file added to the message in the same break has to go with it.
    const qint64 movedId = addVeryManyFiles(message).last();
    onceMessagesGo([&] {
        engine.addAttachment(message);
        engine.attachments()->moveAttachmentToAnotherTextMessage(movedId, other.m_textMessageId);
    });

    keeper()->deleteTextMessage(message.m_textMessageId, report());
    EXPECT_FALSE(isReported);
    ASSERT_TRUE(waitUntil([&] { return isReported; }));
    EXPECT_EQ(filesLeft(), QStringList{QString::number(movedId)});
    EXPECT_EQ(messagesLeft(), QStringList{QString::number(other.m_textMessageId)});
    EXPECT_EQ(events.last<TextMessageDeletedEngineEvent>().textMessage(), message);
}

TEST_F(DeletionKeeperTest, aMessageOfManyFilesMayBeDeletedTwiceAndItsRoomToo)
{
    const TextMessage message = engine.addMessage(ann, room);
    addVeryManyFiles(message);
    int reportCount = 0;
    const auto count = [&] { ++reportCount; };
    // Both orders arrive while the first is being carried out: the same message again, then the
    // room around it. Each of the three reports must be called, whichever order removes the files.
    onceMessagesGo([&] {
        keeper()->deleteTextMessage(message.m_textMessageId, count);
        keeper()->deleteRoom(room.m_roomId, count);
    });
    keeper()->deleteTextMessage(message.m_textMessageId, count);

    ASSERT_TRUE(waitUntil([&] { return reportCount == 3; }));
    EXPECT_EQ(filesLeft() + messagesLeft() + ordersLeft(), QStringList());
    EXPECT_TRUE(engine.rooms()->findRoomByRoomId(room.m_roomId).isNull());
}

TEST_F(InterruptedDeletionTest, ofAMessageWithManyFilesGoesOnAfterTheStart)
{
    const TextMessage message = engine.addMessage(ann, room);
    // Stored past the engine, enough files for at least two steps.
    for (int i = 0; i < 2 * RoomEngine::AttachmentsPerStep; ++i)
        addAttachment(engine.storage(), message);
    ArgList args;
    args.appendInt64List({message.m_textMessageId});
    // Stands for an order that an earlier run had stored but not finished. The message is still
    // there, so the engine has to take its files and then the message itself.
    engine.storage()->localDataItemDao()->insertOrReplaceLocalDataItem(
        LocalDataItem::of(1, LocalDataItemDataType::TextMessageToDelete, args.data()));

    runPendingEvents(); // the engine has just been made
    ASSERT_TRUE(waitUntil([&] { return engine.query("SELECT * FROM LOCAL_DATA_ITEM").isEmpty(); }));
    EXPECT_EQ(engine.messages()->textMessageCount(), 0);
    EXPECT_EQ(engine.attachments()->attachmentCount(), 0);
}
