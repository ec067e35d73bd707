/*
 * Checks the warnings logged when a held map no longer matches the database and the text form of
 * the unread counts, each on a cache object that the test builds for itself with the fixture's
 * cache as its source.
 */
#include "CacheFixture.h"
#include "storage_cache/impl/messages/UnreadTextMessagesSummaryCache.h"
#include "storage_cache/impl/shared/IdToLastModifiedCache.h"

using namespace storage_cache_impl;

using DebuggingAidsTest = CacheFixture;

TEST_F(DebuggingAidsTest, aMapThatDiffersFromTheDatabaseIsLogged)
{
    IdToLastModifiedCache<TextMessage> maps(cache()->roomDao(), [&](qint64 roomId) {
        return messages()->textMessageIdToLastModifiedMap(roomId);
    });
    maps.get(m_room.m_roomId);
    maps.assertConsistency();
    EXPECT_THAT(complaints(), testing::IsEmpty());

    // The maps were filled while the room was empty and are not told of this message, so only the
    // database side has it.
    addMessage(cache(), m_ann, m_room);
    maps.assertConsistency();
    EXPECT_EQ(complaints(), (QStringList{R"(1 : fromCache= "EntityIdToLastModifiedMap[]")",
                                         R"(1 :   fromDao= "EntityIdToLastModifiedMap[1:1001]")"}));
}

TEST_F(DebuggingAidsTest, unreadMessagesAreCountedByUserAndRoom)
{
    // Ann writes twice in room 1 and once in Bob's own room 2.
    for (const Room& room : {m_room, m_room, addRoom(cache(), {m_bob})})
        addMessage(cache(), m_ann, room);
    DiscussionChartCache discussions(messages(), cache()->roomDao());
    UnreadTextMessagesSummaryCache unread(messages(), cache()->userDao(), cache()->userToRoomRelationDao(),
                                          &discussions);
    unread.unreadTextMessagesSummaryByUserId(m_bob.m_userId);
    EXPECT_EQ(unread.toString(), "UnreadTextMessagesSummaryCache[bob(1:2, 2:1)]");
}
