#include "EngineFixture.h"
#include "engine/messages/TextMessageUtil.h"

#include <QDateTime>

namespace {

struct TextMessageEngineTest : EngineFixture
{
    TextMessage post(qint64 userId, qint64 roomId, const TextMessageProperties& properties = {})
    {
        return messages->createTextMessage(userId, roomId, 0, TextMessageType::Issue,
                                           TextMarkupType::TextPlain, "Text", properties);
    }

    TextMessage stored(qint64 id) const { return messages->findTextMessageByTextMessageId(id); }

    TextMessageEngine* messages = engine.messages();
};

} // namespace

TEST_F(TextMessageEngineTest, aNewMessageIsReadByItsSenderAloneAndHasNoReactions)
{
    TextMessageProperties expected;
    expected.m_issueAssignees = {2};
    TextMessageProperties sent = expected;
    sent.m_lastEditedUtcMillis = 5;
    sent.m_textMessageReadTimestamps.insert(2, 5);
    sent.m_textMessageUserReactions.toggleUserReaction(2, "+");
    const qint64 start = QDateTime::currentMSecsSinceEpoch();

    const TextMessage message = post(1, 1, sent);

    EXPECT_EQ(stored(1), message);
    const qint64 now = message.m_createdUtcMillis;
    expected.m_lastEditedUtcMillis = now;
    expected.m_textMessageReadTimestamps.insert(1, now);
    EXPECT_GE(now, start);
    EXPECT_EQ(message, TextMessage::of(1, 1, 1, 0, TextMessageType::Issue, TextMarkupType::TextPlain, "Text",
                                       expected, now, now));
    EXPECT_EQ(events.take(), QStringList{"TextMessagesCreated 1"});
    EXPECT_EQ(events.last<TextMessagesCreatedEngineEvent>().textMessages().first(), message);
    EXPECT_TRUE(events.last<TextMessagesCreatedEngineEvent>().isNewlyCreated());
    EXPECT_EQ(messages->unreadTextMessagesSummaryByUserId(1).unreadTextMessageIdsInAllRooms(), Ids());
    EXPECT_EQ(messages->unreadTextMessagesSummaryByUserId(2).unreadTextMessageIdsInAllRooms(), Ids{1});
}

TEST_F(TextMessageEngineTest, aRefusedCreationGivesNoMessageAndUsesUpItsId)
{
    log.take();

    EXPECT_TRUE(post(1, 9).isNull());

    EXPECT_EQ(log.take(), (QStringList{"Room not found by roomId=9.", "doCreateTextMessage failed"}));
    EXPECT_TRUE(stored(1).isNull());
    EXPECT_EQ(post(1, 1).m_textMessageId, 2);
}

TEST_F(TextMessageEngineTest, aReplyToAMessageOfAnotherRoomNeitherReachesItNorIsReachedByIt)
{
    const TextMessage foreign = engine.addMessage(ann, room);
    const Room catsRoom = engine.addRoom({cat});
    messages->discussionChartByRoomId(catsRoom.m_roomId); // from here on the cache keeps it in step
    ASSERT_TRUE(messages->createTextMessage(makeMessage(messages->nextTextMessageId(), 3, 2, "Re", 1)));
    engine.addMessage(cat, catsRoom);

    EXPECT_EQ(messages->discussionTextMessageIdsByTopLevelTextMessageId(1), Ids());
    EXPECT_EQ(messages->nextTextMessagesInRoom(1, 1, 0, -1).textMessageIds(), Ids());
    EXPECT_EQ(messages->nextTextMessagesInRoom(2, 0, 0, -1).textMessageIds(), Ids{3});

    engine.rooms()->clearChatHistory(2, {0, 1'000'000});
    EXPECT_EQ(stored(1), foreign);
    EXPECT_TRUE(stored(2).isNull());
    EXPECT_TRUE(stored(3).isNull());

    ASSERT_TRUE(messages->createTextMessage(makeMessage(messages->nextTextMessageId(), 3, 2, "Re", 1)));
    messages->deleteTextMessageByTextMessageId(1);
    EXPECT_FALSE(stored(4).isNull());
}

