/*
 * Asks a running server about itself and compares the answers with what can be found out
 * independently: from the file system, from system calls, from the database and from the session
 * objects. The connected clients come from the shared account fixture, and so they enter the
 * expected counts of connections and sessions. Values that the server samples in the background
 * are polled until they are right, while the others are compared at once. Some tests also change
 * state behind the server's back, such as file times or a database row, to tell a fresh answer
 * from a remembered one.
 */
#include "client_server_protocol/messages/Diagnostics.h"
#include "../AccountFixture.h"
#include "client_server_protocol/messages/Pings.h"
#include "common/files/FileUtil.h"
#include "diagnostics/ApplicationLogger.h"
#include "server/sessions/UserSession.h"

#include <filesystem>
#include <unistd.h>

using namespace testing;

namespace {

using Diagnostics = AccountFixture;

// The age orders them.
QString writeCrashReport(int ageInMinutes, const QByteArray& text)
{
    const QString name = QString("crash-%1.log").arg(ageInMinutes);
    const QString path = ApplicationLogger::crashReportsDir().absoluteFilePath(name);
    EXPECT_TRUE(FileUtil::writeAll(path, text));
    // Set after writing, because writing would make the file new again. The returned path is
    // needed since the server puts it in front of the report's text.
    std::filesystem::last_write_time(path.toStdString(), std::filesystem::file_time_type::clock::now()
                                                             - std::chrono::minutes(ageInMinutes));
    return path;
}

TEST_F(Diagnostics, pingScoresAreOfConnectedRoomMatesAndTimesOfAllTheirSessions)
{
    // A session that is no longer connected: it is missing from the scores but adds a third entry
    // for ann to the times.
    disconnect(logIn(ann, ClientType::iOS, "token"));
    // Makes 70 times of 10 and 30 in turn. Their mean is 20, the last three are 30, 10, 30, and a
    // request for 100 shows that just 64 are kept.
    for (int i = 0; i < 35; ++i) {
        bobs.ask<TcpPingRequest>(0, qint16(10));
        bobs.ask<TcpPingRequest>(0, qint16(30));
    }
    const auto times = [&](int count) {
        return anns.ask<PingTimesRequest>(count).pingTimes().m_roundTripTimesByUserId;
    };

    const PingScores scores = anns.ask<PingScoresRequest>().pingScores();
    EXPECT_THAT(scores.keys(), ElementsAre(ann.m_userId, ann.m_userId, bob.m_userId));
    EXPECT_EQ(scores.value(bob.m_userId), PingScore::of(20, 20));
    EXPECT_THAT(times(3).keys(), ElementsAre(ann.m_userId, ann.m_userId, ann.m_userId, bob.m_userId));
    EXPECT_THAT(times(3).value(bob.m_userId), ElementsAre(30, 10, 30));
    EXPECT_THAT(times(100).value(bob.m_userId), SizeIs(64));
    // A negative count is no error: the sessions are still listed, each with no times.
    EXPECT_THAT(times(-1).values(), Each(IsEmpty()));
    EXPECT_THAT(eves.ask<PingScoresRequest>().pingScores(), IsEmpty());
}

TEST_F(Diagnostics, healthIsThatOfThisMachine)
{
    ASSERT_TRUE(QDir().mkpath(config().m_attachmentsDir));
    ASSERT_TRUE(FileUtil::writeAll(config().m_attachmentsDir + "/file", QByteArray(12'345, 'x')));
    // Connected but not logged in, which is why six connections stand against five sessions below.
    connectClient();

    ServerHealthResponse response;
    // Has to refer into response, so that each new answer assigned in the loop shows through it.
    const TarnelServerHealth& health = response.tarnelServerHealth();
    QSet<qint64> samplingTimes;
    const qint64 begin = now();
    // The values become right at different moments: the attachments must have been counted and the
    // main thread must have used measurable time. The loop therefore waits for all of them in a
    // single answer.
    ASSERT_TRUE(waitUntil([&] {
        response = roots.ask<ServerHealthRequest>();
        samplingTimes.insert(health.m_samplingTimestampInMillis);
        return health.m_diskSpaceUsedByAttachmentsInBytes == 12'345
               && health.m_cpuUsageByMainThreadInPercents > 0
               && health.m_diskSpaceUsedByDatabaseInBytes == QFileInfo(database().path()).size();
    }));

    // However often it is asked, the server samples at most once a second: after 2.5 seconds there
    // may be 1 + 2 = 3 different timestamps.
    EXPECT_LE(samplingTimes.size(), 1 + (now() - begin) / 1000);
    EXPECT_EQ(health.m_totalDiskSpaceInBytes,
              qint64(std::filesystem::space(database().folder().toStdString()).capacity));
    EXPECT_THAT(health.m_freeDiskSpaceInBytes, AllOf(Gt(0), Lt(health.m_totalDiskSpaceInBytes)));
    EXPECT_EQ(health.m_totalRamInBytes, sysconf(_SC_PHYS_PAGES) * sysconf(_SC_PAGESIZE));
    EXPECT_THAT(health.m_ramUsedByCurrentProcessInBytes, AllOf(Gt(1 << 20), Lt(health.m_totalRamInBytes)));
    EXPECT_GT(response.tarnelServerUptimeInMillis(), 0);
    EXPECT_EQ(response.tarnelServerMinProtocolVersion(), 21);
    EXPECT_EQ(response.numberOfTcpConnections(), 6);
    EXPECT_EQ(response.numberOfUserSessions(), 5);
}

TEST_F(Diagnostics, crashReportsComeNewestFirstAsFarAsTheyFit)
{
    const auto reports = [&](int limit) {
        return roots.ask<ServerCrashReportsRequest>(limit).crashReports();
    };
    // Letters outside ASCII show that the file is read as UTF-8.
    const QString newest = writeCrashReport(1, "Größe");
    const QString older = writeCrashReport(2, "older");
    writeCrashReport(3, QByteArray(4'000'000, 'x'));
    writeCrashReport(4, QByteArray(4'000'000, 'x'));

    EXPECT_THAT(reports(2),
                ElementsAre("File: " + newest + "\r\n\r\nGröße", "File: " + older + "\r\n\r\nolder"));
    EXPECT_THAT(reports(-1), IsEmpty());
    // Four reports exist, but the second one of 4 million bytes no longer fits into the answer.
    EXPECT_EQ(reports(100).size(), 3);

    EXPECT_EQ(outcome(roots, make<DeleteServerCrashReportsRequest>()), "");
    // Also proves that the report left out above was deleted, as there would now be room for it.
    EXPECT_EQ(reports(100).size(), 0);
}

TEST_F(Diagnostics, aClearedCacheIsFilledFromTheDatabase)
{
    // Goes past the server, so its cache still holds the old name. If the next check failed, the
    // rest would prove nothing.
    database().query("UPDATE USER SET USER_NAME = 'robert' WHERE USER_NAME = 'bob'");
    ASSERT_EQ(storedUser(bob).m_userName, "bob");

    const auto response = roots.ask<ClearStorageCacheRequest>();

    EXPECT_GT(response.ramUseInBytesBefore(), 0);
    EXPECT_GT(response.ramUseInBytesAfter(), 0);
    EXPECT_EQ(storedUser(bob).m_userName, "robert");
}

TEST_F(Diagnostics, echoSwitchesAreThoseOfOneSession)
{
    const auto echoes = UserSessionDiagnosticSettings::of(true, false, true);
    // Two sessions of one user, to show that the switches belong to the session and not to the
    // account.
    LoggedInClient& first = logIn(eve);
    LoggedInClient& second = logIn(eve);

    EXPECT_EQ(outcome(first, make<SetUserSessionDiagnosticSettingsRequest>(echoes)), "");

    EXPECT_EQ(sessionOf(first)->userSessionDiagnosticSettings(), echoes);
    EXPECT_NE(sessionOf(second)->userSessionDiagnosticSettings(), echoes);
}

} // namespace
