/*
 * Checks that text becomes a number just when all of it is numeric and the value fits the target
 * type, and that the target is otherwise unchanged.
 */
#include "common/Scalars.h"

#include "support/Test.h"

namespace {

// The number read, or 42 if the target was left alone.
template<class T>
T read(const char* text)
{
    T number = 42;
    const bool isRead = Scalars::fromString(text, &number);
    // Success must go together with a changed target, so the text "42" cannot be used with this
    // helper.
    EXPECT_EQ(isRead, number != 42) << text;
    return number;
}

} // namespace

TEST(Scalars, aNumberMustFitItsTarget)
{
    EXPECT_EQ(read<quint8>("255"), 255);
    EXPECT_EQ(read<quint8>("256"), 42);
    EXPECT_EQ(read<qint8>("-128"), -128);
    EXPECT_EQ(read<qint8>("-129"), 42);
    EXPECT_EQ(read<quint16>("70000"), 42);
    EXPECT_EQ(read<qint32>("2147483648"), 42);
    EXPECT_EQ(read<qint64>("9223372036854775808"), 42);
    EXPECT_EQ(read<quint64>("18446744073709551615"), ~quint64(0));
    // A negative text is refused and does not wrap around to the largest value.
    EXPECT_EQ(read<quint64>("-1"), 42u);
    EXPECT_EQ(read<double>("1e100"), 1e100);
    // Beyond the range of a float, though the same text fits a double above.
    EXPECT_EQ(read<float>("1e100"), 42);
    EXPECT_EQ(read<float>("0.5"), 0.5);
}

TEST(Scalars, theWholeTextMustBeANumber)
{
    EXPECT_EQ(read<int>(""), 42);
    EXPECT_EQ(read<int>("12x"), 42);
    EXPECT_EQ(read<int>("1.5"), 42);
    EXPECT_EQ(read<double>("x"), 42);
}
