#include "serialization/DataFrame.h"

#include "support/LogCapture.h"
#include "support/Test.h"

namespace {

const QByteArray Signature = "QNRAKDF:";
const QByteArray Abc = Signature + hex("03000000 62780100") + "abc";

DataFrame readFrom(QByteArray& buffer)
{
    return DataFrame::readFrom(&buffer, DataFrame::MaxPayloadSize);
}

} // namespace

TEST(DataFrame, isSignatureLengthChecksumAndPayload)
{
    EXPECT_EQ(DataFrame("abc").toByteArray(), Abc);
    EXPECT_EQ(DataFrame("abc").toString(), "DataFrame[m_data.length()=3, checksum(m_data)=17862]");
    EXPECT_EQ(DataFrame(hex("8080")).toString(), "DataFrame[m_data.length()=2, checksum(m_data)=-1000]");
    EXPECT_EQ(DataFrame().toString(), "DataFrame[Null]");
}

TEST(DataFrame, sumsSignedBytesAtEveryLength)
{
    QByteArray data;
    quint32 expected = 0;
    for (int i = 0; i < 200; ++i) {
        ASSERT_EQ(DataFrame::checksum(data), qint32(expected)) << i;
        data.append(char(i * 37));
        expected = expected * 31 + quint32(qint8(i * 37));
    }
}

TEST(DataFrame, isReadWhereverTheStreamIsCut)
{
    const QByteArray empty = Signature + QByteArray(8, 0);
    for (qsizetype cut = 0; cut < Abc.size(); ++cut) {
        QByteArray buffer = Abc.first(cut);
        EXPECT_TRUE(readFrom(buffer).isNull()) << cut;
        buffer += Abc.sliced(cut) + empty + "QN";
        EXPECT_EQ(readFrom(buffer).data(), "abc") << cut;
        EXPECT_FALSE(readFrom(buffer).isNull()) << cut;
        EXPECT_EQ(buffer, "QN");
    }
}

TEST(DataFrame, skipsGarbageAndImpossibleLengths)
{
    LogCapture log;
    QByteArray buffer = "xxxxx" + Signature + hex("ffffffff 00000000") + Abc;
    EXPECT_EQ(readFrom(buffer).data(), "abc");
    const QString skipped =
        "Data frame signature  QNRAKDF:  found at index %1  while expected at zero index. "
        "All previous data will be ignored.";
    EXPECT_EQ(log.take(), QStringList({skipped.arg(5), "Invalid dataLength:  -1", skipped.arg(8)}));
}

TEST(DataFrame, refusesALengthAboveTheLimitBeforeThePayloadArrives)
{
    LogCapture log;
    QByteArray buffer = Abc;
    EXPECT_FALSE(DataFrame::readFrom(&buffer, 3).isNull());
    buffer = Abc.first(DataFrame::HeaderSize);
    EXPECT_TRUE(DataFrame::readFrom(&buffer, 2).isNull());
    EXPECT_EQ(log.take(), QStringList{"Invalid dataLength:  3"});
}

TEST(DataFrame, dropsAFrameWithAWrongChecksumWhole)
{
    LogCapture log;
    QByteArray buffer = Abc.chopped(1) + 'd' + Abc;
    EXPECT_TRUE(readFrom(buffer).isNull());
    EXPECT_EQ(buffer, Abc);
    EXPECT_EQ(log.take(), QStringList{"Wrong checksum:  96355 , while 96354 expected"});
}

TEST(DataFrame, getsThroughAMillionSignaturesWithAFewLogLines)
{
    LogCapture log;
    QByteArray buffer = Signature.repeated(1'000'000) + Abc;
    EXPECT_EQ(readFrom(buffer).data(), "abc");
    EXPECT_LT(log.take().size(), 10);
}
