/*
 * Pins down the bytes of a message: a two-byte code, low byte first, and the list of its items.
 * The compressed form has the mark 007f before the code and, after it, what qCompress makes of the
 * list: a four-byte length, high byte first, and a zlib stream. The tests write with toByteArray()
 * and read with createFromByteArray() or createWithin(), often after changing the announced
 * length. Since refused bytes yield a null message, the captured log shows the reason.
 */
#include "client_server_protocol/Lists.h"
#include "client_server_protocol/messages/AttachmentTransfer.h"
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Video.h"
#include "common/RandomUtil.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

// One byte for the type of an item and four for its length, low byte first, as in 1a 05000000.
constexpr qsizetype ItemHeaderSize = 5;
constexpr qsizetype MaxInflatedSize = 64 * 1024 * 1024;

// Builds a list of exactly this many bytes, of at least 5: for 257 it takes 252 letters, each of
// which is one byte.
ServerErrorEvent eventWithPayloadOf(qsizetype size)
{
    return ServerErrorEvent(QString(size - ItemHeaderSize, 'x'));
}

// The compressed form of a key of zeros.
QByteArray bombOf(qsizetype payloadSize)
{
    return hex("007f 9900") + qCompress(listOf(QByteArray(payloadSize - ItemHeaderSize, 0)).data(), 1);
}

// Overwrites the length behind the mark and the code, two bytes each, and leaves the zlib stream
// as it is. The form must have at least eight bytes.
QByteArray announcing(quint32 length, QByteArray compressedForm)
{
    qToBigEndian(length, compressedForm.data() + 4);
    return compressedForm;
}

} // namespace

TEST(ByteForm, isTheCodeAndTheList)
{
    // Has no items in its byte form, so the code is everything. The other two show an empty string
    // and two bytes with their length in front.
    EXPECT_EQ(DataSyncRequiredEvent(false).toByteArray(Compression::Allowed), hex("4500"));
    EXPECT_EQ(ServerErrorEvent("").toByteArray(Compression::Allowed), hex("4600 1a00000000"));
    EXPECT_EQ(UdpCryptKeyChangedEvent(QByteArray("ab")).toByteArray(Compression::Allowed),
              hex("9900 18020000006162"));
}

TEST(ByteForm, isCompressedAbove256BytesIfReceiverAndTypeAllowIt)
{
    const ServerErrorEvent event = eventWithPayloadOf(257);
    const QByteArray compressed = event.toByteArray(Compression::Allowed);

    // Mark, code and the length 0x101, which is 257.
    EXPECT_EQ(compressed.first(8), hex("007f 4600 00000101"));
    EXPECT_EQ(qUncompress(compressed.sliced(4)), event.toArgs().data());
    // Two bytes of code and 257 of list. With a list of 256 bytes the plain form is kept, even
    // though compression is allowed.
    EXPECT_EQ(event.toByteArray(Compression::Forbidden).size(), 259);
    EXPECT_EQ(eventWithPayloadOf(256).toByteArray(Compression::Allowed).size(), 258);
    // 9000 zeros would shrink well, but this type is sent plain in any case.
    EXPECT_EQ(CameraSnapshotBroadcast(1, QByteArray(9000, 0)).toByteArray(Compression::Allowed).first(2),
              hex("3300"));
}

TEST(ByteForm, isReadBackWhateverLengthItAnnounces)
{
    for (qsizetype size : {257, 4095, 4096, 4097, 8193, 1'000'000}) {
        const ServerErrorEvent event = eventWithPayloadOf(size);
        // The length is no more than a hint: the right one, none, one that is too small and one
        // that is far too large must give the same message.
        for (quint32 announced : {quint32(size), 0u, 16u, quint32(MaxInflatedSize)}) {
            const auto read = NetworkMessage::createFromByteArray(
                announcing(announced, event.toByteArray(Compression::Allowed)));
            ASSERT_TRUE(read) << size << " announced as " << announced;
            EXPECT_TRUE(read->as<ServerErrorEvent>()->explanation() == event.explanation());
        }
    }
}

TEST(ByteForm, inflatesTo64MiBAndNoFurther)
{
    const auto largest = NetworkMessage::createFromByteArray(bombOf(MaxInflatedSize));
    ASSERT_TRUE(largest);
    EXPECT_EQ(largest->as<UdpCryptKeyChangedEvent>()->udpCryptKey().size(), MaxInflatedSize - ItemHeaderSize);

    LogCapture log;
    // The first inflates to one byte more than allowed while announcing 16. The second has just
    // 300 bytes but announces 4 GiB. Both are refused, so neither a small announcement nor small
    // content gets round the limit.
    for (const QByteArray& bomb :
         {announcing(16, bombOf(MaxInflatedSize + 1)), announcing(0xffffffff, bombOf(300))}) {
        EXPECT_FALSE(NetworkMessage::createFromByteArray(bomb));
        EXPECT_THAT(log.take(), ElementsAre("Wrong args: \"ArgList[]\"", _));
    }
}

