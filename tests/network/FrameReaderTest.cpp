#include "network/impl/FrameReader.h"
#include "support/LogCapture.h"
#include "support/Test.h"

namespace {

TEST(FrameReader, findsAFrameBehindMuchGarbageWhereverTheStreamIsCut)
{
    const LogCapture log;
    const QByteArray frame = DataFrame("payload").toByteArray();
    for (int cut = 0; cut < frame.size(); ++cut) {
        FrameReader reader;
        reader.append(QByteArray(100'000, 'Q') + frame.first(cut));
        EXPECT_TRUE(reader.takeFrame().isNull()) << cut;
        reader.append(frame.sliced(cut));
        EXPECT_EQ(reader.takeFrame().data(), "payload") << cut;
    }
}

TEST(FrameReader, countsGarbageOnlySinceTheLastIntactFrame)
{
    const LogCapture log;
    const QByteArray garbage(FrameReader::MaxGarbageSize * 2 / 3, 'x');
    FrameReader reader;
    const auto isHopelessAfter = [&](const QByteArray& bytes) {
        reader.append(bytes);
        reader.takeFrame();
        return reader.isHopeless();
    };

    EXPECT_FALSE(isHopelessAfter(garbage));
    EXPECT_FALSE(isHopelessAfter(DataFrame(QByteArray(DataFrame::MaxPayloadSize, 'y')).toByteArray()));
    EXPECT_FALSE(isHopelessAfter(garbage));
    EXPECT_TRUE(isHopelessAfter(garbage));
}

} // namespace
