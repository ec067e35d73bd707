/*
 * Tests how the user and room picture engines keep pictures, their times, checksums and
 * thumbnails, and what makeThumbnail accepts. A thumbnail is made when first asked for, or made
 * elsewhere from pictureAwaitingThumbnail and handed back through keepThumbnail; a new picture
 * makes the old one invalid. The tests of makeThumbnail need no engine: they feed it encoded bytes
 * and expect an empty result for whatever it must not draw.
 */
#include "EngineFixture.h"
#include "common/Sha1.h"
#include "engine/rooms/RoomPictureEngine.h"
#include "engine/users/Thumbnail.h"
#include "engine/users/UserPictureEngine.h"
#include "storage/UserPictureDao.h"

#include <QBuffer>
#include <QColorSpace>
#include <QImage>
#include <QtEndian>

namespace {

struct PictureEnginesTest : EngineFixture
{
    // The base class is constructed first, so the engine already exists when these pointers are
    // taken from it.
    UserPictureEngine* userPictures = engine->userPictureEngine();
    RoomPictureEngine* roomPictures = engine->roomPictureEngine();
};

// 200 by 100: white, with a stripe at its left edge that cropping would cut off.
QByteArray pngWithStripe(Qt::GlobalColor color)
{
    QImage image(200, 100, QImage::Format_RGB32);
    image.fill(Qt::white);
    for (int y = 0; y < image.height(); ++y) {
        // The middle square of a 200 by 100 picture covers x from 50 to 149, so cropping to it
        // would lose exactly these 50 columns.
        for (int x = 0; x < 50; ++x)
            image.setPixelColor(x, y, color);
    }
    QBuffer bytes;
    image.save(&bytes, "PNG");
    return bytes.data();
}

QByteArray encoded(QImage image, const char* format)
{
    // A new QImage has uninitialised pixels; filling them makes the encoded bytes the same on each
    // run.
    image.fill(1);
    QBuffer bytes;
    EXPECT_TRUE(image.save(&bytes, format)) << format;
    return bytes.data();
}

QColor stripeOf(const QByteArray& thumbnail)
{
    const QImage image = QImage::fromData(thumbnail, "JPEG");
    EXPECT_EQ(image.size(), QSize(64, 64));
    // Stretched from 200 to 64 pixels, the stripe of 50 becomes 16 wide, so (4, 4) lies well
    // inside it.
    return image.pixelColor(4, 4);
}

} // namespace

TEST_F(PictureEnginesTest, aUsersPictureKeepsItsCreatedTimeUntilItIsDeleted)
{
    userPictures->createOrUpdateUserPicture(UserPicture::of(1, "first", UserPictureProperties(), 10, 20));
    const QByteArray firstChecksum = userPictures->usersPicturesChecksumByUsersIds({1, 2});
    // The checksum covers the user's id and the modification time, each as eight little-endian
    // bytes: 1, then 20, which is hex 14. Bob has no picture and adds nothing, so for him alone
    // the hash is that of no bytes.
    EXPECT_EQ(firstChecksum, Sha1::hash(hex("01000000 00000000 14000000 00000000")));
    EXPECT_EQ(userPictures->usersPicturesChecksumByUsersIds({2}), Sha1::hash(""));

    userPictures->createOrUpdateUserPicture(1, "second", {});
    EXPECT_EQ(userPictures->findUserPictureByUserId(1).m_imageData, "second");
    // Replacing the picture keeps the created time of 10, while the modification time moves on
    // from 20.
    EXPECT_EQ(userPictures->findUserPictureByUserId(1).m_createdUtcMillis, 10);
    EXPECT_GT(userPictures->userPictureLastModifiedUtcMillisByUserId(1), 20);
    EXPECT_NE(userPictures->usersPicturesChecksumByUsersIds({1, 2}), firstChecksum);

    userPictures->deleteUserPictureByUserId(1);
    // Bob never had a picture, yet the deletion is announced for him as well, as the events below
    // show.
    userPictures->deleteUserPictureByUserId(2);
    EXPECT_EQ(userPictures->userPictureLastModifiedUtcMillisByUserId(1), -1);
    EXPECT_EQ(userPictures->usersPicturesChecksumByUsersIds({1, 2}), Sha1::hash(""));
    EXPECT_EQ(events.take(), (QStringList{"UserPictureChanged 1", "UserPictureChanged 1",
                                          "UserPictureDeleted 1", "UserPictureDeleted 2"}));

    expectRefused([&] { return userPictures->createOrUpdateUserPicture(9, "picture", {}); },
                  "User not found by userId=9.");
}

