#include "client_server_protocol/NetworkMessageType.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using namespace client_server_protocol;
using namespace testing;

TEST(NetworkMessageType, announcesEveryCodeWithUnknownAndTheCompressionMark)
{
    const QList<qint16> codes = NetworkMessageType::all().toList();

    ASSERT_EQ(codes.size(), 322);
    EXPECT_THAT(codes.first(7), ElementsAre(0, 1, 2, 3, 4, 6, 7));
    EXPECT_THAT(codes.last(4), ElementsAre(423, 424, 425, 32512));
    EXPECT_EQ(NetworkMessageType::fromInt(32512).name(), "NetworkMessageWithCompressedArgsDataMark");
}

TEST(NetworkMessageType, takesANumberWithoutAMessageForUnknown)
{
    LogCapture log;
    for (int number : {5, -1, 426, 65535, 65537}) {
        EXPECT_EQ(NetworkMessageType::fromInt(number).value(), NetworkMessageType::Unknown);
        EXPECT_THAT(log.take(), ElementsAre("Unexpected value: " + QString::number(number)));
    }
}

TEST(NetworkMessageType, givesEachResponseTheCodeAfterItsRequest)
{
    int requestCount = 0;
    for (qint16 code : NetworkMessageType::all()) {
        const QString name = NetworkMessageType::fromInt(code).name();
        if (!name.endsWith("Request"))
            continue;
        ++requestCount;
        const int responseCode = name == "InitConnectionRequest" ? 6 : code + 1;
        EXPECT_EQ(NetworkMessageType::fromInt(responseCode).name(), name.chopped(7) + "Response");
    }
    EXPECT_EQ(requestCount, 135);
}

TEST(NetworkMessageType, sparesPicturesAndMediaTheCompression)
{
    QList<qint16> spared = NetworkMessageType::all().toList();
    spared.removeIf([](qint16 code) { return NetworkMessageType::fromInt(code).isCompressionWorthIt(); });

    EXPECT_THAT(spared, ElementsAre(20, 51, 132, 161, 162, 163, 165, 176, 209, 245, 247, 378, 380, 394, 395));
}
