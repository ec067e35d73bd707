/*
 * Checks hashing and hexadecimal decoding of byte arrays, including what a failed decode leaves
 * behind and logs.
 */
#include "common/ByteArrayUtil.h"

#include "support/LogCapture.h"
#include "support/Test.h"

TEST(ByteArrayUtil, hashesBytesAsSignedNumbers)
{
    EXPECT_EQ(ByteArrayUtil::int64HashCode(QByteArray()), 0);
    EXPECT_EQ(ByteArrayUtil::int64HashCode("abc"), 96354);
    // The byte ff counts as -1, so the hash is 1 * 31 - 1 = 30; as an unsigned 255 it would be
    // 286.
    EXPECT_EQ(ByteArrayUtil::int64HashCode(hex("01 ff")), 30);
}

TEST(ByteArrayUtil, decodesHexadecimalOrLeavesTheOutputAlone)
{
    LogCapture log;
    QByteArray bytes;
    EXPECT_TRUE(ByteArrayUtil::fromHex("0aFF", &bytes));
    EXPECT_FALSE(ByteArrayUtil::fromHex("abc", &bytes));
    // The first byte is valid here, yet nothing of it may reach the output.
    EXPECT_FALSE(ByteArrayUtil::fromHex("00zz", &bytes));
    EXPECT_EQ(bytes, hex("0a ff"));
    EXPECT_EQ(log.take(), QStringList({R"(Wrong hexEncoded arg: "abc")", R"(Wrong hexEncoded arg: "00zz")"}));

    EXPECT_TRUE(ByteArrayUtil::fromHex("", &bytes));
    EXPECT_EQ(bytes, "");
}

TEST(ByteArrayUtil, aDamagedSecretStaysOutOfTheLog)
{
    LogCapture log;
    EXPECT_EQ(ByteArrayUtil::fromSecretHex("0aff "), std::nullopt);
    EXPECT_EQ(log.take(), QStringList());
}
