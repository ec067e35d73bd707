/*
 * Checks how an OutgoingMessage turns an event into framed bytes, how it renumbers itself without
 * being built anew, and when it reports that encoding would be slow. A frame exists in two forms,
 * with compression allowed or forbidden, and the tests ask for each form on its own.
 */
#include "client_server_protocol/OutgoingMessage.h"
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Video.h"
#include "serialization/DataFrame.h"
#include "support/Test.h"

#include <future>
#include <latch>

using namespace client_server_protocol;

TEST(OutgoingMessage, isRenumberedAsIfItHadBeenMadeWithThatNumber)
{
    const QList layers{SvcVideoFrameLayer::of(QSize(4, 3), 100, QByteArray(1001, char(0xf7)))};
    const SvcVideoFrame frame = SvcVideoFrame::of(1, true, layers, QSize(4, 3));
    const OutgoingMessage original = SvcVideoFrameEvent(200, 7, frame);

    // In two's complement 1 has one nonzero byte, 0x1ff80 has three (01 ff 80) and -2 has all
    // eight, so a number patched at the wrong place or width shows up.
    for (const qint64 number : {1LL, 0x1ff'80LL, -2LL}) {
        // One side allows compression and the other forbids it, so this also requires that the
        // video event has the same bytes in both modes.
        EXPECT_EQ(original.renumbered(number).frame(Compression::Allowed),
                  OutgoingMessage(SvcVideoFrameEvent(number, 7, frame)).frame(Compression::Forbidden));
    }
}

TEST(OutgoingMessage, givesTheFramedByteForm)
{
    for (int length : {251, 252}) {
        const ServerErrorEvent event(QString(length, 'x'));
        const OutgoingMessage outgoing = event;
        for (Compression compression : {Compression::Allowed, Compression::Forbidden})
            EXPECT_EQ(outgoing.frame(compression), DataFrame(event.toByteArray(compression)).toByteArray());
    }
}

TEST(OutgoingMessage, givesAllThreadsTheSameTwoFrames)
{
    constexpr int ThreadCount = 8;
    const OutgoingMessage outgoing = ServerErrorEvent(QString(1'000'000, 'x'));
    const auto compressionOf = [](int thread) {
        return thread % 2 ? Compression::Allowed : Compression::Forbidden;
    };

    // Holds the threads back until all eight have arrived, so that their first calls of frame()
    // can overlap.
    std::latch start(ThreadCount);
    std::vector<std::future<QByteArray>> frames;
    for (int i = 0; i < ThreadCount; ++i) {
        frames.push_back(std::async(std::launch::async, [&, i, copy = outgoing] {
            start.arrive_and_wait();
            return copy.frame(compressionOf(i));
        }));
    }

    // isSharedWith() compares buffers, not contents: a thread that had made an equal frame of its
    // own would fail here.
    for (int i = 0; i < ThreadCount; ++i)
        EXPECT_TRUE(frames[i].get().isSharedWith(outgoing.frame(compressionOf(i)))) << i;
}

TEST(OutgoingMessage, isSlowToEncodeWhileALargeFrameIsStillToBeMade)
{
    const auto chartOf = [](qint64 memberCount) {
        UserToRoomRelationSet members;
        for (qint64 userId = 1; userId <= memberCount; ++userId)
            members.insert(UserToRoomRelation::of(userId, 1, UserToRoomRelationProperties()));
        const EntityIdToLastModifiedMap none;
        return OutgoingMessage(UsersToRoomsChartResponse(1, UsersToRoomsChart::of(1, none, none, members)));
    };
    EXPECT_FALSE(chartOf(50).isSlowToEncode(Compression::Allowed));

    const OutgoingMessage large = chartOf(5'000);
    EXPECT_TRUE(large.isSlowToEncode(Compression::Forbidden));
    // The result is dropped because the call matters for its effect: the uncompressed frame now
    // exists and is no longer slow, while the compressed one has still to be made.
    large.frame(Compression::Forbidden);
    EXPECT_FALSE(large.isSlowToEncode(Compression::Forbidden));
    EXPECT_TRUE(large.isSlowToEncode(Compression::Allowed));
}
