#include "client_server_protocol/NetworkMessageType.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using namespace client_server_protocol;
using namespace testing;

TEST(NetworkMessageType, announcesEveryCodeWithUnknownAndTheCompressionMark)
{
    const QList<qint16> codes = NetworkMessageType::all().toList();

    ASSERT_EQ(codes.size(), std::ssize(NetworkMessageType::rows));
    EXPECT_THAT(codes.first(7), ElementsAre(0, 1, 2, 3, 4, 6, 7));
    EXPECT_EQ(codes.last(), 32512);
    EXPECT_EQ(NetworkMessageType::fromInt(32512).name(), "NetworkMessageWithCompressedArgsDataMark");
}

TEST(NetworkMessageType, takesANumberWithoutAMessageForUnknown)
{
    LogCapture log;
    for (int number : {5, -1, 32511, 65535, 65537}) {
        EXPECT_EQ(NetworkMessageType::fromInt(number).value(), NetworkMessageType::Unknown);
        EXPECT_THAT(log.take(), ElementsAre("Unexpected value: " + QString::number(number)));
    }
}

TEST(NetworkMessageType, givesEachResponseTheCodeAfterItsRequest)
{
    for (qint16 code : NetworkMessageType::all()) {
        const QString name = NetworkMessageType::fromInt(code).name();
        if (!name.endsWith("Request"))
            continue;
        const int responseCode = name == "InitConnectionRequest" ? 6 : code + 1;
        EXPECT_EQ(NetworkMessageType::fromInt(responseCode).name(), name.chopped(7) + "Response");
    }
}

TEST(NetworkMessageType, sparesPicturesAndMediaTheCompression)
{
    QStringList spared;
    for (qint16 code : NetworkMessageType::all()) {
        if (const auto type = NetworkMessageType::fromInt(code); !type.isCompressionWorthIt())
            spared.append(type.name());
    }
    EXPECT_THAT(spared,
                ElementsAre("UserPictureResponse", "CameraSnapshotBroadcast", "UserPictureChangedEvent",
                            "TransmitAudioFrameCommand", "AudioFrameEvent", "TransmitSvcVideoFrameRequest",
                            "SvcVideoFrameEvent", "SetUserPictureRequest", "UserThumbnailsResponse",
                            "SendScreenVideoFrameRequest", "ScreenVideoFrameEvent",
                            "TransmitVideoFrameRequest", "VideoFrameEvent", "TransmitOpusFrameCommand",
                            "OpusFrameEvent"));
}
