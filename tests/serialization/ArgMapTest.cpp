#include "serialization/ArgMap.h"

#include "support/Test.h"

TEST(ArgMap, writesItsKeysInAscendingOrder)
{
    ArgMap map;
    map.insertInt32(2, 7);
    map.insertBool(2, true);
    map.insertString(-1, "a");
    const QByteArray bytes = hex("04 ffff 18 06000000 1a0100000061   04 0200 18 02000000 0101");
    EXPECT_EQ(map.toByteArray(), bytes);
    EXPECT_EQ(map.toString(), "ArgMap[-1=ArgList[String[a]], 2=ArgList[Bool:true]]");

    ArgMap read;
    ASSERT_TRUE(ArgMap::fromByteArray(bytes, &read));
    EXPECT_EQ(read, map);
    ASSERT_TRUE(ArgMap::fromByteArray({}, &read));
    EXPECT_EQ(read.size(), 0);
}

TEST(ArgMap, givesTheDefaultForAMissingKeyOrAnotherType)
{
    ArgMap map;
    ASSERT_TRUE(ArgMap::fromByteArray(hex("04 0100 18 02000000 0101   04 0100 18 02000000 0205"), &map));
    EXPECT_EQ(map.getInt8(1, 9), 5);
    EXPECT_EQ(map.getInt8(2, 9), 9);
    EXPECT_EQ(map.getInt64(1, 0), 0);
    bool flag = false;
    EXPECT_FALSE(map.getBool(1, &flag));
}

TEST(ArgMap, refusesMalformedBytesAndKeepsWhatItHeld)
{
    const char* const malformed[] = {
        "04 0100",                       // a key alone
        "06 01000000 18 02000000 0101",  // a key of another type
        "04 0100 06 02000000 0101",      // a value outside a ByteArray
        "04 0100 18 00000000",           // no item
        "04 0100 18 04000000 0101 0101", // two items
        "04 0100 18 02000000 0601",      // half an item
        "04 0100 18 03000000 0101",      // a length beyond the end
        "04 0100 18 ffffffff 0101",      // a negative length
        "04 0100 18 02000000 0101 04",   // a byte too many
    };
    for (const char* digits : malformed) {
        ArgMap map;
        map.insertBool(9, true);
        EXPECT_FALSE(ArgMap::fromByteArray(hex(digits), &map)) << digits;
        EXPECT_EQ(map.toString(), "ArgMap[9=ArgList[Bool:true]]");
    }
}
