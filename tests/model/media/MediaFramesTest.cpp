/*
 * Checks how audio and video frames are written to bytes, read back and printed. Three of the
 * frame types are sequences of tagged items, while the old audio frame is a fixed header followed
 * by raw data. The cases change single bytes, counts or lengths to show which input a reader
 * refuses and which it accepts with altered values.
 */
#include "model/ByteForm.h"
#include "model/media/AudioFrames.h"
#include "model/media/SvcVideoFrame.h"
#include "model/media/TarnelVideoFrame.h"

namespace {

SvcVideoFrame svcFrame(const QList<SvcVideoFrameLayer>& layers, QSize originalSize = {640, 360})
{
    return SvcVideoFrame::of(7, true, layers, originalSize);
}

const auto baseLayer = SvcVideoFrameLayer::of(QSize(2, 1), 100, "a");
const auto topLayer = SvcVideoFrameLayer::of(QSize(4, 2), 200, "b");

// Both layers, whatever the count says.
QByteArray svcBytes(const char* layerCount)
{
    // Sequence number, key frame flag and count come first. A layer is then three items: a size, a
    // bitrate and its data. The original size, 640 by 360, comes last, so a wrong count makes the
    // reader look for it in the wrong place.
    return hex("0607000000 0101 06") + hex(layerCount)
           + hex("1e0200000001000000 0664000000 180100000061  1e0400000002000000 06c8000000 180100000062"
                 "1e8002000068010000");
}

} // namespace

TEST(MediaFrames, areNoBytesWhenNull)
{
    // A null frame writes nothing, and reading nothing gives the null frame back without a log
    // line.
    expectByteForm(TarnelAudioFrame(), {});
    expectByteForm(OldTarnelAudioFrame(), {});
    expectByteForm(SvcVideoFrame(), {});
    expectByteForm(TarnelVideoFrame(), {});
}

TEST(MediaFrames, printTheirDefaultsWhenNullAndNeverTheirData)
{
    EXPECT_EQ(TarnelAudioFrame().toString(),
              "QString TarnelAudioFrame[m_encodedData.size()=0, m_rtpSequenceNumber=0, m_rtpTimestamp=0]");
    EXPECT_EQ(OldTarnelAudioFrame().toString(), "QString OldTarnelAudioFrame[m_encodedData.size()=0, "
                                                "m_sequenceNumber=-1, m_timestampUtcMillis=-1]");
    EXPECT_EQ(SvcVideoFrame().toString(), "QString SvcVideoFrame[m_sequenceNumber=0, m_isKeyFrame=false, "
                                          "m_layers.size()=0, m_originalSize=QSize[-1x-1]]");
    EXPECT_EQ(baseLayer.toString(),
              "QString SvcVideoFrameLayer[m_resolution=QSize[2x1], m_bitrate=100, m_data.size()=1]");
    EXPECT_EQ(TarnelVideoFrame().toString(),
              "QString TarnelVideoFrame[m_videoCodingFormat.name()=Undefined, m_encodedData.size()=0, "
              "m_streamIndex=-1, m_isKeyFrame=false, m_duration=0, m_presentationTimestamp=-1, "
              "m_decompressionTimestamp=-1, m_timestampsTimeBase=QSize[-1x-1], m_auxiliaryData.size()=0]");
}

TEST(TarnelAudioFrame, isThreeItems)
{
    expectByteForm(TarnelAudioFrame::of("a", 2, 3), hex("180100000061 050200 0703000000"));
    // The sequence number has tag 04 here instead of 05; the width of 2 bytes is the same, but the
    // type is still checked.
    expectRefused<TarnelAudioFrame>(hex("180100000061 040200 0703000000"));
}

TEST(TarnelAudioFrame, takesItsChannelCountFromTheFirstByte)
{
    // Only bit 0x04 of the first byte decides: fb has every other bit set and still means one
    // channel. In 0004 the bit is in the second byte and does not count. An empty packet has no
    // channels.
    const std::pair<const char*, int> counts[] = {{"04", 2}, {"0004", 1}, {"fb", 1}, {"", 0}};
    for (const auto& [packet, count] : counts)
        EXPECT_EQ(TarnelAudioFrame::of(hex(packet), 0, 0).channelCount(), count) << packet;
}

TEST(OldTarnelAudioFrame, isAHeaderOf23BytesAndTheData)
{
    const QByteArray numbers = hex("0100000000000000 0200000000000000");
    // The header is 1 + 6 + 16 = 23 bytes. Of the two numbers, the last argument is written first.
    expectByteForm(OldTarnelAudioFrame::of("ab", 2, 1), hex("01 0180bb010a00") + numbers + "ab");
    // The six bytes after the first are not checked on reading, and a header without data is
    // enough. A first byte of 02 or a header one byte short is refused.
    expectRead(hex("01 ffffffffffff") + numbers, OldTarnelAudioFrame::of("", 2, 1));
    expectRefused<OldTarnelAudioFrame>(hex("01 0180bb010a00") + numbers.chopped(1));
    expectRefused<OldTarnelAudioFrame>(hex("02 0180bb010a00") + numbers);
}

TEST(SvcVideoFrame, countsItsLayers)
{
    expectByteForm(svcFrame({baseLayer, topLayer}), svcBytes("02000000"));
    expectByteForm(svcFrame({}), hex("0607000000 0101 0600000000 1e8002000068010000"));
}

TEST(SvcVideoFrame, readsNoMoreLayersThanAreCountedAndPresent)
{
    // After one layer the reader expects the original size and finds the size of the top layer, 4
    // by 2; the bytes left over are ignored.
    expectRead(svcBytes("01000000"), svcFrame({baseLayer}, topLayer.m_resolution));
    // The count is -1, so no layer is read and the size of the base layer is taken for the
    // original size.
    expectRead(svcBytes("ffffffff"), svcFrame({}, baseLayer.m_resolution));
    // A third layer would start with the 640 by 360 at the end and then lack a bitrate. The
    // largest int, used next, is refused as well.
    expectRefused<SvcVideoFrame>(svcBytes("03000000"));
    expectRefused<SvcVideoFrame>(svcBytes("ffffff7f"));
}

TEST(TarnelVideoFrame, isNineItemsAndIsReadEvenInAnUnknownFormat)
{
    const auto frame = [](VideoCodingFormat format) {
        return TarnelVideoFrame::of(format, "a", 1, true, 2, 3, 4, QSize(1, 30), "x");
    };
    const QByteArray rest = hex("180100000061 0601000000 0101 080200000000000000 080300000000000000"
                                "080400000000000000 1e010000001e000000 180100000078");
    expectByteForm(frame(VideoCodingFormat::AV1), hex("0204") + rest);
    // No format has the number 9, so it becomes Undefined with a log line, and the other eight
    // items are still read.
    expectRead(hex("0209") + rest, frame(VideoCodingFormat::Undefined), {"Unexpected intValue: 9"});
    // The last item is a tag, a 4-byte length and one byte, so 6 bytes less leaves eight items.
    expectRefused<TarnelVideoFrame>(hex("0204") + rest.chopped(6));
}