TEST_F(PictureEnginesTest, soDoesThatOfARoom)
{
    roomPictures->createOrUpdateRoomPicture(RoomPicture::of(1, "first", RoomPictureProperties(), 10, 20));
    const QByteArray firstChecksum = roomPictures->roomPicturesChecksumByRoomIds({1});

    roomPictures->createOrUpdateRoomPicture(1, "second", {});
    EXPECT_EQ(roomPictures->findRoomPictureByRoomId(1).m_createdUtcMillis, 10);
    EXPECT_GT(roomPictures->roomPictureLastModifiedUtcMillisByRoomId(1), 20);
    EXPECT_NE(roomPictures->roomPicturesChecksumByRoomIds({1}), firstChecksum);
    // Ann and the room both have id 1, so a picture stored under the wrong kind would show in
    // these counts.
    EXPECT_EQ(roomPictures->roomPictureCount(), 1);
    EXPECT_EQ(userPictures->userPictureCount(), 0);

    roomPictures->deleteRoomPictureByRoomId(1);
    EXPECT_EQ(roomPictures->roomPicturesChecksumByRoomIds({1}), Sha1::hash(""));
    EXPECT_EQ(events.take(),
              (QStringList{"RoomPictureUpdated 1", "RoomPictureUpdated 1", "RoomPictureDeleted 1"}));

    expectRefused([&] { return roomPictures->createOrUpdateRoomPicture(9, "picture", {}); },
                  "Room not found by roomId=9.");
}

TEST_F(PictureEnginesTest, aNewPictureLeavesTheTimesOfTheOthersKnown)
{
    for (const qint64 userId : {1, 2})
        userPictures->createOrUpdateUserPicture(
            UserPicture::of(userId, "old", UserPictureProperties(), 10, 20));
    // The times may take several calls to load; the result is true once no further call is needed.
    while (!userPictures->preloadPictureTimes({1, 2})) {
    }
    const QByteArray checksumOfBob = userPictures->usersPicturesChecksumByUsersIds({2});

    userPictures->createOrUpdateUserPicture(1, "new", {});
    // The row goes without the engine's knowledge. That Bob's checksum stays the same shows it
    // comes from memory, and that Ann's new picture did not discard his time.
    engine.storage()->userPictureDao()->deleteUserPictureByUserId(2);
    EXPECT_EQ(userPictures->usersPicturesChecksumByUsersIds({2}), checksumOfBob);

    engine->clearStorageCache();
    EXPECT_EQ(userPictures->usersPicturesChecksumByUsersIds({2}), Sha1::hash(""));
}

TEST_F(PictureEnginesTest, aThumbnailIsStretchedAndFollowsThePicture)
{
    EXPECT_EQ(userPictures->findUserThumbnailByUserId(1), "");

    userPictures->createOrUpdateUserPicture(1, pngWithStripe(Qt::red), {});
    // White has a blue of 255 and the red stripe one near 0, so a limit of 50 tells them apart
    // despite JPEG losses. The blue stripe is told from white by its red in the same way.
    EXPECT_LT(stripeOf(userPictures->findUserThumbnailByUserId(1)).blue(), 50);
    EXPECT_TRUE(userPictures->pictureAwaitingThumbnail(1).isNull());

    userPictures->createOrUpdateUserPicture(1, pngWithStripe(Qt::blue), {});
    EXPECT_LT(stripeOf(userPictures->findUserThumbnailByUserId(1)).red(), 50);

    userPictures->deleteUserPictureByUserId(1);
    EXPECT_EQ(userPictures->findUserThumbnailByUserId(1), "");

    userPictures->createOrUpdateUserPicture(1, "no image", {});
    EXPECT_EQ(userPictures->findUserThumbnailByUserId(1), "");
    // A failed attempt counts as done: the thumbnail stays empty and the picture is not offered
    // for another try.
    EXPECT_TRUE(userPictures->pictureAwaitingThumbnail(1).isNull());
}

TEST_F(PictureEnginesTest, aThumbnailMadeElsewhereIsKeptOnlyForTheCurrentPicture)
{
    userPictures->createOrUpdateUserPicture(1, "first", {});
    const UserPicture first = userPictures->pictureAwaitingThumbnail(1);
    userPictures->createOrUpdateUserPicture(1, "second", {});

    // The thumbnail of the replaced picture arrives once before that of the current one and once
    // after it. It must neither fill the gap nor overwrite the right one.
    userPictures->keepThumbnail(first, "of the first");
    userPictures->keepThumbnail(userPictures->pictureAwaitingThumbnail(1), "of the second");
    userPictures->keepThumbnail(first, "of the first");

    EXPECT_EQ(userPictures->findUserThumbnailByUserId(1), "of the second");
}

