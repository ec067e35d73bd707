/*
 * Checks the texts made for data sizes and percentages, with the edges where the unit, the number
 * of decimals or the rounding changes.
 */
#include "common/DataSizeFormatter.h"
#include "common/PercentFormatter.h"

#include "support/LogCapture.h"
#include "support/Test.h"

TEST(DataSizeFormatter, showsThreeDigitsWithoutRounding)
{
    // Digits are cut off, not rounded: 11263 / 1024 is 10.999 and gives 10.9KB. A number that
    // would need four digits moves to the next unit, so 1000 bytes are 0.97KB and 1023 KB are
    // 0.99MB.
    const std::pair<qint64, const char*> cases[] = {
        {0, "0B"},
        {999, "999B"},
        {1000, "0.97KB"},
        {1023, "0.99KB"},
        {1034, "1.00KB"},
        {1035, "1.01KB"},
        {1536, "1.50KB"},
        {11'263, "10.9KB"},
        {102'400, "100KB"},
        {1'047'552, "0.99MB"},
        {1'572'864, "1.50MB"},
        {5LL << 40, "5.00TB"},
        {std::numeric_limits<qint64>::max(), "7.99EB"},
    };
    for (const auto& [size, text] : cases)
        EXPECT_EQ(DataSizeFormatter::format(size), text) << size;
}

TEST(DataSizeFormatter, survivesImpossibleArguments)
{
    LogCapture log;
    // A negative size is logged and then shown as zero.
    EXPECT_EQ(DataSizeFormatter::format(-5), "0B");
    EXPECT_EQ(log.take(), QStringList{"Invalid dataSize: -5"});
    EXPECT_EQ(DataSizeFormatter::toLengthUnit(7), "?");
    EXPECT_EQ(DataSizeFormatter::toLengthUnit(-1), "?");
}

TEST(PercentFormatter, roundsToTwoDecimals)
{
    // A total of zero or NaN gives "00.00%", which differs from a true zero, "0.00%". A tiny
    // negative share loses its minus sign, and a share above 100 percent is not capped here,
    // unlike in the form with one argument.
    const std::tuple<double, double, const char*> cases[] = {
        {1, 3, "33.33%"}, {2, 3, "66.67%"},       {1, 2, "50.00%"},
        {1, 8, "12.50%"}, {0, 5, "0.00%"},        {-1, 1e9, "0.00%"},
        {1, 0, "00.00%"}, {1, qQNaN(), "00.00%"}, {123.4567, 1, "12345.70%"},
    };
    for (const auto& [value, total, text] : cases)
        EXPECT_EQ(PercentFormatter::format(value, total), text) << value << " of " << total;
}

TEST(PercentFormatter, keepsAPercentWithinItsRange)
{
    EXPECT_EQ(PercentFormatter::format(12.5), "12.50%");
    EXPECT_EQ(PercentFormatter::format(150), "100.00%");
    EXPECT_EQ(PercentFormatter::format(-3), "0.00%");
    EXPECT_EQ(PercentFormatter::format(qQNaN()), "0.00%");
}