TEST_F(TextMessageEngineTest, refusesBeforeItWrites)
{
    engine.addReply(bob, engine.addMessage(ann, room));

    expectRefused([&] { return messages->createTextMessage(makeMessage(1, 2, 1)); },
                  "TextMessage already exists with textMessageId=1.");
    expectRefused([&] { return messages->createTextMessage(makeMessage(7, 9, 1)); },
                  "User not found by userId=9.");
    expectRefused([&] { return messages->updateTextMessage(makeMessage(7, 1, 1)); },
                  "TextMessage not found by textMessageId=7.");
    expectRefused([&] { return messages->updateTextMessage(makeMessage(1, 1, 9)); },
                  "Room not found by roomId=9.");
    expectRefused([&] { return messages->deleteTextMessageByTextMessageId(7); },
                  "TextMessage not found by textMessageId=7.");
    expectRefused([&] { return !messages->discussionTextMessageIdsByTopLevelTextMessageId(7).isEmpty(); },
                  "TextMessage not found by textMessageId=7.");
    expectRefused([&] { return !messages->discussionTextMessageIdsByTopLevelTextMessageId(2).isEmpty(); },
                  "Top level TextMessage expected by textMessageId=2.");
}

TEST_F(TextMessageEngineTest, anUpdateKeepsTheDiscussionUnlessItMovesTheMessage)
{
    const TextMessage original = engine.addMessage(ann, room);
    engine.addReply(bob, original);
    engine.addRoom({ann});
    const TextMessage edited = makeMessage(1, 1, 1, "Edited");
    const TextMessage moved = makeMessage(1, 1, 2);
    events.take();

    messages->updateTextMessage(edited);
    EXPECT_EQ(events.take(), QStringList{"TextMessagesUpdated 1"});
    EXPECT_EQ(events.last<TextMessagesUpdatedEngineEvent>().oldTextMessages().first(), original);
    EXPECT_EQ(stored(1), edited);

    messages->updateTextMessage(moved);
    EXPECT_EQ(events.take(),
              (QStringList{"TextMessageDeleted 2", "TextMessageDeleted 1", "TextMessagesUpdated 1"}));
    EXPECT_EQ(log.take(QtWarningMsg), QStringList{"TextMessage database keys or parent changed"});
    EXPECT_EQ(stored(1), moved);
}

TEST_F(TextMessageEngineTest, aDeletionGoesDepthFirstAndTakesAttachmentsBeforeTheirMessage)
{
    engine.addReply(bob, engine.addMessage(ann, room));
    const QStringList rowsWithoutIt = storedRows();
    const TextMessage top = engine.addMessage(ann, room);
    const TextMessage firstReply = engine.addReply(bob, top);
    const TextMessage secondReply = engine.addReply(bob, top);
    engine.addReply(ann, firstReply);
    for (const TextMessage& message : {top, secondReply, firstReply, top})
        addTransferTasks(engine.addAttachment(message));
    events.take();

    EXPECT_TRUE(messages->deleteTextMessageByTextMessageId(3));

    EXPECT_EQ(events.take(), (QStringList{
                                 "TextMessageDeleted 6",
                                 "AttachmentDeleted 3",
                                 "TextMessageDeleted 4",
                                 "AttachmentDeleted 2",
                                 "TextMessageDeleted 5",
                                 "AttachmentDeleted 1",
                                 "AttachmentDeleted 4",
                                 "TextMessageDeleted 3",
                             }));
    EXPECT_EQ(events.last<TextMessageDeletedEngineEvent>().textMessage(), top);
    EXPECT_EQ(storedRows(), rowsWithoutIt);
}

TEST_F(TextMessageEngineTest, aDeletionTakesVeryManyAttachmentsInOneStep)
{
    const QStringList rowsWithoutIt = storedRows();
    const TextMessage message = engine.addMessage(ann, room);
    Ids attachmentIds;
    while (attachmentIds.size() <= 100)
        attachmentIds.insert(engine.addAttachment(message).m_attachmentId);
    addTransferTasks(engine.attachments()->findAttachmentByAttachmentId(1));
    events.take();

    EXPECT_TRUE(messages->deleteTextMessageByTextMessageId(1));

    EXPECT_EQ(events.take().last(), "TextMessageDeleted 1");
    EXPECT_EQ(events.last<ChatHistoryClearedEngineEvent>().deletedAttachmentIds(), attachmentIds);
    EXPECT_EQ(storedRows(), rowsWithoutIt);
}

