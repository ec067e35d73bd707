#include "model/settings/LocalDataItem.h"
#include "support/LogCapture.h"
#include "support/Test.h"

namespace {

using ReadTimes = QMap<qint64, qint64>;

ReadTimes decode(const char* bytes)
{
    return LocalDataItem::of(1, LocalDataItemDataType::TextMessagesReadTimestamps, hex(bytes))
        .dataAsTextMessagesReadTimestamps();
}

} // namespace

TEST(LocalDataItem, keepsReadTimesAsTwoLists)
{
    LocalDataItem item;
    EXPECT_EQ(item.toString(), "QString LocalDataItem[m_dataType.name()=Undefined]");

    item.setDataAsTextMessagesReadTimestamps({{3, 30}, {1, 10}});
    EXPECT_TRUE(item.isNull());
    EXPECT_EQ(item.m_dataType.value(), 1);
    EXPECT_EQ(item.m_data, hex("1202000000 0100000000000000 0300000000000000"
                               "1202000000 0a00000000000000 1e00000000000000"));
    EXPECT_EQ(item.toString(), "QString LocalDataItem[m_dataType.name()=TextMessagesReadTimestamps, "
                               "textMessageIds={1,3}, readTimestamps={10,30}]");
}

TEST(LocalDataItem, takesTheFirstTimeOfARepeatedIdAndIgnoresFurtherItems)
{
    EXPECT_EQ(decode("1202000000 0100000000000000 0100000000000000"
                     "1202000000 0500000000000000 0700000000000000 0101"),
              ReadTimes({{1, 5}}));
}

TEST(LocalDataItem, hasNoReadTimesInOtherOrDamagedData)
{
    LogCapture log;
    for (const char* bytes : {"", "ff", "1200000000 0101", "1201000000 0100000000000000 1200000000"}) {
        EXPECT_EQ(decode(bytes), ReadTimes()) << bytes;
        EXPECT_TRUE(log.take().join('\n').startsWith("Wrong args:")) << bytes;
    }
    EXPECT_EQ(LocalDataItem::of(1, LocalDataItemDataType::fromInt(2), "").dataAsTextMessagesReadTimestamps(),
              ReadTimes());
    EXPECT_EQ(log.take(), QStringList{R"(Wrong data type: "StorageCache")"});
}
