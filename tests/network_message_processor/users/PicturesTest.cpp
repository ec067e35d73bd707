/*
 * Sets and fetches pictures of rooms and users through test clients. A fetch carries the time of
 * the picture the client already has, and the server answers with the picture, with "not modified"
 * or with "not found". The checksums are compared before and after a change, to see which
 * requesters it concerns. The last test takes the size limit to the byte and fetches the result
 * without compression.
 */
#include "../ConversationFixture.h"

#include "engine/users/UserPictureEngine.h"
#include "serialization/DataFrame.h"

namespace {

class Pictures : public ConversationFixture
{
protected:
    QString setRoomPicture(const QByteArray& bytes)
    {
        return outcome(anns, make<SetRoomPictureRequest>(roomId, bytes, RoomPictureProperties()));
    }

    // Goes straight to the engine, so no client of that user has to send a request.
    void givePicture(const User& user)
    {
        engine()->userPictureEngine()->createOrUpdateUserPicture(user.m_userId, "face", {});
    }
};

TEST_F(Pictures, ofARoomIsSetFetchedWhenItDiffersAndDeleted)
{
    const auto fetch = [&](qint64 utcMillis) { return eves.ask<RoomPictureRequest>(roomId, utcMillis); };
    EXPECT_EQ(fetch(-1).status(), PictureStatus::StatusNotFound);

    EXPECT_EQ(setRoomPicture("logo"), "");
    const RoomPicture picture = bobs.waitFor<RoomPictureChangedEvent>().roomPicture();
    EXPECT_EQ(picture.m_imageData, "logo");
    // Bob is missing because waitFor() above has already taken his event. After the deletion below
    // nobody has taken any, so all the members are found.
    EXPECT_EQ(whoHeard<RoomPictureChangedEvent>(), (QStringList{"ann", "annsPhone"}));
    EXPECT_EQ(fetch(0).status(), PictureStatus::CreatedOrUpdated);
    EXPECT_EQ(fetch(0).roomPicture(), picture);
    const auto unchanged = fetch(picture.m_lastModifiedUtcMillis);
    EXPECT_EQ(unchanged.status(), PictureStatus::StatusNotModified);
    EXPECT_EQ(unchanged.roomId(), roomId);
    EXPECT_TRUE(unchanged.roomPicture().isNull());

    // Empty bytes delete the picture.
    EXPECT_EQ(setRoomPicture(""), "");
    EXPECT_EQ(whoHeard<RoomPictureChangedEvent>(), theMembers);
    EXPECT_EQ(fetch(0).status(), PictureStatus::StatusNotFound);
}

TEST_F(Pictures, ofAUserIsFetchedWhenItDiffers)
{
    const auto fetch = [&](qint64 utcMillis) {
        return eves.ask<UserPictureRequest>(bob.m_userId, utcMillis);
    };
    EXPECT_EQ(fetch(0).status(), PictureStatus::StatusNotFound);

    givePicture(bob);

    const UserPicture picture = fetch(0).userPicture();
    EXPECT_EQ(picture.m_imageData, "face");
    EXPECT_EQ(fetch(picture.m_lastModifiedUtcMillis).status(), PictureStatus::StatusNotModified);
}

TEST_F(Pictures, checksumsCoverWhatConcernsTheRequester)
{
    const auto ofRooms = [](TestClient& client) {
        return client.ask<RoomPicturesChecksumRequest>().roomPicturesChecksum();
    };
    const QByteArray ofNoRoom = ofRooms(bobs);
    setRoomPicture("logo");
    EXPECT_NE(ofRooms(bobs), ofNoRoom);
    // Eve is not in the room, so her checksum is still the one without any picture.
    EXPECT_EQ(ofRooms(eves), ofNoRoom);

    const auto before = bobs.ask<UserPicturesChecksumRequest>();
    // Eve shares no room with bob, so only the checksum over all users may change for him. Ann,
    // further down, does share one.
    givePicture(eve);
    const auto withEves = bobs.ask<UserPicturesChecksumRequest>();
    EXPECT_EQ(withEves.byMutualRoomsUserPicturesChecksum(), before.byMutualRoomsUserPicturesChecksum());
    EXPECT_NE(withEves.allUserPicturesChecksum(), before.allUserPicturesChecksum());
    givePicture(ann);
    EXPECT_NE(bobs.ask<UserPicturesChecksumRequest>().byMutualRoomsUserPicturesChecksum(),
              before.byMutualRoomsUserPicturesChecksum());
}

TEST_F(Pictures, theLargestThatIsTakenStillComesBack)
{
    // The 128 bytes are left for the rest of the message. One byte more than this is refused
    // below.
    const QByteArray largest(DataFrame::MaxPayloadSize - 128, 'x');
    TestClient& uncompressed = logIn(eve);
    // A run of equal letters would shrink to almost nothing. Without compression the frame really
    // has to hold it all.
    uncompressed.handshake(Compression::Forbidden);

    EXPECT_EQ(setRoomPicture(largest + 'x'), "Picture is too large.");
    EXPECT_EQ(setRoomPicture(largest), "");

    // Compared inside EXPECT_TRUE, since EXPECT_EQ would print megabytes on a failure.
    EXPECT_TRUE(uncompressed.ask<RoomPictureRequest>(roomId, 0).roomPicture().m_imageData == largest);
}

} // namespace
