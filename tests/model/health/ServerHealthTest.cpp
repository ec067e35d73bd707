/*
 * Checks the byte forms of two health records against bytes written by hand, comparing the result
 * and the log lines together. The server record has a long form and an older, shorter one without
 * the last item, and its reader must take both. The telemetry snapshot stores its count behind a
 * key instead.
 */
#include "model/ByteForm.h"
#include "model/health/TarnelServerHealth.h"
#include "model/health/TelemetrySnapshot.h"

namespace {

TarnelServerHealth sample(qint64 freeDiskSpace)
{
    // The values all differ, so two fields that trade places in the bytes or in the text show up.
    auto health = TarnelServerHealth::of(1, 2, 3, 4, 5, 6, 7, 8, 12.5, 100.0, 1.0 / 3, 9, 10, 11, 12, 0);
    health.m_freeDiskSpaceInBytes = freeDiskSpace;
    return health;
}

// Eight 8-byte integers, three doubles and four 4-byte integers, each after a tag byte: 72 + 27 +
// 20 = 119 bytes.
const QByteArray olderForm = hex("080100000000000000 080200000000000000 080300000000000000 080400000000000000"
                                 "080500000000000000 080600000000000000 080700000000000000 080800000000000000"
                                 "0b0000000000002940 0b0000000000005940 0b555555555555d53f"
                                 "0609000000 060a000000 060b000000 060c000000");

} // namespace

TEST(TarnelServerHealth, endsWithTheFreeDiskSpaceWhichOlderPeersLeaveOut)
{
    expectByteForm(sample(13), olderForm + hex("080d00000000000000"));
    // The missing item is read as -1, which stays distinct from a disk with 0 bytes free.
    expectRead(olderForm, sample(-1));
    // An extra item of the wrong type is refused, not treated as absent. Of the cuts below, 5
    // bytes remove the last integer whole and 1 byte cuts into it.
    expectRefused<TarnelServerHealth>(olderForm + hex("060d000000"));
    expectRefused<TarnelServerHealth>(olderForm.chopped(5));
    expectRefused<TarnelServerHealth>(olderForm.chopped(1));
}

TEST(TarnelServerHealth, isWrittenAsZerosWhenNullAndNullWhenEmpty)
{
    // The bytes carry no mark for null, so a null record comes back as one that is not null, with
    // default values.
    TarnelServerHealth zeros;
    zeros.m_isNull = false;
    expectRead(TarnelServerHealth().toByteArray(), zeros);
    expectRead({}, TarnelServerHealth());
}

TEST(TarnelServerHealth, printsAllButTheFreeDiskSpace)
{
    EXPECT_EQ(sample(13).toString(),
              "QString TarnelServerHealth[m_serverUptimeInMillis=1, m_samplingTimestampInMillis=2, "
              "m_totalDiskSpaceInBytes=3, m_diskSpaceUsedByDatabaseInBytes=4, "
              "m_diskSpaceUsedByAttachmentsInBytes=5, m_totalRamInBytes=6, m_freeRamInBytes=7, "
              "m_ramUsedByCurrentProcessInBytes=8, m_totalCpuUsageInPercents=12.5, "
              "m_cpuUsageByCurrentProcessInPercents=100, m_cpuUsageByMainThreadInPercents=0.333333, "
              "m_tcpDataInputInBytesPerSecond=9, m_tcpDataOutputInBytesPerSecond=10, "
              "m_udpDataInputInBytesPerSecond=11, m_udpDataOutputInBytesPerSecond=12]");
}

TEST(TelemetrySnapshot, hasItsCountUnderKeyZero)
{
    expectByteForm(TelemetrySnapshot::of(5), hex("040000 1805000000 0605000000"));
    expectRead({}, TelemetrySnapshot());
    // Bytes of another form are not refused here: they give a default snapshot and one log line.
    expectRead(hex("120000"), TelemetrySnapshot(), {"Wrong serializedTelemetrySnapshot format"});
}
