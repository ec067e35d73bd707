/*
 * Follows single messages from their creation through edits, reactions and changes of one
 * attribute to their deletion, and checks what the members of the room hear of it. A test
 * typically builds the message that it expects, sends a request as ann or bob, and compares it
 * with the stored message or the event. Times set by the server cannot be foretold, so they are
 * taken from the result and checked against the clock. The last tests are about the largest size
 * that is accepted.
 */
#include "../ConversationFixture.h"
#include "engine/EngineError.h"

namespace {

using TextMessages = ConversationFixture;

// Every field other than by default, with a read mark and a reaction in the name of the given user.
TextMessageProperties allProperties(qint64 forgedUserId)
{
    TextMessageProperties properties;
    properties.m_priority = TextMessagePriority::High;
    properties.m_issueType = IssueType::Bug;
    properties.m_issueStatus = IssueStatus::Done;
    properties.m_issueAssignees = {7, 8};
    properties.m_dateTimeDuration = DateTimeDuration::of(5000, 60);
    properties.m_repliedToTextMessageId = 42;
    properties.m_lastEditedUtcMillis = 1;
    // This mark and the reaction below speak for somebody else, so the server has to replace or
    // drop them.
    properties.m_textMessageReadTimestamps = {{forgedUserId, 1}};
    properties.m_textMessageUserReactions.toggleUserReaction(forgedUserId, "👎");
    return properties;
}

TEST_F(TextMessages, aNewMessageReachesEveryDeviceOfEveryMemberBeforeTheAnswer)
{
    const qint64 before = now();
    // send leaves the event and the answer in the inbox, where their order can be seen; ask would
    // hand back just the answer.
    anns.send(make<CreateTextMessageRequest>(roomId, 0, TextMessageType::Issue, TextMarkupType::TextMarkdown,
                                             "Grüße 👋", allProperties(bob.m_userId).toByteArray()));

    const TestClient::Messages inbox = anns.takeEverything();
    // Stops the test if it fails, because both elements are accessed below.
    ASSERT_EQ(inbox.size(), 2u);
    ASSERT_EQ(inbox[0]->type(), TextMessageCreatedEvent::Type);
    const TextMessage message = inbox[0]->as<TextMessageCreatedEvent>()->textMessage();
    const qint64 id = inbox[1]->as<CreateTextMessageResponse>()->createdTextMessageId();

    const qint64 created = message.m_createdUtcMillis;
    EXPECT_GE(created, before);
    // The properties are kept as sent, with three exceptions: the last edit becomes the time of
    // creation, the one read mark is the author's own, and reactions are dropped.
    TextMessageProperties properties = allProperties(bob.m_userId);
    properties.m_lastEditedUtcMillis = created;
    properties.m_textMessageReadTimestamps = {{ann.m_userId, created}};
    properties.m_textMessageUserReactions = {};
    EXPECT_EQ(message,
              TextMessage::of(id, ann.m_userId, roomId, 0, TextMessageType::Issue,
                              TextMarkupType::TextMarkdown, "Grüße 👋", properties, created, created));
    EXPECT_EQ(annsPhone.waitFor<TextMessageCreatedEvent>().textMessage(), message);
    EXPECT_EQ(bobs.waitFor<TextMessageCreatedEvent>().textMessage(), message);
    // The event of each device has been taken above, so a name here would mean that it came twice.
    EXPECT_EQ(whoHeard<TextMessageCreatedEvent>(), QStringList());

    restart();
    EXPECT_EQ(stored(id), message);
}

TEST_F(TextMessages, anEditIsUnreadAgainAndKeepsTheReactions)
{
    const qint64 id = store(roomId);
    bobs.ask<SetTextMessageUserReactionRequest>(id, "👍");
    bobs.ask<SetTextMessagesReadTimestampsRequest>(Ids{id}, Ids());
    TextMessage expected = stored(id);
    // The events of the reaction and the read mark must be out of the way, or waitFor below could
    // return one of them.
    settle();
    const qint64 before = now();

    const auto response =
        anns.ask<UpdateTextMessageRequest>(id, TextMessageType::Meeting, TextMarkupType::TextHtml, "Edited",
                                           allProperties(eve.m_userId).toByteArray());

    EXPECT_EQ(response.updatedTextMessageId(), id);
    const TextMessage edited = bobs.waitFor<TextMessageChangedEvent>().textMessage();
    EXPECT_EQ(whoHeard<TextMessageChangedEvent>(), (QStringList{"ann", "annsPhone"}));
    TextMessageProperties properties = allProperties(eve.m_userId);
    // Bob's reaction stays and the one sent in eve's name is ignored. The read marks start anew:
    // bob's is gone, eve's is not taken, and ann has read her own edit.
    properties.m_textMessageUserReactions = expected.m_properties.m_textMessageUserReactions;
    properties.m_textMessageReadTimestamps = {{ann.m_userId, edited.m_lastModifiedUtcMillis}};
    properties.m_lastEditedUtcMillis = edited.m_properties.m_lastEditedUtcMillis;
    expected.m_textMessageType = TextMessageType::Meeting;
    expected.m_textMarkupType = TextMarkupType::TextHtml;
    expected.m_text = "Edited";
    expected.m_properties = properties;
    expected.m_lastModifiedUtcMillis = edited.m_lastModifiedUtcMillis;
    EXPECT_EQ(edited, expected);
    EXPECT_GE(properties.m_lastEditedUtcMillis, before);
    // The time of the edit may lie a little before that of the change, but not after it.
    EXPECT_LE(properties.m_lastEditedUtcMillis, edited.m_lastModifiedUtcMillis);
}

TEST_F(TextMessages, aDeletedMessageTakesItsRepliesWithIt)
{
    const qint64 question = bobs.ask(posting(roomId, "Lunch?")).createdTextMessageId();
    const qint64 answer = anns.ask(posting(roomId, "Yes", question)).createdTextMessageId();
    const qint64 other = store(roomId);
    EXPECT_EQ(stored(answer).m_parentTextMessageId, question);

    EXPECT_EQ(outcome(bobs, make<DeleteTextMessageRequest>(question)), "");

    // The reply goes first, so no client is left with a reply whose parent has gone.
    EXPECT_EQ(annsPhone.waitFor<TextMessageDeletedEvent>().textMessageId(), answer);
    EXPECT_EQ(annsPhone.waitFor<TextMessageDeletedEvent>().textMessageId(), question);
    EXPECT_EQ(whoHeard<TextMessageDeletedEvent>(), (QStringList{"ann", "bob"}));
    EXPECT_EQ(messages()->textMessageIdToLastModifiedMap(roomId).keys(), Ids{other});
}

TEST_F(TextMessages, aReplyIsRefusedIfNobodyCouldFindIt)
{
    const qint64 deletedId = store(roomId);
    anns.ask<DeleteTextMessageRequest>(deletedId);
    const qint64 foreignId = store(addPrivateRoom(ann, eve).m_roomId);

    for (const qint64 parentId : {deletedId, foreignId, NoSuchId}) {
        // The error is the same in all three cases, so bob cannot tell a message in a foreign room
        // from one that does not exist.
        EXPECT_EQ(outcome(bobs, posting(roomId, "Indeed", parentId)),
                  EngineError::msgTextMessageNotFoundByTextMessageId(parentId));
    }
    EXPECT_TRUE(messages()->textMessageIdToLastModifiedMap(roomId).isEmpty());
    EXPECT_EQ(outcome(bobs, posting(roomId, "A client of old writes -1 for none", -1)), "");
}

TEST_F(TextMessages, eachAttributeChangesAloneAndMakesTheMessageUnread)
{
    const qint64 id = store(roomId);
    TextMessage expected = stored(id);
    TextMessageProperties& properties = expected.m_properties;
    // Sends a request that changes one attribute and compares the whole message. The caller puts
    // the new value into expected first, mostly through properties, which refers into it. The
    // values add up from call to call, so a change that reset an earlier one would show.
    const auto expectStored = [&](const Request& request) {
        SCOPED_TRACE(qPrintable(request.toString()));
        // Sets bob's mark directly, so that each change has one to remove.
        messages()->markAsReadTextMessagesByTextMessageIds({id}, bob.m_userId);
        const qint64 before = now();
        EXPECT_EQ(outcome(anns, request), "");
        expected.m_lastModifiedUtcMillis = stored(id).m_lastModifiedUtcMillis;
        properties.m_textMessageReadTimestamps = {{ann.m_userId, expected.m_lastModifiedUtcMillis}};
        EXPECT_GE(expected.m_lastModifiedUtcMillis, before);
        EXPECT_EQ(stored(id), expected);
        EXPECT_EQ(whoHeard<TextMessageChangedEvent>(), theMembers);
    };

    properties.m_priority = TextMessagePriority::Low;
    expectStored(make<SetTextMessagePriorityRequest>(id, properties.m_priority));
    properties.m_issueType = IssueType::Epic;
    expectStored(make<SetIssueTypeRequest>(id, properties.m_issueType));
    properties.m_issueStatus = IssueStatus::InProgress;
    expectStored(make<SetIssueStatusRequest>(id, properties.m_issueStatus));
    // An assignee who does not exist is stored as given.
    properties.m_issueAssignees = {bob.m_userId, NoSuchId};
    expectStored(make<SetIssueAssigneesRequest>(id, properties.m_issueAssignees));
    properties.m_dateTimeDuration = DateTimeDuration::of(5000, 60);
    expectStored(make<SetMeetingDateTimeDurationRequest>(id, properties.m_dateTimeDuration));
    expected.m_textMessageType = TextMessageType::Issue;
    // Turning the message into an issue puts ann, who asks for it, in the place of the assignees
    // set above. Turning it back changes the type and leaves her there.
    properties.m_issueAssignees = {ann.m_userId};
    expectStored(make<SetTextMessageTypeRequest>(id, TextMessageType::Issue));
    expected.m_textMessageType = TextMessageType::Regular;
    expectStored(make<SetTextMessageTypeRequest>(id, TextMessageType::Regular));
}

TEST_F(TextMessages, aNewMeetingBeginsNowAndLastsHalfAnHour)
{
    const qint64 id = store(roomId);
    const qint64 before = now();

    anns.ask<SetTextMessageTypeRequest>(id, TextMessageType::Meeting);

    const DateTimeDuration time = stored(id).m_properties.m_dateTimeDuration;
    EXPECT_GE(time.m_dateTimeUtcMillis, before);
    EXPECT_LE(time.m_dateTimeUtcMillis, now());
    // 30 * 60 * 1000 milliseconds. The request names no time, so both values come from the server.
    EXPECT_EQ(time.m_durationMillis, 1'800'000);
}

TEST_F(TextMessages, aReactionIsToggledAndLeavesTheReadMarksAlone)
{
    const qint64 id = store(roomId);
    // A mark that has to survive: unlike the changes above, a reaction does not make the message
    // unread.
    messages()->markAsReadTextMessagesByTextMessageIds({id}, ann.m_userId);
    const TextMessage before = stored(id);

    bobs.ask<SetTextMessageUserReactionRequest>(id, "👍");
    const TextMessage liked = stored(id);
    EXPECT_FALSE(liked.m_properties.m_textMessageUserReactions.reactionBy(bob.m_userId).isNull());
    // Strictly later, because a client that synchronises finds changed messages by their times and
    // would miss one whose time stayed the same.
    EXPECT_GT(liked.m_lastModifiedUtcMillis, before.m_lastModifiedUtcMillis);
    EXPECT_EQ(whoHeard<TextMessageChangedEvent>(), theMembers);

    bobs.ask<SetTextMessageUserReactionRequest>(id, "👍");
    // The second request takes the reaction back. Just the properties are compared, as the
    // modification time is not restored.
    EXPECT_EQ(stored(id).m_properties, before.m_properties);
}

TEST_F(TextMessages, noMessageGrowsTooLargeToBeSent)
{
    const QString tooLarge = "TextMessage is too large.";
    // The sign takes three bytes in UTF-8, so the text alone comes within two bytes of the limit
    // and the other fields carry the message over it. Counted in characters, it would be a third
    // of that.
    const QString threeBytesEach(TextMessage::MaxAcceptedSize / 3, u'€');
    // An id takes eight bytes, so the list by itself comes within seven bytes of the limit.
    Ids manyUsers(TextMessage::MaxAcceptedSize / 8);
    std::iota(manyUsers.begin(), manyUsers.end(), 1);
    TextMessageProperties manyAssignees;
    manyAssignees.m_issueAssignees = manyUsers;
    const qint64 id = store(roomId);

    EXPECT_EQ(outcome(anns, posting(roomId, threeBytesEach)), tooLarge);
    EXPECT_EQ(outcome(anns, posting(roomId, "Hello", 0, manyAssignees)), tooLarge);
    EXPECT_EQ(outcome(anns, make<SetIssueAssigneesRequest>(id, manyAssignees.m_issueAssignees)), tooLarge);

    // Parsed, these bytes would be no properties at all, and the message would be taken.
    const QByteArray junk(TextMessage::MaxAcceptedSize + 1, 'x');
    EXPECT_EQ(outcome(anns, make<CreateTextMessageRequest>(roomId, 0, TextMessageType::Regular,
                                                           TextMarkupType::TextPlain, "Hello", junk)),
              tooLarge);
    EXPECT_EQ(outcome(anns, make<UpdateTextMessageRequest>(id, TextMessageType::Regular,
                                                           TextMarkupType::TextPlain, "Hello", junk)),
              tooLarge);

    const auto edit = anns.ask(editing(id, threeBytesEach));
    EXPECT_EQ(edit.error().errorText(), tooLarge);
    // A refused edit is still answered, with the error and -1 in place of the id.
    EXPECT_EQ(edit.updatedTextMessageId(), -1);
    // The one message is that from store above; none of the refused ones has been kept.
    EXPECT_EQ(messages()->textMessageCount(), 1);
    EXPECT_EQ(whoHeard<TextMessageChangedEvent>(), QStringList());

    // 100 characters less are 300 bytes less, which leaves enough room for the other fields.
    const QString justBelow = threeBytesEach.chopped(100);
    EXPECT_EQ(outcome(anns, editing(id, justBelow)), "");
    // EXPECT_EQ would print both texts in full if they differed.
    EXPECT_TRUE(bobs.waitFor<TextMessageChangedEvent>().textMessage().m_text == justBelow);
}

TEST_F(TextMessages, oneThatIsOverTheLimitAlreadyMayStillShrink)
{
    disconnectAll();
    const QString text(TextMessage::MaxAcceptedSize + 1000, 'x');
    // store takes a text that a request to create a message would be refused for.
    const qint64 id = store(roomId, text);

    // The new text is still 500 characters over the limit, but it is shorter than the stored one,
    // and that is enough for the edit to be taken.
    EXPECT_EQ(outcomeBehindGate(ann, editing(id, text.chopped(500))), "");
}

} // namespace