TEST(ByteForm, isReadOnlyWithinTheLimitOfTheCaller)
{
    const QByteArray compressed = eventWithPayloadOf(10'000).toByteArray(Compression::Allowed);
    EXPECT_EQ(NetworkMessage::announcedSize(compressed), 10'000);
    // What counts is the inflated size of 10,000 and not the announced one: 0 does not slip below
    // the limit of 9,999, and 20,000 does not break the limit of 10,000.
    for (const quint32 announced : {0u, 10'000u, 20'000u}) {
        const QByteArray bytes = announcing(announced, compressed);
        EXPECT_FALSE(NetworkMessage::createWithin(9'999, bytes));
        EXPECT_TRUE(NetworkMessage::createWithin(10'000, bytes).value());
    }
    // Tells two failures apart: a message above the limit gives no value, while unreadable bytes
    // give a value that is null.
    EXPECT_EQ(NetworkMessage::createWithin(10'000, hex("45")), nullptr);
}

TEST(ByteForm, takesWhatDoesNotInflateForAnEmptyList)
{
    LogCapture log;
    // This event needs no items, so it can be read from an empty list, and nothing is logged about
    // the stream that did not inflate.
    EXPECT_TRUE(NetworkMessage::createFromByteArray(hex("007f 4500")));
    EXPECT_TRUE(NetworkMessage::createFromByteArray(hex("007f 4500 00000009 0102030405")));
    EXPECT_THAT(log.take(), IsEmpty());

    const QByteArray compressed = eventWithPayloadOf(300).toByteArray(Compression::Allowed);
    // Starts at 4 to keep the mark and the code readable. Wherever the stream is cut, even one
    // byte before its end, the list counts as empty, and the event lacks its text.
    for (qsizetype size = 4; size < compressed.size(); ++size) {
        EXPECT_FALSE(NetworkMessage::createFromByteArray(compressed.first(size))) << size;
        EXPECT_THAT(log.take(), ElementsAre("Wrong args: \"ArgList[]\"", _));
    }
}

TEST(ByteForm, isRefusedWithTheReason)
{
    // Bytes and the critical lines they cause. The last but one case names a class whose first
    // item is missing. The last has an Int32 of 7 and an Int64 of 12 where a string is expected.
    const std::pair<const char*, QStringList> cases[] = {
        {"", {"Cannot read quint16 from serializedNetworkMessage"}},
        {"45", {"Cannot read quint16 from serializedNetworkMessage"}},
        {"007f 45", {"Cannot read quint16 from serializedNetworkMessage"}},
        {"0000", {"Unexpected typeValue= 0"}},
        {"ffff", {"Unexpected value: 65535", "Unexpected typeValue= 65535"}},
        {"007f 0500", {"Unexpected value: 5", "Unexpected typeValue= 5"}},
        {"007f 007f 4500", {"NetworkMessageWithCompressedArgsDataMark is unexpected"}},
        {"4600 1a05000000 61", {"Cannot create args"}},
        {"0100", {"\"Cannot read qint32 by index 0\"", "Cannot create HandshakeRequest from QByteArray"}},
        {"4600 0607000000 080c00000000000000",
         {"Wrong args: \"ArgList[Int32:7, Int64:12]\"", "Cannot create ServerErrorEvent from QByteArray"}},
    };
    LogCapture log;
    for (const auto& [bytes, lines] : cases) {
        EXPECT_FALSE(NetworkMessage::createFromByteArray(hex(bytes))) << bytes;
        // Taking the lines also empties the log, so each case sees its own.
        EXPECT_EQ(log.take(QtCriticalMsg), lines) << bytes;
    }
}

TEST(ByteForm, mayHaveMoreItemsThanItsClassKnows)
{
    // The text "a" is followed by an Int32 that the class does not know. It is skipped, so a newer
    // peer may append items.
    const auto message = NetworkMessage::createFromByteArray(hex("4600 1a0100000061 0607000000"));

    ASSERT_TRUE(message);
    EXPECT_EQ(message->toString(), "ServerErrorEvent[m_explanation=a]");
    EXPECT_FALSE(message->as<UdpCryptKeyChangedEvent>());
}

TEST(UserSessionIdHash, isTheBeginningOfTheSha1)
{
    // The SHA-1 of "abc" has 20 bytes, of which the first 16 are used.
    EXPECT_EQ(NetworkMessage::userSessionIdHash("abc"), hex("a9993e364706816aba3e25717850c26c"));
}

TEST(ByteForm, isCompressedAsQtWouldWhateverWasCompressedBefore)
{
    // Large, small, middle and small again: whatever the compressor keeps from one message must
    // not show in the next.
    for (const int count : {100'000, 200, 3000, 200}) {
        QByteArray key;
        // The digits of the squares, 0 1 4 9 16 and so on. The 64 bits are needed, as 99,999
        // squared is about ten billion.
        for (int i = 0; i < count; ++i)
            key += QByteArray::number(qint64(i) * i);
        const UdpCryptKeyChangedEvent event(key);
        EXPECT_TRUE(event.toByteArray(Compression::Allowed)
                    == hex("007f 9900") + qCompress(event.toArgs().data()))
            << count;
    }
}

TEST(ByteForm, onlyWrapsAChunkOfAFileThatIsPackedAlready)
{
    const QByteArray packed = RandomUtil::randomByteArray(100'000);
    // Random bytes do not shrink, so a large chunk of them is stored at level 0. Their hex form
    // shrinks by about half and gets the default level, as does a chunk of 9000 bytes, whatever it
    // contains.
    const std::pair<QByteArray, int> levelOfData[] = {
        {packed, 0}, {packed.toHex(), -1}, {packed.first(9000), -1}};
    for (const auto& [data, level] : levelOfData) {
        const AttachmentChunkResponse response(1, ResponseError(), 2, 3, data);
        const QByteArray bytes = response.toByteArray(Compression::Allowed);
        const QByteArray payload = response.toArgs().data();
        // Two bytes each for the mark and the code, four for the length and two for the zlib
        // header.
        constexpr int ThroughZlibHeader = 10; // which names the level
        EXPECT_EQ(bytes.first(ThroughZlibHeader),
                  (hex("007f 2b00") + qCompress(payload, level)).first(ThroughZlibHeader));
        // The level changes the bytes but not what a receiver gets out of them.
        EXPECT_TRUE(qUncompress(bytes.sliced(4)) == payload);
    }
}