TEST_F(TextMessageEngineTest, deletesRingsOfRepliesOfAnyLength)
{
    qint64 first = 1;
    for (const qint64 length : {1, 40'000}) {
        const qint64 last = first + length - 1;
        for (qint64 id = first; id <= last; ++id)
            messages->createTextMessage(makeMessage(id, 1, 1, "Re", id == first ? last : id - 1));
        events.take();

        messages->deleteTextMessageByTextMessageId(first);

        EXPECT_EQ(events.take().size(), length);
        EXPECT_EQ(messages->textMessageCount(), 0);
        first = last + 1;
    }
}

TEST_F(TextMessageEngineTest, readMarksAreSetOneByOneAndNeverLieInTheFuture)
{
    const TextMessageSet unread{engine.addMessage(ann, room), engine.addMessage(ann, room),
                                engine.addMessage(ann, room)};
    engine.addMessage(cat, engine.addRoom({cat}));
    const auto marksOf = [&](qint64 id) { return stored(id).m_properties.m_textMessageReadTimestamps; };
    const QStringList complaints{"Cannot set read timestamp because the reader is not related to the room in "
                                 "which the text message is "
                                 "located.",
                                 "TextMessage not found by textMessageId=9."};
    events.take();

    messages->setTextMessageReadTimestamps(2, {{1, 500}, {2, -1}, {3, INT64_MAX}, {4, 500}, {9, 500}});

    EXPECT_EQ(events.take(), QStringList{"TextMessagesUpdated 1 2 3"});
    EXPECT_EQ(events.last<TextMessagesUpdatedEngineEvent>().oldTextMessages(), unread);
    EXPECT_EQ(events.last<TextMessagesUpdatedEngineEvent>().textMessages().first(), stored(1));
    EXPECT_EQ(log.take(QtCriticalMsg), complaints);
    EXPECT_EQ(marksOf(2).value(2, -1), 0);
    EXPECT_LE(marksOf(3).value(2), stored(3).m_lastModifiedUtcMillis);
    EXPECT_GT(stored(3).m_lastModifiedUtcMillis, unread.last().m_lastModifiedUtcMillis);

    messages->setTextMessageReadTimestamps(2, {{4, 500}});
    EXPECT_EQ(events.take(), QStringList());

    messages->setTextMessageReadTimestamps(1, {{1, 700}});
    messages->setTextMessageReadTimestamps(2, {{1, 400}});
    EXPECT_EQ(marksOf(1), (TextMessageReadTimestamps{{1, 700}, {2, 400}}));
}

TEST_F(TextMessageEngineTest, readsKeepToTheirRoomAndTheirThread)
{
    for (int i = 0; i < 10; ++i)
        engine.addMessage(ann, room);
    engine.addReply(bob, engine.addReply(bob, stored(9)));
    engine.addMessage(cat, engine.addRoom({cat}));

    EXPECT_EQ(messages->previousTextMessagesInRoom(1, 0, 8, 3).ids(), (Ids{5, 6, 7}));
    EXPECT_EQ(messages->nextTextMessagesInRoom(1, 0, 8, 3).ids(), (Ids{9, 10}));
    EXPECT_EQ(messages->nextTextMessagesInRoom(1, 9, 0, -1).ids(), Ids{11});
    EXPECT_EQ(messages->latestTextMessagesInRoom(1, 0, 2).ids(), (Ids{11, 12}));
    EXPECT_EQ(messages->lastTopLevelTextMessageInRoom(1), stored(10));
    EXPECT_EQ(messages->lastTextMessageByUserIdAndRoomId(2, 1), stored(12));
    EXPECT_EQ(messages->discussionTextMessageIdsByTopLevelTextMessageId(9), Ids{11});
    EXPECT_EQ(messages->textMessagesByTextMessageIdsAndUserId({1, 13, 99}, 2).ids(), Ids{1});
}

TEST_F(TextMessageEngineTest, tagsBecomeUserNames)
{
    const QString halfAnEmoji(QChar(0xd83d));
    const std::pair<QString, QString> cases[] = {
        {"Hi @user#1, and @user#002@user#3!", "Hi @ann, and @bob@cat!"},
        {"@@user#1", "@user#1"},
        {"@@@user#1", "@@ann"},
        {"@user#009", "@unknown009"},
        {"@@@user#9223372036854775808", "@@user#9223372036854775808"},
        {"a@@b @User#1 @user# @user#-1 @user#", "a@b @User#1 @user# @user#-1 @user#"},
        {"@user#1 " + halfAnEmoji, "@ann " + halfAnEmoji},
        {"", ""},
    };
    for (const auto& [text, readable] : cases)
        EXPECT_EQ(TextMessageUtil(engine.get()).convertUserTagsToUserNames(text), readable);
}
