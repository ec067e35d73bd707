/*
 * Sends camera pictures through a running server and checks who receives them, in what quality and
 * at what cost in memory. Ordinary frames reach those who have switched on a room in which the
 * sender is switched on too, while snapshots need no switch. The tests on slow receivers wait for
 * the others in every round, so that one device's lag can be told from a general standstill.
 */
#include "Studio.h"

#include "network/impl/FrameWriter.h"
#include "support/Sanitizers.h"

#include <QDeadlineTimer>

namespace {

using Camera = Studio;

SvcVideoFrame frameOfThreeLayers()
{
    QList<SvcVideoFrameLayer> layers;
    for (const char* data : {"base", "better", "best"})
        layers += SvcVideoFrameLayer::of(QSize(4, 3), 100, data);
    return SvcVideoFrame::of(1, false, layers, QSize(4, 3));
}

TEST_F(Camera, reachesEveryConnectionOfThoseWhoWatchAndNobodyElse)
{
    const qint64 privateRoomId = anns.ask<CreatePrivateRoomRequest>(Bob).createdRoomId();
    for (Device* device : {&bobs, &eves, &logIn(Ann)})
        device->switchOn({Lobby, privateRoomId});
    // Ann's own device is still off, so nobody sees her, though the others are ready.
    EXPECT_EQ(whoSeesCamera(anns), "");

    anns.switchOn({Lobby, privateRoomId});
    // Bob shares two rooms with Ann but gets the frame once; a second copy would read "bob bob".
    EXPECT_EQ(whoSeesCamera(anns), "bob ann2");
    EXPECT_EQ(whoSeesCamera(eves), "");

    // The new connection continues Bob's session and needs no switching on of its own. Cat is only
    // in the lobby, which Ann leaves next.
    resume(bobs);
    cats.switchOn({Lobby});
    anns.switchOn({privateRoomId});
    anns.setEcho(&UserSessionDiagnosticSettings::m_isVideoEchoEnabled);
    EXPECT_EQ(whoSeesCamera(anns), "ann bob ann2 bob2");
}

TEST_F(Camera, hasFewerLayersForAReceiverWhoLags)
{
    for (Device* device : {&anns, &bobs, &cats})
        device->switchOn({Lobby});
    const SvcVideoFrame frame = frameOfThreeLayers();

    // By Bob's clock each frame takes an hour, by Cat's no time.
    SvcVideoFrameEvent forBob, forCat;
    const QDeadlineTimer end(30'000);
    do {
        anns.ask<TransmitSvcVideoFrameRequest>(frame);
        forBob = bobs.waitFor<SvcVideoFrameEvent>();
        forCat = cats.waitFor<SvcVideoFrameEvent>();
        const qint64 eventId = forBob.svcVideoFrameEventId();
        bobs.send(SvcVideoFrameEventConfirmationCommand(eventId, eventId * 3'600'000));
        cats.send(SvcVideoFrameEventConfirmationCommand(forCat.svcVideoFrameEventId(), 0));
        // Both confirmations must be handled before the next frame is sent, as they decide its
        // layers.
        bobs.catchUp();
        cats.catchUp();
    } while (forBob.svcVideoFrame() == frame && !end.hasExpired());

    // The loop stops at the first frame that differs, so just "best" is gone. If the time runs out
    // first, this fails.
    EXPECT_EQ(forBob.svcVideoFrame().m_layers, frame.m_layers.first(2));
    EXPECT_EQ(forCat.svcVideoFrame(), frame);
}

TEST_F(Camera, isNotHeldUpByAWatcherWhoNeverReads)
{
    for (Device* device : {&anns, &bobs, &cats})
        device->switchOn({Lobby});
    TarnelVideoFrame frame;
    frame.m_isNull = false;
    frame.m_encodedData = QByteArray(1'000'000, 'v');
    const qint64 bytesBefore = program.residentBytes();

    cats.stopReading();
    // At least three times the backlog limit is sent while memory may grow by less than two, so
    // keeping everything for Cat would be noticed.
    for (qint64 sent = 0; sent < 3 * FrameWriter::MaxBacklogSize; sent += frame.m_encodedData.size()) {
        anns.ask<TransmitVideoFrameRequest>(frame);
        bobs.waitFor<VideoFrameEvent>();
        bobs.catchUp(); // a client that only listens is cut off for its silence
    }

    // Sanitizers use extra memory of their own, which would spoil the measurement.
    if (!IsSanitized) {
        EXPECT_LT(program.residentBytes() - bytesBefore, 2 * FrameWriter::MaxBacklogSize);
    }
}

TEST_F(Camera, snapshotsGoToAllWhoShareARoomAndOnlyInTheSendersName)
{
    EXPECT_EQ(eves.askForServerError(CameraSnapshotBroadcast(Ann, "forged")),
              "session->userId() != broadcast.userId()");
    anns.send(CameraSnapshotBroadcast(Ann, "picture"));
    anns.catchUp();

    // No one has switched anything on here, and Ann gets her own picture back. Eve shares no room
    // with her.
    EXPECT_EQ(whoGot<CameraSnapshotBroadcast>(
                  [](const auto& broadcast) { EXPECT_EQ(broadcast.cameraSnapshotImageData(), "picture"); }),
              "admin ann bob cat");
}

} // namespace
