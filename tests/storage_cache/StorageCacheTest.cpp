// What the cache holds and for how long. That its answers are right is the matter of AgreementTest.
#include "CacheFixture.h"
#include "common/DataLayerException.h"
#include "storage/ServerPropertyDao.h"
#include "support/storage/FullDisk.h"

using testing::ElementsAre;
using testing::IsEmpty;

using StorageCacheTest = CacheFixture;

// The two halves differ in what could fill the cache: leftovers that clearCache() misses, or reads
// made while starting. The text is compared as a whole, so a single entry in any of the listed
// caches fails the test.
TEST_F(StorageCacheTest, holdsNothingAtItsStartAndAfterItIsCleared)
{
    const QString empty =
        "StorageCacheImpl[UserCache[0], UserPictureCache[0], RoomCache[], RoomPictureCache[0], "
        "UserToRoomRelationCache[], TextMessageCache[m_textMessageHash.size()=0, "
        "m_textMessageIdToLastModifiedCache.size()=0, m_unreadTextMessagesSummaryCache.size()=0, "
        "m_textMessageSummaryChecksumCache.size()=0, m_userIdsByRoomIdCache.size()=0, "
        "m_discussionChartCache.size()=0, m_issueChartCache.size()=0], "
        "AttachmentCache[m_attachmentHash=AttachmentHash[m_hash.size()=0, "
        "m_textMessageIdToAttachmentIdsMap.size()=0], m_attachmentIdToLastModifiedCache.size()=0, "
        "m_attachmentSummaryChecksumCache.size()=0], AttachmentUploadTaskCache[0], "
        "AttachmentDownloadTaskCache[0], LocalDataItemCache[Empty], ServerPropertyCache[m_hash.size()=0]]";
    // The fixture's two users and its room are held at first, so the comparison after clearCache()
    // proves a removal and not merely an empty start.
    EXPECT_TRUE(
        m_cache->toString().contains("UserCache[2], UserPictureCache[0], RoomCache[m_roomSetPtr->size()=1]"));
    cache()->clearCache();
    EXPECT_EQ(m_cache->toString(), empty);

    restart();
    // Handing out the next ids must not pull users or rooms into memory.
    cache()->userDao()->nextUserId();
    cache()->roomDao()->nextRoomId();
    EXPECT_EQ(m_cache->toString(), empty);
    EXPECT_THAT(complaints(), IsEmpty());
}

// Rows are changed through uncached(), which the cache does not notice. An answer that stays the
// same after that can only come from memory, and one that changes after clearCache() must come
// from the database.
TEST_F(StorageCacheTest, answersFromMemoryUntilItIsCleared)
{
    const TextMessage message = addMessage(cache(), m_ann, m_room);
    addAttachment(cache(), message);
    const auto whatIsThere = [&] {
        // Each entry is worded so that it is true before the rows are changed and false
        // afterwards. The server property is therefore asked for with a plain isNull(): it is
        // missing at first and written later.
        return QList<bool>{
            !cache()->userDao()->findUserByUserName("ann").isNull(),
            !cache()->roomDao()->findRoomByRoomId(1).isNull(),
            !cache()->userToRoomRelationDao()->findUserToRoomRelationByUserIdAndRoomId(1, 1).isNull(),
            cache()
                ->serverPropertyDao()
                ->findServerPropertyByServerPropertyType(ServerPropertyType::ServerId)
                .isNull(),
            !messages()->findTextMessageByTextMessageId(1).isNull(),
            !messages()->textMessageIdToLastModifiedMap(1).isEmpty(),
            !messages()->selectUserIdsWhoCreatedTextMessagesInRoom(1).isEmpty(),
            !messages()->discussionChartByRoomId(1).m_topLevelTextMessageIds.isEmpty(),
            !messages()->selectNextTextMessagesInRoom(1, 0, 0, 1).isEmpty(),
            !messages()->selectPreviousTextMessagesInRoom(1, 0, 2, 1).isEmpty(),
            !messages()->lastTopLevelTextMessageInRoom(1).isNull(),
            !unreadIds(m_ann).isEmpty(),
            !attachments()->selectAttachmentsByTextMessageId(1).isEmpty(),
            !attachments()->attachmentIdToLastModifiedMap(1).isEmpty(),
        };
    };
    // This run only loads the answers, so its result is not looked at. Without it the first
    // expectation would read the changed tables.
    whatIsThere();

    uncached()->attachmentDao()->deleteAttachmentsByRoomId(1);
    uncached()->textMessageDao()->deleteTextMessagesByRoomId(1);
    for (const qint64 userId : {1, 2})
        uncached()->userToRoomRelationDao()->deleteUserToRoomRelationByUserIdAndRoomId(userId, 1);
    uncached()->roomDao()->deleteRoomByRoomId(1);
    uncached()->userDao()->deleteUserByUserId(1);
    // The opposite of the deletions: the cache has to remember that the property was missing, even
    // though the row now exists.
    uncached()->serverPropertyDao()->insertOrReplaceServerProperty(ServerProperty::fromServerId("id"));
    EXPECT_THAT(whatIsThere(), testing::Each(true));

    cache()->clearCache();
    EXPECT_THAT(whatIsThere(), testing::Each(false));
}

