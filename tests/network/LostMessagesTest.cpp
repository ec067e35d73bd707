// What becomes of messages for which a client has no room, and how he hears of it.
#include "PingServer.h"
#include "client_server_protocol/messages/AttachmentTransfer.h"
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Diagnostics.h"
#include "client_server_protocol/messages/ScreenSharing.h"
#include "client_server_protocol/messages/Video.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

constexpr int MiB = 1024 * 1024;

// Otherwise its frame would still be in the making when the client reads again.
OutgoingMessage madeAtOnce(const OutgoingMessage& message)
{
    message.frame(Compression::Forbidden);
    return message;
}

class LostMessages : public PingServer
{
protected:
    // Until some are lost, which takes more than the 40 MiB that the server keeps: the system's own buffers
    // take several MiB as well.
    void sendMoreThanFits()
    {
        m_log.take();
        m_client.stopReading();
        for (int i = 0; i < 30; ++i)
            m_connection->sendToClient(m_largeEvent);
        ASSERT_TRUE(waitUntil([&] { return m_log.contains("m_outBuffer is full"); }));
    }

    template<class Message>
    qsizetype arrivedCount() const
    {
        return std::ranges::count_if(
            m_client.inbox(), [](const auto& message) { return message->template as<Message>() != nullptr; });
    }

    TestClient m_client{port()};
    TcpConnection* const m_connection = connectionOf(m_client);
    const OutgoingMessage m_largeEvent = madeAtOnce(ServerErrorEvent(QString(4 * MiB, 'x')));
};

VideoFrameEvent pictureOf(int size, bool isKeyFrame)
{
    TarnelVideoFrame frame;
    frame.m_isNull = false;
    frame.m_isKeyFrame = isKeyFrame;
    frame.m_encodedData = QByteArray(size, 'x');
    return VideoFrameEvent(1, frame);
}

TEST_F(LostMessages, areFollowedByOneOrderToSynchroniseEachTime)
{
    for (int round = 0; round < 2; ++round) {
        sendMoreThanFits();
        m_client.resumeReading();
        m_client.waitFor<DataSyncRequiredEvent>();

        EXPECT_GE(arrivedCount<ServerErrorEvent>(), 9);
        EXPECT_THAT(m_client.takeAll<DataSyncRequiredEvent>(), IsEmpty());
        m_client.takeEverything();
    }
}

TEST_F(LostMessages, areNeitherUdpKeysNorSmallAnswers)
{
    sendMoreThanFits();
    for (int i = 0; i < 2 * MiB / 1'000; ++i)
        m_connection->sendToClient(ServerErrorEvent(QString(1'000, 'x')));
    m_connection->sendToClient(UdpCryptKeyChangedEvent(QByteArray(32, 'k')));
    m_connection->sendToClient(LogoutResponse(7));

    m_client.resumeReading();
    EXPECT_EQ(m_client.waitFor<UdpCryptKeyChangedEvent>().udpCryptKey(), QByteArray(32, 'k'));
    EXPECT_EQ(m_client.waitFor<LogoutResponse>().requestId(), 7);
}

TEST_F(LostMessages, areReplacedByFailuresIfTheyAreAnswers)
{
    const QByteArray tooLarge(9 * MiB, 'x');
    m_connection->sendToClient(AttachmentChunkResponse(7, 1, 0, tooLarge));
    const auto failure = m_client.waitFor<AttachmentChunkResponse>();
    EXPECT_EQ(failure.requestId(), 7);
    EXPECT_EQ(failure.error().errorText(), "The answer is too large to be sent: AttachmentChunkResponse");

    // This one has no place for an error.
    m_connection->sendToClient(ServerCrashReportsResponse(8, QStringList(QString(tooLarge))));
    EXPECT_EQ(m_client.waitFor<ServerErrorEvent>().explanation(),
              "The answer is too large to be sent: ServerCrashReportsResponse");

    // To synchronise would bring the same answers again.
    EXPECT_THAT(m_client.takeAll<DataSyncRequiredEvent>(), IsEmpty());

    const OutgoingMessage chunk = madeAtOnce(AttachmentChunkResponse(9, 1, 0, QByteArray(5 * MiB, 'x')));
    sendMoreThanFits();
    m_connection->sendToClient(chunk);
    m_client.resumeReading();
    EXPECT_TRUE(m_client.waitFor<AttachmentChunkResponse>().error().hasError());
}

TEST_F(LostMessages, ofAVideoAreManyBeforeOthersHaveToWaitForLong)
{
    m_client.stopReading();
    const OutgoingMessage picture = ScreenVideoFrameEvent(1, 2, QByteArray(MiB, 'x'));
    for (int i = 0; i < 30; ++i)
        m_connection->sendToClient(picture);
    m_connection->sendToClient(pictureOf(7 * MiB, /*isKeyFrame=*/false));
    m_connection->sendToClient(pictureOf(7 * MiB, /*isKeyFrame=*/true));
    m_connection->sendToClient(ServerErrorEvent("news"));

    m_client.resumeReading();
    m_client.waitFor<ServerErrorEvent>();
    EXPECT_THAT(arrivedCount<ScreenVideoFrameEvent>(), AllOf(Ge(2), Le(15))); // the system takes some
    EXPECT_TRUE(m_client.waitFor<VideoFrameEvent>().videoFrame().m_isKeyFrame);
    EXPECT_THAT(m_client.takeAll<VideoFrameEvent>(), IsEmpty());
    EXPECT_THAT(m_client.takeAll<DataSyncRequiredEvent>(), IsEmpty());
}

TEST_F(LostMessages, areNotThePicturesBehindALargeKeyFrame)
{
    m_client.stopReading();
    for (int i = 0; i < 3; ++i)
        m_connection->sendToClient(m_largeEvent); // more than the system takes
    constexpr int PictureCount = 20;
    m_connection->sendToClient(ScreenVideoFrameEvent(1, 2, QByteArray(3 * MiB, 'x')));
    for (int i = 1; i < PictureCount; ++i)
        m_connection->sendToClient(ScreenVideoFrameEvent(1, 2, QByteArray(MiB / PictureCount, 'x')));
    m_connection->sendToClient(LogoutResponse(7));

    m_client.resumeReading();
    m_client.waitFor<LogoutResponse>();
    EXPECT_EQ(arrivedCount<ScreenVideoFrameEvent>(), PictureCount);
}

} // namespace