TEST(Thumbnail, isNotMadeOfAnSvg)
{
    const QByteArray svg = R"(<svg width="8" height="8"><rect width="8" height="8"/></svg>)";
    // The same kind of picture packed with gzip starts with 1f8b instead of a tag, so looking for
    // SVG text at the start would miss it.
    const QByteArray packed = hex("1f8b0800000000000203b3292e4b5728cf4c29c9b055b25052c848cd4ccf"
                                  "280131ed6c8a52934bb04ae9dbd9e803b5d901007bfd31e33c000000");

    for (const QByteArray& image : {svg, R"(<?xml version="1.0"?>)" + svg, packed}) {
        // If Qt could not read the bytes, the empty thumbnail would prove nothing about the choice
        // of formats.
        ASSERT_FALSE(QImage::fromData(image).isNull()) << "Qt itself would draw it";
        EXPECT_EQ(makeThumbnail(image), "");
    }
}

TEST(Thumbnail, isMadeOfTheCommonRasterFormatsOnly)
{
    const QImage image(32, 32, QImage::Format_RGB32);
    for (const char* format : {"png", "jpeg", "bmp", "webp", "tiff", "ico", "icns", "wbmp"})
        EXPECT_NE(makeThumbnail(encoded(image, format)), "") << format;
    // Qt reads GIF and TGA but does not write them, so one pixel of each is spelled out by hand.
    const QByteArray gif =
        hex("474946383961 01000100 800000 ffffff 000000 2c 00000000 01000100 00 0202440100 3b");
    // A TGA has no signature at its start, only this one at its end. Its closing zero is added as
    // a character because the end of a string literal is not copied.
    const QByteArray tga =
        hex("000002 0000000000 00000000 01000100 1800 ffffff 00000000 00000000") + "TRUEVISION-XFILE." + '\0';
    EXPECT_NE(makeThumbnail(gif), "");
    EXPECT_NE(makeThumbnail(tga), "");

    // An MNG is its own signature and header, here for 32 by 32 pixels, around the chunks of a
    // PNG. mid(8) takes off the PNG's signature, which must not appear inside.
    const QByteArray mng =
        hex("8a4d4e470d0a1a0a 0000001c 4d484452 00000020 00000020 00000001 00000000 00000000"
            "00000000 00000001 7f7f50b5")
        + encoded(image, "png").mid(8) + hex("00000000 4d454e44 2120f7d5");
    for (const QByteArray& bytes : {mng, encoded(image, "ppm"), encoded(image, "xpm")}) {
        ASSERT_FALSE(QImage::fromData(bytes).isNull()) << "Qt itself would draw it";
        EXPECT_EQ(makeThumbnail(bytes), "");
    }
}

TEST(Thumbnail, isNotMadeOfAFewBytesThatStandForMuchWork)
{
    // 36 million pixels take 4.5 MB at one bit each, but 144 MB once they are unpacked to four
    // bytes each.
    EXPECT_EQ(makeThumbnail(encoded(QImage(6000, 6000, QImage::Format_Mono), "wbmp")), "");

    QByteArray jpeg = encoded(QImage(8, 8, QImage::Format_RGB32), "jpeg");
    const qsizetype scan = jpeg.indexOf("\xFF\xDA");
    // The piece from the scan's marker up to the 2-byte end marker is put in 300 more times. The
    // picture stays 8 by 8, so its dimensions do not give away the work of 301 scans.
    jpeg.insert(scan, jpeg.sliced(scan).chopped(2).repeated(300));
    EXPECT_EQ(makeThumbnail(jpeg), "");
}

TEST(Thumbnail, isSmallAndInTheSameColoursWhateverThePictureBrings)
{
    QImage image(100, 100, QImage::Format_RGB32);
    image.fill(QColor(100, 160, 100));
    image.setText("Comment", QString(1'000'000, 'x'));
    // The padding makes the profile a megabyte long. Its size field must be raised to match for
    // the profile to be read as valid, which the assertion below makes sure of.
    QByteArray profile = QColorSpace(QColorSpace::AdobeRgb).iccProfile() + QByteArray(1'000'000, '\0');
    qToBigEndian(quint32(profile.size()), profile.data()); // it begins with its size
    image.setColorSpace(QColorSpace::fromIccProfile(profile));
    ASSERT_TRUE(image.colorSpace().isValid());

    QBuffer bytes;
    ASSERT_TRUE(image.save(&bytes, "PNG"));
    const QByteArray thumbnail = makeThumbnail(bytes.data());

    // The comment and the profile are a million characters and bytes, so neither can have come
    // along into so small a thumbnail.
    EXPECT_LT(thumbnail.size(), 4096);
    // The thumbnail's bare pixel values are compared with the picture's colour converted to sRGB.
    // Had the profile been dropped without converting, the values would still be the Adobe RGB
    // ones; the margin of 3 is for JPEG rounding.
    image.convertToColorSpace(QColorSpace::SRgb);
    const QColor expected = image.pixelColor(0, 0), found = QImage::fromData(thumbnail).pixelColor(0, 0);
    EXPECT_NEAR(found.red(), expected.red(), 3);
    EXPECT_NEAR(found.green(), expected.green(), 3);
    EXPECT_NEAR(found.blue(), expected.blue(), 3);
}