// The failed write takes the whole open transaction with it, including the user "lost", who had
// been added without an error. Memory still knows him until clearCache(), after which only the
// committed rows may be found.
TEST_F(StorageCacheTest, forgetsWhatAFullDiskHasTakenFromTheTransaction)
{
    // Makes ann, bob and the room permanent, so that only what follows is lost.
    cache()->commit();
    const User lost = addUser(cache(), "lost");
    {
        // More than SQLite keeps in memory, so that it has to write before the commit.
        const FullDisk fullDisk;
        EXPECT_THROW(addMessage(cache(), lost, m_room, QString(5'000'000, 'x')), DataLayerException);
    }
    cache()->clearCache();

    EXPECT_EQ(cache()->userDao()->selectAllUsers(), (UserSet{m_ann, m_bob}));
    // The name must be free again, and the connection must still accept writes after the failure.
    EXPECT_NO_THROW(addUser(cache(), "lost"));
    stop();
    EXPECT_TRUE(m_database.isIntact());
}

// A load that throws must not leave its cache marked as filled. Otherwise the second call would
// return too few entries, or none, without reading the table.
TEST_F(StorageCacheTest, triesAgainAfterALoadHasFailed)
{
    addMessage(cache(), m_ann, m_room);
    // Empties the memory, so that each count below has to go to the database.
    restart();
    cache()->commit();
    // Hides the table for one call, which has to throw, then brings it back and returns what the
    // same call gives now.
    const auto failOnce = [&](const QString& table, const std::function<qsizetype()>& count) {
        m_database.query("ALTER TABLE " + table + " RENAME TO AWAY");
        EXPECT_THROW(count(), DataLayerException);
        m_database.query("ALTER TABLE AWAY RENAME TO " + table);
        return count();
    };
    EXPECT_EQ(failOnce("USER", [&] { return cache()->userDao()->selectAllUsers().size(); }), 2);
    EXPECT_EQ(failOnce("TEXT_MESSAGE", [&] { return messages()->textMessageIdToLastModifiedMap(1).size(); }),
              1);
    // The table fails once more although the line before has read it, because the unread messages
    // are loaded separately.
    EXPECT_EQ(failOnce("TEXT_MESSAGE", [&] { return unreadIds(m_bob).size(); }), 1);
}

