#include "serialization/ByteArrayCodec.h"

#include "support/Test.h"

TEST(ByteArrayCodec, writesAndReadsBareLittleEndianValues)
{
    ByteArrayWriter writer;
    writer.writeUInt16(0x0102);
    writer.writeInt32(-2);
    writer.writeFloat(0.5f);
    writer.writeInt64List({1, -1});
    writer.writeRawData(nullptr, -1);
    writer.writeRawData("ab", -1);
    writer.writeRawData("cd", 1);
    EXPECT_EQ(writer.bytes(), hex("0201 feffffff 0000003f 0100000000000000 ffffffffffffffff 6162 63"));

    ByteArrayReader reader(&writer.bytes());
    EXPECT_EQ(reader.readUInt16(), 0x0102);
    EXPECT_EQ(reader.readInt32(), -2);
    EXPECT_EQ(reader.readFloat(), 0.5f);
    EXPECT_EQ(reader.readInt64List(-1), QList<qint64>({1, -1}));
    EXPECT_EQ(reader.readRemaining(), "abc");
    EXPECT_TRUE(reader.atEnd());
}

TEST(ByteArrayReader, staysWhereItIsWhenAReadFails)
{
    const QByteArray bytes = hex("ff0102");
    ByteArrayReader reader(&bytes);
    qint32 number = 7;
    QByteArray run;
    QList<qint64> values;
    EXPECT_FALSE(reader.readInt32(&number));
    EXPECT_EQ(number, 7);
    EXPECT_EQ(reader.readInt64(), 0);
    for (const qint64 count : {qint64(4), qint64(-2), std::numeric_limits<qint64>::max()}) {
        EXPECT_FALSE(reader.readByteArray(count, &run));
        EXPECT_FALSE(reader.readInt64List(&values, count));
        EXPECT_FALSE(reader.seek(count));
    }
    EXPECT_EQ(reader.readInt8(), -1);
    EXPECT_TRUE(reader.readByteArray(2, &run));
    EXPECT_EQ(run, hex("0102"));
    EXPECT_TRUE(reader.seek(3));
}
