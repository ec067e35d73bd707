// What saved sessions cost the real server when it starts.
#include "Figure.h"
#include "app/Stage.h"
#include "common/RandomUtil.h"
#include "storage/UserSessionSnapshotDao.h"
#include "support/client/TestClient.h"

#include <QDateTime>

namespace {

constexpr int UserCount = 10'000;
constexpr int StartCount = 3;

struct Costs
{
    // Starts at the largest value, so the first measured start replaces it in any case.
    double m_cpuSeconds = std::numeric_limits<double>::max();
    double m_bytes = std::numeric_limits<double>::max();
};

// A phone for each of the first so many users.
void saveSessions(const Company& company, int count)
{
    const std::unique_ptr<Storage> storage = company.open();
    // The same company is used for several counts in turn, so sessions of an earlier one have to
    // go first. Otherwise the number in the server's output would not match.
    storage->userSessionSnapshotDao()->deleteAllUserSessionSnapshots();
    UserSessionSnapshotProperties phone;
    phone.m_clientType = ClientType::Android;
    for (int userId = 1; userId <= count; ++userId) {
        phone.m_clientDeviceToken = QString("token%1").arg(userId);
        storage->userSessionSnapshotDao()->insertUserSessionSnapshot(UserSessionSnapshot::of(
            RandomUtil::randomByteArray(32), userId, phone, QDateTime::currentMSecsSinceEpoch()));
    }
}

// Until a client is served; the least of a few starts.
Costs costsOfStart(const Company& company, int sessionCount)
{
    saveSessions(company, sessionCount);
    Costs least;
    for (int i = 0; i < StartCount; ++i) {
        // Lives for one round only, so every start restores the sessions from the database anew.
        ServerProgram server = startServer(company);
        TestClient client(server.port());
        client.handshake();
        client.catchUp();
        // Being served does not prove that the restoration is over, so its message is awaited
        // before the costs are read. The number in it also shows that no session was left out.
        if (!server.waitForOutput(QString("%1 UserSession-s restored").arg(sessionCount)))
            qFatal("The sessions were not restored.");
        least.m_cpuSeconds = std::min(least.m_cpuSeconds, server.cpuSeconds());
        least.m_bytes = std::min(least.m_bytes, double(server.peakResidentBytes()));
    }
    return least;
}

} // namespace

FIGURE(app, savedSessions)
{
    const Company company(UserCount, /*commonRoomSize=*/UserCount);
    // Nearly all of this is the cost of the start itself. Subtracting it from the others leaves
    // what the sessions add.
    const Costs one = costsOfStart(company, 1);
    const Costs few = costsOfStart(company, 1000);
    const Costs many = costsOfStart(company, 10'000);

    // Each difference is divided by its number of sessions. If the cost grows in proportion, both
    // values are alike and the ratio is near 1; anything that grows faster, such as a search
    // through all sessions for each one, drives it up.
    report("processor time to restore one of 10,000, beside one of 1,000",
           {(many.m_cpuSeconds - one.m_cpuSeconds) / 10'000, (few.m_cpuSeconds - one.m_cpuSeconds) / 1000},
           atMost(1.5));
    report("memory for one of 10,000, beside one of 1,000", (many.m_bytes - one.m_bytes) / 10'000 / 1024,
           (few.m_bytes - one.m_bytes) / 1000 / 1024, "KiB", atMost(1.5));
}