TEST_F(StorageCacheTest, logsAWriteThatFindsNothingToActOn)
{
    const TextMessage message = addMessage(cache(), m_ann, m_room);
    // With nothing in memory, only the database can tell that message 1 exists and that 7 does
    // not.
    cache()->clearCache();
    messages()->insertTextMessage(makeMessage(1, m_bob.m_userId, m_room.m_roomId));
    messages()->updateTextMessage(makeMessage(7, m_bob.m_userId, m_room.m_roomId));
    messages()->deleteTextMessageByTextMessageId(7);
    attachments()->updateAttachment(makeAttachment(7, message));
    attachments()->deleteAttachmentByAttachmentId(7);

    // Five calls leave four lines, three on messages and one on an attachment. The comparison is
    // exact, so another line or another order fails too.
    EXPECT_EQ(complaints(),
              (QStringList{"TextMessage already exists in database.", "TextMessage not found in database.",
                           "TextMessage not found in database.", "Attachment not found by attachmentId 7"}));
    // Message 1 is still ann's: the refused insert, which named bob as its author, has not
    // replaced it.
    EXPECT_EQ(messages()->selectLatestTextMessagesInRoom(m_room.m_roomId, 0, -1), TextMessageSet(message));
}

// RAISE(IGNORE) makes SQLite skip the row without reporting an error, so no exception tells the
// cache that its write was dropped. It must not keep the new values in memory.
TEST_F(StorageCacheTest, believesTheDatabaseWhenAWriteDidNotTake)
{
    const TextMessage message = addMessage(cache(), m_ann, m_room, "old");
    // Loads bob's unread messages beforehand, so that a dropped message wrongly added to them
    // would show at the end.
    unreadIds(m_bob);
    cache()->commit();
    // Both places of %1 are filled, which gives NO_INSERT with BEFORE INSERT and NO_UPDATE with
    // BEFORE UPDATE.
    for (const QString operation : {"INSERT", "UPDATE"})
        m_database.query(
            QString("CREATE TRIGGER NO_%1 BEFORE %1 ON TEXT_MESSAGE BEGIN SELECT RAISE(IGNORE); END")
                .arg(operation));

    addMessage(cache(), m_ann, m_room);
    messages()->updateTextMessage(makeMessage(1, m_ann.m_userId, m_room.m_roomId, "new"));

    EXPECT_EQ(complaints(), (QStringList{"Could not insert TextMessage into database",
                                         "Could not update TextMessage in database."}));
    EXPECT_EQ(messages()->selectTextMessagesByTextMessageIds({1, 2}), TextMessageSet(message));
    EXPECT_EQ(unreadIds(m_bob), FlatSet<qint64>{1});
}

// Both rooms fill the same caches, then everything of the second one is deleted.
TEST_F(StorageCacheTest, keepsWhatABulkDeleteDoesNotConcern)
{
    const Room other = addRoom(cache(), {m_ann, m_bob});
    for (const Room& room : {m_room, other}) {
        const TextMessage message = addMessage(cache(), m_ann, room);
        addAttachment(cache(), message);
        messages()->findTextMessageByTextMessageId(message.m_textMessageId);
        attachments()->selectAttachmentsByTextMessageId(message.m_textMessageId);
        attachments()->attachmentSummaryChecksum(room.m_roomId, 100);
        messages()->textMessageSummaryChecksum(room.m_roomId, 100);
        messages()->discussionChartByRoomId(room.m_roomId);
    }
    unreadIds(m_bob);

    // Message 2 is the one in the other room. Its attachment is already gone when the attachments
    // of the whole room are deleted.
    attachments()->deleteAttachmentsByTextMessageId(2);
    attachments()->deleteAttachmentsByRoomId(other.m_roomId);
    messages()->deleteTextMessagesByRoomId(other.m_roomId);

    // A count of two would mean that deleted entries are still held, zero that the deletes also
    // threw out what belongs to the first room. The part is printed because all these checks share
    // one line.
    for (const char* part :
         {"m_textMessageHash", "m_textMessageIdToLastModifiedCache", "m_unreadTextMessagesSummaryCache",
          "m_textMessageSummaryChecksumCache", "m_discussionChartCache", "m_textMessageIdToAttachmentIdsMap",
          "m_attachmentIdToLastModifiedCache", "m_attachmentSummaryChecksumCache"})
        EXPECT_EQ(sizeOf(part), 1) << part;
}

