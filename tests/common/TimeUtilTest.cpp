/*
 * Checks conversions between milliseconds, dates, build numbers and duration texts. The fixture
 * puts the process into a zone other than UTC, so a function that mixes up the two gives a wrong
 * hour or day.
 */
#include "common/TimeUtil.h"

#include "common/TimeRange.h"
#include "support/Test.h"

#include <ctime>

using namespace TimeUtil;

namespace {

// Runs five hours behind UTC, so that local time cannot pass for UTC.
class Time : public testing::Test
{
    void SetUp() override { setZone("EST5"); }
    void TearDown() override { setZone(m_ownZone); }

    static void setZone(const QByteArray& zone)
    {
        // An empty value means that TZ was not set before, so it is removed again. tzset() then
        // makes the C library take over the change.
        zone.isEmpty() ? qunsetenv("TZ") : qputenv("TZ", zone);
        tzset();
    }

    // Read when the fixture is constructed, before SetUp() changes the variable, so TearDown() can
    // restore it.
    const QByteArray m_ownZone = qgetenv("TZ");
};

} // namespace

TEST_F(Time, meetsTheCalendarInUtc)
{
    EXPECT_EQ(toUtcMillis(QDate(1970, 1, 2)), 86'400'000);
    EXPECT_EQ(toDate(86'400'000), QDate(1970, 1, 2));
    // One millisecond before 1970 belongs to the day before, so the division has to round down and
    // not towards zero.
    EXPECT_EQ(toDate(-1), QDate(1969, 12, 31));
    EXPECT_EQ(formatDateTime(3'600'000, "ddd MMM d HH:mm"), "Thu Jan 1 01:00");
}

TEST_F(Time, aBuildStampIsLocalAndItsNumberUtc)
{
    // The number is year, month, day and hour in UTC: 17:04 local is 22 UTC. In the next case
    // 23:04 on the 4th becomes hour 04 on the 5th.
    EXPECT_EQ(timestampToBuildNumber("Tue Aug 18 17:04:05 2026"), 26081822);
    EXPECT_EQ(timestampToBuildNumber("Tue Aug  4 23:04:05 2026"), 26080504);
    EXPECT_EQ(timestampToBuildNumber("yesterday"), 0);
}

TEST_F(Time, aDurationFillsEveryLetterOfItsPattern)
{
    EXPECT_EQ(formatDuration(90'061'001, "dd hh:mm:ss.zzz"), "01 01:01:01.001");
    // The value is 2 days, 3 hours, 4 minutes, 5 seconds and 6 ms. A double z is no field of its
    // own, so it is the single z twice.
    EXPECT_EQ(formatDuration(183'845'006, "dddd ddd d h m s z zz"), "0002 002 2 3 4 5 6 66");
    // Letters of plain words are replaced as well: in "days" both d and s become 1.
    EXPECT_EQ(formatDuration(90'061'001, "d days"), "1 1ay1");
    EXPECT_EQ(formatDuration(123 * 86'400'000LL, "dd"), "123");
    EXPECT_EQ(formatDuration(-61'000, "mm:ss"), "-01:01");
}

TEST_F(Time, anUptimeBeginsAtItsLargestUnit)
{
    EXPECT_EQ(formatUptime(90'061'001), "1d:1h:1m:1s:1z");
    EXPECT_EQ(formatUptime(3'600'000), "1h:0m:0s:0z");
    EXPECT_EQ(formatUptime(1'500), "1s:500z");
    EXPECT_EQ(formatUptime(7), "7z");
    EXPECT_EQ(formatUptime(0), "");
    EXPECT_EQ(formatUptime(-61'000), "-1m:1s:0z");
    // This value has no positive counterpart in 64 bits, so simply negating it would overflow.
    EXPECT_EQ(formatUptime(std::numeric_limits<qint64>::min()), "-106751991167d:7h:12m:55s:808z");
}

TEST_F(Time, aRangeIsItsTwoEnds)
{
    EXPECT_EQ(TimeRange(5, 3).durationInMillis(), -2);
    EXPECT_EQ(TimeRange(), TimeRange(0, 0));
    EXPECT_NE(TimeRange(1, 2), TimeRange(1, 3));
    EXPECT_EQ(TimeRange(0, 90'061'001).toString(), "Jan 1, 1970 00:00:00 - Jan 2, 1970 01:01:01");
}
