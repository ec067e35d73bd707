/*
 * Runs the server as a child process and judges it from outside, by its exit code, its output and
 * the files it leaves: lock, log and crash report. Small helpers put its arguments together, wrap
 * it in a mount namespace or read its state from the lock file and /proc. Tests that stop the
 * server early, or see it fail, do without a certificate; those that need it to run get one
 * ready-made. Where a test needs a namespace, it first tries the mount with an idle command and is
 * skipped if that fails.
 */
#include "support/Program.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/server/TestServer.h"

#include <QDir>
#include <QLockFile>

#include <csignal>

using namespace testing;

namespace {

constexpr char DatabaseName[] = "/tarnel_server_database_v9.db";
// The lock is named after the database with ".lock" added, and the tests must look for it under
// just this name.
constexpr char LockName[] = "/tarnel_server_database_v9.db.lock";

// With port 0 the system picks a free one, so servers that run side by side do not get in each
// other's way.
QStringList argumentsWith(const QString& storageDir)
{
    return {"--listen", "127.0.0.1:0", "--storage-dir", storageDir};
}

// For a server that must get through its start: making its own key now and then takes very long.
QStringList withCertificate(const QStringList& arguments, const QTemporaryDir& folder)
{
    // The files vanish with the folder, so the caller has to keep it for as long as the server may
    // read them.
    const SslArgs ssl = writeTestCertificate(folder.path());
    return arguments
           + QStringList{"--ssl-certificate", ssl.m_sslCertificatePath, "--ssl-private-key",
                         ssl.m_sslPrivateKeyPath};
}

// The process that the lock file names, or 0.
qint64 lockOwnerIn(const QString& storageDir)
{
    // Stays 0 when there is no lock file or it cannot be read. Asking for the information does not
    // take the lock, so the server is not disturbed.
    qint64 processId = 0;
    QLockFile(storageDir + LockName).getLockInfo(&processId, nullptr, nullptr);
    return processId;
}

bool isAsleep(qint64 processId)
{
    QFile record(QString("/proc/%1/stat").arg(processId));
    // The state follows the name of the process, which stands in parentheses, and S means a sleep
    // that a signal can interrupt. For a process that has gone the file cannot be opened, and the
    // answer is false.
    return record.open(QIODevice::ReadOnly) && record.readAll().contains(") S ");
}

// As Linux makes it when the disk has failed.
QStringList withReadOnly(const QString& path, const QStringList& command)
{
    // Only a mount can be made read-only in this way, so the path is first mounted onto itself.
    // That works for a folder and for a single file alike, and nothing outside the namespace
    // changes.
    const char* script = R"(mount --bind "$0" "$0" && mount -o remount,bind,ro "$0" && exec "$@")";
    return QStringList{"--map-root-user", "--mount", "sh", "-c", script, path} + command;
}

} // namespace

TEST(StartUp, createsAPrivateStorageDirectoryAndLogsToFilesWhenAsked)
{
    // None of the three folders exists yet, and the path ends in a slash; the server has to cope
    // with both.
    Program server(TARNEL_SERVER, argumentsWith("a/b/c/") << "--log-dir"
                                                          << "logs");
    // Once the lock names a process, the folder and the first lines of the log are there to be
    // checked.
    ASSERT_TRUE(waitUntil([&] { return lockOwnerIn(server.pathOf("a/b/c")) != 0; }));
    EXPECT_EQ(QFile::permissions(server.pathOf("a/b/c")) & 0x77, 0); // nothing for the group and others

    // Without any file, value(0) gives an empty entry, so the test fails at opening it and not by
    // reading past the end of the list.
    QFile log(QDir(server.pathOf("logs")).entryInfoList(QDir::Files).value(0).filePath());
    ASSERT_TRUE(log.open(QIODevice::ReadOnly));
    EXPECT_THAT(log.readAll().toStdString(),
                AllOf(ContainsRegex(" - Starting Tarnel Server\\.\\.\\.\r\n[^\n]* - Version: [0-9.]+\r\n"),
                      Not(HasSubstr("Using existing database"))));
}

TEST(StartUp, failsWithoutAStorageDirectory)
{
    // /dev/null is no folder, so nothing can be created below it, whatever rights the user has.
    // The first path fails at the parent of the storage folder, the second at the storage folder
    // itself.
    const std::pair<const char*, const char*> cases[] = {
        {"/dev/null/a/b", R"( - Cannot create storage folder: "/dev/null/a")"},
        {"/dev/null", R"( - Cannot create directory: "/dev/null")"},
    };
    for (const auto& [storageDir, message] : cases) {
        Program server(TARNEL_SERVER, argumentsWith(storageDir));
        EXPECT_EQ(server.waitForExit(), 1);
        EXPECT_THAT(server.errorOutput().toStdString(), HasSubstr(message));
    }
}

TEST(StartUp, takesTheDatabaseFromADeadServerButNotFromALivingOne)
{
    const QTemporaryDir storage;
    // An empty file is enough for the server to speak of an existing database.
    ASSERT_TRUE(QFile(storage.path() + DatabaseName).open(QIODevice::WriteOnly));
    const QString lockedAndGoingOn = "Using existing database:  \"" + storage.path() + DatabaseName + '"';
    {
        Program first(TARNEL_SERVER, argumentsWith(storage.path()));
        // The line comes after the lock is taken, so the second server is sure to find it.
        ASSERT_TRUE(first.waitForOutput(lockedAndGoingOn));
        const qint64 owner = lockOwnerIn(storage.path());

        Program second(TARNEL_SERVER, argumentsWith(storage.path()));
        EXPECT_EQ(second.waitForExit(), 1);
        EXPECT_THAT(second.errorOutput().toStdString(),
                    HasSubstr(" - Database is locked by another process.\r\n"));
        // The loser must leave the lock file to its owner.
        EXPECT_EQ(lockOwnerIn(storage.path()), owner);
    }
    // The first server was killed at the end of the block and could not tidy up. If its lock file
    // were gone, the next start would not show that a dead owner is recognised.
    ASSERT_NE(lockOwnerIn(storage.path()), 0);
    EXPECT_TRUE(Program(TARNEL_SERVER, argumentsWith(storage.path())).waitForOutput(lockedAndGoingOn));
}

