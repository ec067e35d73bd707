#include "model/rooms/RoomPicture.h"
#include "model/rooms/RoomSet.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using testing::ElementsAre;

namespace {

Room room(qint64 roomId, RoomType roomType = RoomType::Public)
{
    return Room::of(roomId, roomType, "Hall", RoomProperties(), 1, 2);
}

ArgList listOf(const QByteArrayList& byteArrays)
{
    ArgList args;
    for (const QByteArray& bytes : byteArrays)
        args.appendByteArray(bytes);
    return args;
}

} // namespace

TEST(RoomProperties, writeAllFourKeys)
{
    const RoomProperties properties = RoomProperties::of(RoomPermissions::allDenied(), true, false, false);
    const QByteArray bytes =
        hex("040100 18 ff000000 18 fa000000") + RoomPermissions::allDenied().toByteArray()
        + hex("040200 18 02000000 0101  040300 18 02000000 0100  040400 18 02000000 0100");
    EXPECT_EQ(properties.toByteArray(), bytes);
    EXPECT_EQ(RoomProperties::fromByteArray(bytes), properties);
}

TEST(RoomProperties, takeTheDefaultForWhatIsMissingOrDamaged)
{
    const RoomProperties defaults = RoomProperties::of(RoomPermissions(), false, false, true);
    LogCapture log;
    for (const char* digits : {"", "ff", "040400 18 02000000 0200"})
        EXPECT_EQ(RoomProperties::fromByteArray(hex(digits)), defaults) << digits;
    EXPECT_EQ(log.take(), QStringList());

    EXPECT_EQ(
        RoomProperties::fromByteArray(hex("040100 18 06000000 18 01000000 ff  040300 18 02000000 0101")),
        RoomProperties::of(RoomPermissions(), false, true, true));
    EXPECT_EQ(log.take(), QStringList{"ArgMap::fromByteArray failed"});
}

TEST(Room, isSentAsSixItems)
{
    const auto bytesWith = [](const char* roomType) {
        return hex("08 0700000000000000") + hex(roomType) + hex("1a 04000000") + "Hall"
               + listOf({RoomProperties().toByteArray()}).data()
               + hex("08 0100000000000000  08 0200000000000000");
    };
    EXPECT_EQ(room(7).toByteArray(), bytesWith("0201"));

    LogCapture log;
    Room read;
    EXPECT_TRUE(Room::fromByteArray(bytesWith("0205"), &read));
    EXPECT_EQ(read, room(7, RoomType::Private));
    EXPECT_EQ(log.take(), QStringList{"Unexpected value: 5"});
}

TEST(RoomSet, selectsByTypeAndPrintsItsRooms)
{
    const RoomSet rooms{room(3), room(2, RoomType::Private), room(1)};
    EXPECT_THAT(rooms.roomsByRoomType(RoomType::Public).roomIds(), ElementsAre(1, 3));
    EXPECT_EQ(rooms.roomsByRoomTypes(RoomType::all()), rooms);
    EXPECT_EQ(rooms.roomsByRoomTypes({}).toString(), "QString RoomSet[]");
    EXPECT_EQ(
        RoomSet({room(7), Room()}).toString(),
        "QString RoomSet[QString Room[Null], QString Room[m_roomId=7, m_roomType.name()=Public, "
        "m_roomName=Hall, "
        "m_properties=QString RoomProperties[m_specificRoomPermissions="
            + RoomPermissions().toString()
            + ", m_autoAddNewUsersToThisRoom=false, m_canUserSelfAddToThisRoom=false, "
              "m_canUserSelfRemoveFromThisRoom=true], m_createdUtcMillis=1, m_lastModifiedUtcMillis=2]]");
}

TEST(RoomSet, isSentAsAnItemForEachRoomAndOrderedOnReading)
{
    const QByteArray one = room(1).toByteArray();
    const QByteArray two = room(2).toByteArray();
    const RoomSet rooms{room(2), room(1), Room()};

    ArgList args;
    WireItem<RoomSet>::write(args, rooms);
    EXPECT_EQ(args, listOf({listOf({{}, one, two}).data()}));

    ArgReader reader(listOf({listOf({two, one, {}, two}).data()}));
    EXPECT_EQ(WireItem<RoomSet>::read(reader), rooms);
    EXPECT_FALSE(reader.hasError());
}

TEST(RoomSet, logsOnceWhyItCannotBeRead)
{
    const QByteArray one = room(1).toByteArray();
    const std::pair<QByteArray, QString> cases[] = {
        {hex("ff"), R"("Cannot create ArgList from QByteArray")"},
        {listOf({one}).data() + hex("06 00000000"), R"("Cannot read QByteArray by index 1")"},
        {listOf({one, one.chopped(9)}).data(), R"("Cannot read qint64 by index 5")"},
    };
    LogCapture log;
    for (const auto& [bytes, complaint] : cases) {
        ArgReader reader(listOf({bytes}));
        WireItem<RoomSet>::read(reader);
        EXPECT_TRUE(reader.hasError());
        EXPECT_EQ(log.take(), QStringList{complaint});
    }
}

TEST(RoomPicture, isSentEvenWithoutAnImage)
{
    const RoomPicture deleted = RoomPicture::of(7, QByteArray(), RoomPictureProperties(), 0, 0);
    EXPECT_EQ(deleted.toByteArray(),
              hex("08 0700000000000000  18 00000000  18 00000000  08 0000000000000000  08 0000000000000000"));
    EXPECT_EQ(
        deleted.toString(),
        "QString RoomPicture[m_roomId=7, m_imageData.size()=0, "
        "m_properties=QString RoomPictureProperties[], m_createdUtcMillis=0, m_lastModifiedUtcMillis=0]");
    EXPECT_EQ(RoomPicture().toByteArray(), QByteArray());
}
