/*
 * Covers parsing, printing and ordering of four-part versions. A text that cannot be parsed gives
 * a null version and one log line, which take() removes before the next case.
 */
#include "common/Version.h"

#include "support/LogCapture.h"
#include "support/Test.h"

TEST(Version, missingNumbersAreZero)
{
    EXPECT_EQ(Version::fromString("3.4.5.6").toList(), QList({3, 4, 5, 6}));
    EXPECT_EQ(Version::fromString("2 . 9").toList(), QList({2, 9, 0, 0}));
    EXPECT_EQ(Version::fromString("-1").toList(), QList({-1, 0, 0, 0}));
    // Zero is a valid version and must stay distinct from the null of a failed parse.
    EXPECT_FALSE(Version::fromString("0").isNull());
}

TEST(Version, aFaultyTextIsLoggedAndGivesNull)
{
    LogCapture log;
    // The last text is one above the largest int, so overflow counts as a format error.
    for (const QString text : {"1.2.3.4.5", "1..3", "1.", "", "1.x", "2147483648"}) {
        EXPECT_TRUE(Version::fromString(text).isNull());
        EXPECT_EQ(log.take(), QStringList{"Invalid version format: \"" + text + '"'});
    }
}

TEST(Version, printsWithAndWithoutTheBuild)
{
    EXPECT_EQ(Version(3, 4, 5, 6).toMajorMinorPatchString(), "3.4.5");
    EXPECT_EQ(Version(3, 4, 5, 26122610).toMajorMinorPatchBuildString(), "3.4.5.26122610");
}

TEST(Version, comparesByItsNumbers)
{
    // Compared as text, "10" would come before "9".
    EXPECT_GT(Version(2, 10, 0, 0), Version(2, 9, 99, 99));
    EXPECT_LT(Version(1, 2, 3, 4), Version(1, 2, 3, 5));
    EXPECT_EQ(Version(), Version(0, 0, 0, 0));
}