TEST(StartUp, saysOnTheConsoleAndInTheLogFileWhyADatabaseIsOfNoUse)
{
    const QTemporaryDir storage;
    QFile database(storage.path() + DatabaseName);
    ASSERT_TRUE(database.open(QIODevice::WriteOnly));
    database.write(QByteArray(5000, 'j'));
    // Closing writes out what is still buffered, so that the server finds all 5000 bytes.
    database.close();

    Program server(TARNEL_SERVER, argumentsWith(storage.path()) << "--log-dir"
                                                                << "logs");
    EXPECT_EQ(server.waitForExit(), 1);
    QFile log(QDir(server.pathOf("logs")).entryInfoList(QDir::Files).value(0).filePath());
    ASSERT_TRUE(log.open(QIODevice::ReadOnly));
    for (const QByteArray& text : {server.errorOutput().toUtf8(), log.readAll()})
        EXPECT_THAT(text.toStdString(), HasSubstr(" - Cannot use the database: file is not a database; "));
}

TEST(StartUp, takesWhatItCannotWriteForNoLock)
{
    const QTemporaryDir storage;
    const QString lockPath = storage.path() + LockName;
    // Made beforehand, because a single file can only be mounted if it exists.
    ASSERT_TRUE(QFile(lockPath).open(QIODevice::WriteOnly));
    if (Program("unshare", withReadOnly(storage.path(), {"true"})).waitForExit() != 0)
        GTEST_SKIP() << "This machine allows no mount namespaces.";

    const QStringList command = QStringList{TARNEL_SERVER} + argumentsWith(storage.path());
    // First nothing in the folder can be written, then only the lock file is read-only and the
    // folder around it is not. Both must be reported as a failure to write and not as a lock held
    // by somebody else.
    for (const QString& path : {storage.path(), lockPath}) {
        Program server("unshare", withReadOnly(path, command));
        EXPECT_EQ(server.waitForExit(), 1);
        EXPECT_THAT(server.errorOutput().toStdString(),
                    ContainsRegex(" - Cannot write the lock file: .*: Read-only file system"));
    }
}

TEST(StartUp, complainsOfALogDirectoryThatTakesNoMoreFiles)
{
    const QTemporaryDir logs;
    ASSERT_TRUE(QFile(logs.filePath("old.log")).open(QIODevice::WriteOnly));
    if (Program("unshare", withReadOnly(logs.path(), {"true"})).waitForExit() != 0)
        GTEST_SKIP() << "This machine allows no mount namespaces.";

    // The storage path is of no use either, so the server ends soon in any case. The complaint
    // about the logs must have been printed by then.
    const QStringList command =
        QStringList{TARNEL_SERVER} + argumentsWith("/dev/null") + QStringList{"--log-dir", logs.path()};
    Program server("unshare", withReadOnly(logs.path(), command));
    EXPECT_EQ(server.waitForExit(), 1);
    EXPECT_THAT(server.errorOutput().toStdString(), HasSubstr(" - Cannot write log files into: "));
}

TEST(Server, survivesADatabaseFailureInOneEventAndUnlocksAtTheEnd)
{
    const QTemporaryDir certificate;
    Program server(THROWING_SERVER, withCertificate(argumentsWith("storage"), certificate));
    // The program ends with 42 only if it got past the failed event, whose error has to show in
    // the output.
    EXPECT_EQ(server.waitForExit(), 42);
    EXPECT_THAT(server.errorOutput().toStdString(),
                HasSubstr("DataLayerException at here - disk full\"\r\n"));
    // A server that ends in good order removes its lock, unlike one that is killed.
    EXPECT_FALSE(QFile::exists(server.pathOf("storage") + LockName));
}

TEST(Server, leavesACrashReportWithItsOwnFunctionNames)
{
    const QTemporaryDir certificate;
    Program server(TARNEL_SERVER, withCertificate(argumentsWith("storage"), certificate));
    // A signal from outside must not find the server in the middle of an allocation. While it starts, it may
    // be asleep there too, waiting for a lock; so this waits for the last line of the start first.
    ASSERT_TRUE(server.waitForOutput("ca-certificates are currently in the default SSL configuration."));
    // The last line of the start may still be in the making when it is read, so the process must
    // also have come to rest.
    ASSERT_TRUE(waitUntil([&] { return isAsleep(server.processId()); }));
    kill(pid_t(server.processId()), SIGSEGV);
    // The signal sent was SIGSEGV. Ending with SIGABRT shows that the server caught it and went
    // through its own handling, which writes the report.
    ASSERT_EQ(server.waitForExit(), -SIGABRT);

    const QDir reports(server.pathOf("application-data/Tarnel/Tarnel Server/crash_reports"));
    QFile report(reports.entryInfoList(QDir::Files).value(0).filePath());
    ASSERT_TRUE(report.open(QIODevice::ReadOnly));
    // The name of the function must be readable in the report; a bare address would be of little
    // help to whoever gets it.
    EXPECT_THAT(report.readAll().toStdString(),
                AllOf(HasSubstr("Application: Tarnel Server\r\n"),
                      HasSubstr("tarnel-server - ExecutionMonitor::execute(")));
}
