/*
 * Writes rooms and pictures through their DAOs and reads them back, partly with plain SQL to see
 * the stored columns. Rooms and Pictures are the same fixture under two names, which only group
 * the tests. The fixture provides users 1 and 2, rooms 1 and 2, and both users as members of room
 * 1; the results below depend on these ids.
 */
#include "StorageFixture.h"

#include "storage/RoomPictureDao.h"
#include "storage/UserPictureDao.h"

using testing::ElementsAre;

namespace {

using Rooms = StorageFixture;
using Pictures = StorageFixture;

} // namespace

TEST_F(Rooms, everyFieldIsRewrittenIntoItsColumn)
{
    RoomProperties properties;
    properties.m_autoAddNewUsersToThisRoom = true;
    const Room changed = Room::of(1, RoomType::Private, "Hall", properties, 5, 6);
    // Room 1 has members, yet replacing its row has to work where deleting it would fail.
    storage->roomDao()->insertOrReplaceRoom(changed);

    EXPECT_EQ(storage->roomDao()->findRoomByRoomId(1), changed);
    EXPECT_THAT(storage->roomDao()->selectAllRooms(), ElementsAre(changed, attic));
    // The DAO alone would not reveal two columns that are swapped in both writing and reading, so
    // the values are also read by column name.
    EXPECT_THAT(query("SELECT ROOM_TYPE, ROOM_NAME, CREATED_UTC_MILLIS, LAST_MODIFIED_UTC_MILLIS FROM ROOM"),
                ElementsAre("0|Hall|5|6", "1|Room 2|2000|2001"));
}

TEST_F(Rooms, onlyOneThatNothingRefersToCanBeDeleted)
{
    EXPECT_THROW(storage->roomDao()->deleteRoomByRoomId(lobby.m_roomId), DataLayerException);
    storage->roomDao()->deleteRoomByRoomId(attic.m_roomId);
    storage->roomDao()->deleteRoomByRoomId(99);

    EXPECT_TRUE(storage->roomDao()->findRoomByRoomId(attic.m_roomId).isNull());
    EXPECT_THAT(storage->roomDao()->selectAllRooms(), ElementsAre(lobby));
}

TEST_F(Pictures, ofUsers)
{
    UserPictureDao* dao = storage->userPictureDao();
    const auto picture = [](qint64 id, qint64 changed) {
        return UserPicture::of(id, hex("ff00d8"), UserPictureProperties(), 5, changed);
    };
    dao->insertOrReplaceUserPicture(picture(2, 8));
    dao->insertOrReplaceUserPicture(picture(2, 9));
    dao->insertOrReplaceUserPicture(picture(1, 7));
    // There is no user 3 for the picture to belong to.
    EXPECT_THROW(dao->insertOrReplaceUserPicture(picture(3, 7)), DataLayerException);

    EXPECT_EQ(dao->findUserPictureByUserId(2), picture(2, 9));
    EXPECT_EQ(dao->userPictureLastModifiedUtcMillisByUserId(2), 9);

    dao->deleteUserPictureByUserId(2);
    EXPECT_TRUE(dao->findUserPictureByUserId(2).isNull());
    // No picture gives -1 and not 0, since 0 is a time that a stored picture can have, as in the
    // test for rooms.
    EXPECT_EQ(dao->userPictureLastModifiedUtcMillisByUserId(2), -1);
    EXPECT_EQ(dao->userPictureCount(), 1);
    EXPECT_THAT(query("SELECT quote(IMAGE_DATA), quote(PROPERTIES) FROM USER_PICTURE"),
                ElementsAre("X'FF00D8'|X''"));
}

TEST_F(Pictures, ofRooms)
{
    RoomPictureDao* dao = storage->roomPictureDao();
    const auto picture = [](qint64 id, qint64 changed) {
        return RoomPicture::of(id, hex("8950"), RoomPictureProperties(), 5, changed);
    };
    dao->insertOrReplaceRoomPicture(picture(1, 7));
    dao->insertOrReplaceRoomPicture(picture(2, 9));

    dao->deleteRoomPictureByRoomId(1);
    // The smaller time replaces the larger one, 0 over 9, so the DAO does not insist on the
    // newest.
    dao->insertOrReplaceRoomPicture(picture(2, 0));
    EXPECT_EQ(dao->findRoomPictureByRoomId(2), picture(2, 0));
    EXPECT_EQ(dao->roomPictureLastModifiedUtcMillisByRoomId(2), 0);
    EXPECT_EQ(dao->roomPictureLastModifiedUtcMillisByRoomId(1), -1);
    EXPECT_EQ(dao->roomPictureCount(), 1);
}
