/*
 * Checks who belongs to which room: a single relation, the sorted set of relations, the bundle
 * that answers the same questions as the set, and the chart that sends relations together with
 * users and rooms. Expected bytes are put together from the inside out, from propertiesBytes()
 * over a relation to chartBytes(), so lengths written in the outer layers depend on the inner
 * ones. The bundle is tested against the plain set as its model. The chart is also tested for its
 * checksum and for damage at each depth.
 */
#include "model/rooms/UserToRoomRelationBundle.h"
#include "model/rooms/UsersToRoomsChart.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <QRandomGenerator>

using testing::ElementsAre;

namespace {

UserToRoomRelation member(qint64 userId, qint64 roomId, bool isPinned = false)
{
    UserToRoomRelationProperties properties;
    properties.m_isPinned = isPinned;
    return UserToRoomRelation::of(userId, roomId, properties);
}

QByteArray propertiesBytes(bool isPinned)
{
    QByteArray bytes;
    // Four Bools stand under keys 1 to 4, and key 3 is the pin.
    for (char key = 1; key <= 4; ++key)
        bytes += hex("04") + key + hex("00 18 02000000 01") + char(key == 3 && isPinned);
    // The personal permissions are 25 entries of 10 bytes, 250 or hex fa. Their own five-byte
    // header makes it 255, hex ff.
    bytes += hex("040500 18 ff000000 18 fa000000");
    for (char key = 1; key <= 25; ++key)
        bytes += hex("04") + key + hex("00 18 02000000 0202");
    return bytes;
}

UsersToRoomsChart smallChart()
{
    // The relations are given with user 2 first, so the bytes show that they are sorted before
    // they are written.
    return UsersToRoomsChart::of(1, EntityIdToLastModifiedMap{{1, 5}, {2, 6}},
                                 EntityIdToLastModifiedMap{{9, 7}},
                                 UserToRoomRelationSet{member(2, 9, true), member(1, 9)});
}

// Takes the three parts as raw bytes, so a test can damage one and keep the frame around it
// intact.
QByteArray chartBytes(const QByteArray& users, const QByteArray& rooms, const QByteArray& relations)
{
    ArgList args;
    args.appendInt64(1);
    for (const QByteArray& bytes : {users, rooms, relations})
        args.appendByteArray(bytes);
    return args.data();
}

} // namespace

TEST(UserToRoomRelation, isSentAsThreeItemsEvenWhenNull)
{
    for (const bool isPinned : {false, true}) {
        // Hex 2f01 is 303: four Bool entries of 10 bytes, then 3 for key 5, 5 for the length and
        // 255 for the permissions.
        const QByteArray bytes =
            hex("08 0300000000000000  08 0800000000000000  18 2f010000") + propertiesBytes(isPinned);
        UserToRoomRelation read;
        EXPECT_EQ(member(3, 8, isPinned).toByteArray(), bytes);
        EXPECT_TRUE(UserToRoomRelation::fromByteArray(bytes, &read));
        EXPECT_EQ(read, member(3, 8, isPinned));
    }
    // A null relation is written in full with both ids 0, unlike a null chart, which gives no
    // bytes.
    EXPECT_EQ(UserToRoomRelation().toByteArray(), member(0, 0).toByteArray());
}

TEST(UserToRoomRelation, isTheSameMembershipWhateverItsProperties)
{
    EXPECT_NE(member(3, 8), member(3, 8, true));
    EXPECT_TRUE(member(3, 8).isSameEntities(member(3, 8, true)));
    EXPECT_FALSE(member(3, 8).isSameEntities(member(3, 9)));
    // Equality includes the properties, so the two equal relations fall together and the pinned
    // one stays apart.
    EXPECT_EQ(QSet({member(3, 8), member(3, 8), member(3, 8, true)}).size(), 2);
}

TEST(UserToRoomRelationSet, isOrderedByUserThenRoomAndAnswersForBoth)
{
    UserToRoomRelationSet relations{member(2, 7), member(1, 7), member(2, 4), member(3, 4)};
    EXPECT_THAT(relations, ElementsAre(member(1, 7), member(2, 4), member(2, 7), member(3, 4)));
    EXPECT_THAT(relations.userIds(), ElementsAre(1, 2, 3));
    EXPECT_THAT(relations.roomIds(), ElementsAre(4, 7));
    EXPECT_EQ(relations.roomIdToUserIdsMap(), (QMap<qint64, FlatSet<qint64>>{{4, {2, 3}}, {7, {1, 2}}}));
    EXPECT_THAT(relations.selectByRoomId(7), ElementsAre(member(1, 7), member(2, 7)));
    EXPECT_TRUE(relations.findByUserIdAndRoomId(1, 4).isNull());

    // Room 7 takes the relations of user 1 and one of user 2; removing user 2 then leaves just
    // user 3 in room 4.
    relations.removeAllByRoomId(7);
    relations.removeAllByUserId(2);
    EXPECT_EQ(relations.toString(),
              "QString UserToRoomRelationSet[3:4:QString UserToRoomRelationProperties[m_isModerator=false, "
              "m_isArchived=false, m_isPinned=false, m_isNotificationsMuted=false, m_personalRoomPermissions="
                  + RoomPermissions().toString() + "]]");
}