// The first three changes bring bob no new messages, so what was loaded for him must stay. Only
// joining a room with older messages makes it incomplete.
TEST_F(StorageCacheTest, readsAUsersRoomsAgainOnlyWhenHeJoinsOneWithMessages)
{
    const Room busy = addRoom(cache(), {m_ann});
    const TextMessage old = addMessage(cache(), m_ann, busy);
    unreadIds(m_bob);

    addMembership(cache(), m_bob, m_room); // he is in it already
    const Room fresh = addRoom(cache(), {m_bob});
    cache()->userToRoomRelationDao()->deleteUserToRoomRelationByUserIdAndRoomId(m_bob.m_userId,
                                                                                fresh.m_roomId);
    // Zero here would mean that one of the changes has dropped the entry needlessly.
    EXPECT_EQ(sizeOf("m_unreadTextMessagesSummaryCache"), 1);

    addMembership(cache(), m_bob, busy);
    // The message was written before bob joined, and it counts as unread for him all the same.
    EXPECT_EQ(unreadIds(m_bob), FlatSet<qint64>{old.m_textMessageId});
}

// The replies form a chain: one answers the question, the next answers that reply. With the other
// message that makes four unread.
TEST_F(StorageCacheTest, countsNoReplyWhoseMessageGoes)
{
    const TextMessage question = addMessage(cache(), m_ann, m_room);
    const TextMessage other = addMessage(cache(), m_ann, m_room);
    addReply(cache(), m_ann, addReply(cache(), m_ann, question));
    EXPECT_EQ(unreadIds(m_bob).size(), 4);

    // Takes away only the question, yet neither reply may count any longer, not even the one that
    // answers a reply.
    messages()->deleteTextMessageByTextMessageId(question.m_textMessageId);
    EXPECT_EQ(unreadIds(m_bob), FlatSet<qint64>{other.m_textMessageId});
    EXPECT_EQ(messages()->unreadTextMessageCount(m_bob.m_userId, m_room.m_roomId), 1);

    messages()->insertTextMessage(question);
    // Four again, so the replies had stayed in store and count as soon as their question is back.
    EXPECT_EQ(unreadIds(m_bob).size(), 4);
}

TEST_F(StorageCacheTest, neverTakesAnAnsweredReplyForATopLevelMessage)
{
    // Loads the chart while the room is empty, so that the messages below have to be added to it
    // in memory.
    messages()->discussionChartByRoomId(m_room.m_roomId);
    const TextMessage question = addMessage(cache(), m_ann, m_room);
    // Bob's reply gets an answer itself, which must not lift it to the top level beside the
    // question.
    addReply(cache(), m_ann, addReply(cache(), m_bob, question));

    EXPECT_THAT(messages()->discussionChartByRoomId(m_room.m_roomId).m_topLevelTextMessageIds,
                ElementsAre(question.m_textMessageId));
}

TEST_F(StorageCacheTest, knowsTheAuthorsOfARoomThroughADeletionWithoutReadingItAgain)
{
    const TextMessage oneOfTwo = addMessage(cache(), m_ann, m_room);
    addMessage(cache(), m_ann, m_room);
    const TextMessage onlyOne = addMessage(cache(), m_bob, m_room);
    // Loads the authors, ann with two messages and bob with one, before anything is deleted.
    messages()->selectUserIdsWhoCreatedTextMessagesInRoom(m_room.m_roomId);

    messages()->deleteTextMessageByTextMessageId(oneOfTwo.m_textMessageId);
    messages()->deleteTextMessageByTextMessageId(onlyOne.m_textMessageId);
    // Removes the remaining rows unseen by the cache. Reading again would now find no author, so
    // ann can only come from memory; bob left with his only message.
    uncached()->textMessageDao()->deleteTextMessagesByRoomId(m_room.m_roomId);
    EXPECT_THAT(messages()->selectUserIdsWhoCreatedTextMessagesInRoom(m_room.m_roomId),
                ElementsAre(m_ann.m_userId));
}
