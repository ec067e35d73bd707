// The real server takes over a large directory, while a client goes on using it.
#include "Figure.h"
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "client_server_protocol/messages/Users.h"
#include "support/Wait.h"
#include "support/peers/DirectoryPeer.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

#include <QDeadlineTimer>
#include <QDir>

using namespace client_server_protocol;

namespace {

constexpr int EntryCount = 10'000;
constexpr int PhotographCount = 100;
constexpr int PhotographSize = 3 * 1024 * 1024;
constexpr double MemoryLimitMiB = 64;
constexpr int PauseBetweenPingsMs = 5;
constexpr double PingLimitMs = 100;

// A new server, and its administrator.
struct Installation
{
    Installation()
    {
        admin.handshake();
        if (admin.ask<LoginRequest>("admin", "secret", ClientType::Windows, "", false).status()
            != LoginResponseStatus::Success)
            qFatal("The administrator cannot log in.");
    }

    // Gives the seconds of the slowest.
    double pingUntilRunsHaveFinished(int runCount)
    {
        double slowest = 0;
        for (const QDeadlineTimer limit(60'000);
             server.output().count("synchronisation finished") < runCount;) {
            if (limit.hasExpired())
                qFatal("The synchronisation does not finish:\n%s", qPrintable(server.errorOutput()));
            slowest = std::max(slowest, secondsOf([&] { admin.ask<TcpPingRequest>(0, 0); }));
            std::ignore = waitUntil([] { return false; }, PauseBetweenPingsMs);
        }
        return slowest;
    }

    QDateTime lastWrite() const
    {
        return QDir(data.folder())
            .entryInfoList({"*.db", "*.db-wal"}, QDir::Files, QDir::Time)
            .first()
            .lastModified();
    }

    TemporaryDatabase data;
    ServerProgram server{data.folder(),
                         writeTestCertificate(data.folder()),
                         {"--create-admin", "--username", "admin", "--password", "secret"}};
    TestClient admin{server.port()};
};

double secondsOfLdapsearch(const DirectoryServerOptions& options)
{
    QProcess tool;
    tool.setStandardOutputFile(QProcess::nullDevice());
    return secondsOf([&] {
        tool.start("ldapsearch",
                   {"-x", "-H", "ldap://" + options.m_hostPort.toHostPortString(), "-D", options.m_adminDn,
                    "-w", options.m_adminPassword, "-b", options.m_baseDnForUserAuth, "-E", "pr=500/noprompt",
                    "(uid=*)", "uid", "givenName", "sn", "title", "mail"});
        if (!tool.waitForFinished() || tool.exitCode() != 0)
            qFatal("ldapsearch has failed.");
    });
}

double secondsOfImport(const QStringList& names)
{
    UserProperties properties;
    properties.m_firstName = "Ann";
    properties.m_lastName = "Doe";
    properties.m_jobTitle = "Engineer";
    properties.setEmailAddress("somebody@example.org");
    QList<UserToImport> users;
    for (const QString& name : names)
        users.append(UserToImport::of(name, name, UserStatus::Active, false, properties, FlatSet<qint64>(),
                                      FlatSet<qint64>()));

    Installation installation;
    return secondsOf([&] { installation.admin.ask<ImportUsersRequest>(users); });
}

} // namespace

FIGURE(directory_sync, tenThousandEntries)
{
    QStringList names;
    for (int i = 0; i < EntryCount; ++i)
        names.append(QString("person%1").arg(i));
    DirectoryPeer directory;
    directory.addPeople(names, "givenName: Ann\ntitle: Engineer\nmail: somebody@example.org");
    DirectoryServerOptions options = directory.options();
    options.m_isUserSyncEnabled = true;
    options.m_userSyncIntervalInMillis = 1000;
    // A run searches for the names first, and then for everything.
    const double baseline = 2 * secondsOfLdapsearch(options) + secondsOfImport(names);

    Installation installation;
    double slowestPing = 0;
    const double seconds = secondsOf([&] {
        installation.admin.ask<SetDirectoryServerOptionsRequest>(options, /*changeAdminPassword=*/true);
        slowestPing = installation.pingUntilRunsHaveFinished(1);
        installation.admin.catchUp(); // which waits for the last commit
    });
    const QDateTime lastWrite = installation.lastWrite();
    slowestPing = std::max(slowestPing, installation.pingUntilRunsHaveFinished(2));
    installation.admin.catchUp();
    if (installation.lastWrite() != lastWrite)
        qFatal("The second synchronisation has written to the database.");

    report("first synchronisation of 10,000, against two ldapsearch and an import", {seconds, baseline},
           atMost(3));
    report("slowest ping during that and the next, against its limit", slowestPing * 1000, PingLimitMs, "ms",
           atMost(1));
}

FIGURE(directory_sync, photographs)
{
    DirectoryPeer directory;
    for (int i = 0; i < PhotographCount; ++i) {
        const QString name = QString("person%1").arg(i);
        directory.addPeople({name});
        directory.replace(name, "jpegPhoto", {QByteArray(PhotographSize, char('a' + i % 26))});
    }
    DirectoryServerOptions options = directory.options();
    options.m_isUserSyncEnabled = true;
    options.m_userSyncIntervalInMillis = 1000;

    Installation installation;
    const qint64 bytesBefore = installation.server.residentBytes();
    installation.admin.ask<SetDirectoryServerOptionsRequest>(options, /*changeAdminPassword=*/true);
    installation.pingUntilRunsHaveFinished(2);
    report("memory for 300 MiB of photographs, against its limit",
           double(installation.server.peakResidentBytes() - bytesBefore) / (1 << 20), MemoryLimitMiB, "MiB",
           atMost(1));
}