TEST(UserToRoomRelationBundle, answersLikeAPlainSetThroughAnyChanges)
{
    UserToRoomRelationSet plain{member(1, 2), member(2, 2)};
    UserToRoomRelationBundle bundle(plain);
    // The fixed seed repeats the same steps in each run, so a failure can be reproduced.
    QRandomGenerator random(1);
    for (int step = 0; step < 500; ++step) {
        // Five users and five rooms give 25 pairs for 500 steps, so inserts often meet an existing
        // pair, with other properties, and removals often a missing one.
        const qint64 userId = random.bounded(5);
        const qint64 roomId = random.bounded(5);
        if (random.bounded(2)) {
            plain.insert(member(userId, roomId, step % 2));
            bundle.insert(member(userId, roomId, step % 2));
        } else {
            plain.removeByUserIdAndRoomId(userId, roomId);
            bundle.removeByUserIdAndRoomId(userId, roomId);
        }
        // Room 99 never exists, and roomId may itself be 2, so the selection has to cope with
        // unknown and repeated rooms.
        const FlatSet<qint64> roomIds{roomId, 2, 99};
        ASSERT_EQ(bundle.all(), plain);
        ASSERT_EQ(bundle.findByUserIdAndRoomId(userId, roomId), plain.findByUserIdAndRoomId(userId, roomId));
        ASSERT_EQ(bundle.selectByRoomId(roomId), plain.selectByRoomId(roomId));
        ASSERT_EQ(bundle.selectByUserId(userId).toList(),
                  plain.select([&](auto& r) { return r.m_userId == userId; }));
        ASSERT_EQ(bundle.selectByRoomIds(roomIds).toList(),
                  plain.select([&](auto& r) { return roomIds.contains(r.m_roomId); }));
    }
    EXPECT_EQ(bundle.size(), plain.size());

    bundle.clear();
    EXPECT_EQ(bundle.toString(), "QString UserToRoomRelationBundle[m_all.size()=0]");
}

// The digests were worked out with another program, from the layout that clients hash.
TEST(UsersToRoomsChart, hasTheChecksumThatClientsCompute)
{
    EXPECT_EQ(smallChart().checksum(), hex("42b6bbb78cb7c92c09cb53acb3417e207fb4f922"));
    // The null chart has a checksum too, although it is sent as no bytes.
    EXPECT_EQ(UsersToRoomsChart().checksum(), hex("80e331473af6cb0cd7ae6f75793070cfbc4d642b"));
}

TEST(UsersToRoomsChart, printsCountsUnlessAskedForDetails)
{
    const UsersToRoomsChart chart = smallChart();
    // The short form gives sizes only, so its length does not grow with the chart.
    EXPECT_EQ(chart.toString(),
              "QString UsersToRoomsChart[m_targetUserId=1, m_userIdToLastModifiedPairs.size()=2, "
              "m_roomIdToLastModifiedPairs.size()=1, m_userToRoomRelations.size()=2]");
    EXPECT_EQ(chart.toDetailedString(),
              "QString UsersToRoomsChart[m_targetUserId=1, m_userIdToLastModifiedPairs="
                  + chart.m_userIdToLastModifiedPairs.toString()
                  + ", m_roomIdToLastModifiedPairs=" + chart.m_roomIdToLastModifiedPairs.toString()
                  + ", m_userToRoomRelations=" + chart.m_userToRoomRelations.toString() + ']');
}

TEST(UsersToRoomsChart, isSentAsFourItemsOrWhenNullAsNoBytes)
{
    // Users and rooms are bare pairs of id and time, 16 bytes each and without tags. A relation
    // takes 326 bytes, hex 4601: twice 9 for the ids, then 5 and 303 for the properties.
    const QByteArray bytes =
        chartBytes(hex("0100000000000000 0500000000000000  0200000000000000 0600000000000000"),
                   hex("0900000000000000 0700000000000000"),
                   hex("18 46010000") + member(1, 9).toByteArray() + hex("18 46010000")
                       + member(2, 9, true).toByteArray());
    ArgList expected;
    expected.appendByteArray(bytes);
    expected.appendByteArray({});

    ArgList args;
    WireItem<UsersToRoomsChart>::write(args, smallChart());
    WireItem<UsersToRoomsChart>::write(args, UsersToRoomsChart());
    EXPECT_EQ(args, expected);

    // Two charts in a row show that reading one takes exactly one item and that an empty one does
    // not count as an error.
    ArgReader reader(expected);
    EXPECT_EQ(WireItem<UsersToRoomsChart>::read(reader), smallChart());
    EXPECT_EQ(WireItem<UsersToRoomsChart>::read(reader), UsersToRoomsChart());
    EXPECT_FALSE(reader.hasError());
}

TEST(UsersToRoomsChart, logsDamageFromTheInsideOut)
{
    const QString wrongArgs = "Wrong args:";
    const std::pair<QByteArray, QStringList> cases[] = {
        {{}, {wrongArgs}},
        {hex("ff"), {"Cannot create args"}},
        {chartBytes(QByteArray(20, 0), {}, {}), {"Invalid byteArray.length(): 20", wrongArgs}},
        {chartBytes({}, {}, hex("ff")), {"Cannot create args", wrongArgs}},
        {chartBytes({}, {}, hex("0101")), {wrongArgs, wrongArgs}},
        {chartBytes({}, {}, hex("18 00000000")), {wrongArgs, wrongArgs, wrongArgs}},
    };
    LogCapture log;
    for (const auto& [bytes, beginnings] : cases) {
        SCOPED_TRACE(bytes.toHex().data());
        UsersToRoomsChart chart = smallChart();
        EXPECT_FALSE(UsersToRoomsChart::fromByteArray(bytes, &chart));
        // A failed read must not leave a half-filled chart behind.
        EXPECT_EQ(chart, smallChart());

        QStringList lines = log.take();
        for (QString& line : lines)
            line = line.section(" \"", 0, 0);
        EXPECT_EQ(lines, beginnings);
    }
}
