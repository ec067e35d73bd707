#include "diagnostics/ApplicationLogger.h"
#include "diagnostics/impl/CrashReportUtil.h"
#include "diagnostics/impl/FatalSignals.h"
#include "support/Program.h"
#include "support/Test.h"

#include <QDateTime>
#include <QScopeGuard>

#include <csignal>

using namespace testing;

namespace {

// The only file in a directory of the crashed program's application data.
std::string fileLeftIn(const Program& program, const QString& directory)
{
    const QFileInfoList files =
        QDir(program.pathOf("application-data/Crasher/" + directory)).entryInfoList(QDir::Files);
    QFile file(files.value(0).filePath());
    if (files.size() != 1 || !file.open(QIODevice::ReadOnly))
        return "not exactly one file";
    return file.readAll().toStdString();
}

struct Fault
{
    std::string function;
    std::string description;
};

// clang-format off
const Fault faults[] = {
    {"readNull",       "Signal SIGSEGV emited. Cause: address not mapped to object"},
    {"callNull",       "Signal SIGSEGV emited. Cause: address not mapped to object"},
    {"divideByZero",   "Signal SIGFPE emited. Cause: integer divide by zero"},
    {"executeGarbage", "Signal SIGILL emited. Cause: illegal operand"},
    {"readBehindFile", "Signal SIGBUS emited. Cause: non-existent physical address"},
    {"overflowStack",  "Signal SIGSEGV emited. Cause: "},
};
// clang-format on

} // namespace

TEST(CrashReport, namesTheSignalTheThreadAndTheFunctionThatFaulted)
{
    for (const Fault& fault : faults) {
        for (const auto& [where, threadName] : {std::pair("main", "Main Thread"), {"worker", "Worker"}}) {
            SCOPED_TRACE(fault.function + " on " + threadName);
            Program program(CRASHING_PROGRAM, {fault.function.c_str(), where});
            EXPECT_EQ(program.waitForExit(), -SIGABRT);

            const std::string report = fileLeftIn(program, "crash_reports");
            EXPECT_THAT(report, HasSubstr('"' + fault.description));
            EXPECT_THAT(report,
                        HasSubstr(std::string("\n\nThread: ") + threadName
                                  + "\n\nCall stack:\ncrashing-program - fault::" + fault.function + "()\n"));
        }
    }
}

TEST(CrashReport, hasAHeaderAndIsLoggedAsWell)
{
    Program program(CRASHING_PROGRAM, {"simulateCrashInCurrentThread"});
    ASSERT_EQ(program.waitForExit(), -SIGABRT);

    EXPECT_THAT(
        fileLeftIn(program, "crash_reports"),
        MatchesRegex(
            "Please, send this crash report to application manufacturer\\.\r\n\r\n"
            "Timestamp: [^\r]+\r\nApplication: Crasher\r\nVersion: 1.2.3.4\r\nPlatform: [^\r]+\r\n\r\n"
            "Unable to continue because of a hardware or system error:\n\n"
            "\"Signal SIGSEGV emited\\. Cause: address not mapped to object\"\n\n"
            "Thread: Main Thread\n\n"
            "Call stack:\ncrashing-program - ExecutionMonitor::simulateCrashInCurrentThread\\(\\)\n"
            ".*crashing-program - ExecutionMonitor::execute.*crashing-program - main\n.*[^\n]\n\n"
            "Sorry, but this error is unrecoverable, application will be closed\\."));

    const auto hasReportLine =
        ContainsRegex("CRITICAL static void CoreCrashReporter::onCrashReport:[0-9]+ - Unable to");
    EXPECT_THAT(fileLeftIn(program, "logs"), AllOf(HasSubstr(" - About to crash\r\n"), hasReportLine));
    EXPECT_THAT(
        program.errorOutput().toStdString(),
        AllOf(hasReportLine, HasSubstr("Wrote new Crash Report by path:  \""), Not(HasSubstr("About to"))));
    EXPECT_THAT(program.output().toStdString(), MatchesRegex("[0-9:]{12} INFO [^\n]* - About to crash\r\n"));
}

TEST(CrashReport, isWrittenAndLoggedWhenTheThreadWasLogging)
{
    Program program(CRASHING_PROGRAM, {"readNullWhileLogging"});
    ASSERT_EQ(program.waitForExit(), -SIGABRT);
    EXPECT_THAT(fileLeftIn(program, "crash_reports"), HasSubstr("fault::readNull()\n"));
    EXPECT_THAT(fileLeftIn(program, "logs"), HasSubstr("fault::readNull()\n"));
}

TEST(CrashReport, canBeSimulatedInANewThread)
{
    Program program(CRASHING_PROGRAM, {"simulateCrashInNewThread"});
    ASSERT_EQ(program.waitForExit(), -SIGABRT);
    EXPECT_THAT(fileLeftIn(program, "crash_reports"),
                HasSubstr("Thread: ExecutionMonitorCrashSimulatorWorkerThread\n"));
}

TEST(CrashReport, isNotWrittenForAnException)
{
    Program program(CRASHING_PROGRAM, {"no such fault"});
    EXPECT_EQ(program.waitForExit(), 1);
    EXPECT_TRUE(QDir(program.pathOf("application-data/Crasher/crash_reports")).isEmpty());
}

TEST(CrashReport, hasWordsForUnknownSignalsAndCauses)
{
    EXPECT_EQ(FatalSignals::describe(SIGFPE, 8), "Signal SIGFPE emited. Cause: subscript out of range");
    for (const int code : {-6, 0, 3, 128})
        EXPECT_EQ(FatalSignals::describe(SIGSEGV, code), "Signal SIGSEGV emited. Cause: undefined");
    EXPECT_EQ(FatalSignals::describe(SIGTERM, 1), "Signal Undefined emited. Cause: undefined");
}

TEST(CrashReportFiles, areListedOldestFirstAndRemovedWithoutOtherFiles)
{
    const QDir dir = ApplicationLogger::crashReportsDir();
    int second = 0;
    for (const char* name : {"b.log", "c.log", "notes.txt", "a.log"}) {
        QFile file(dir.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        ASSERT_TRUE(file.setFileTime(QDateTime::fromSecsSinceEpoch(++second), QFile::FileModificationTime));
    }

    QStringList names;
    for (const QFileInfo& file : ApplicationLogger::crashReportFilesListedByTime())
        names.append(file.fileName());
    EXPECT_THAT(names, ElementsAre("b.log", "c.log", "a.log"));

    ApplicationLogger::removeAllCrashReportFiles();
    EXPECT_THAT(dir.entryList(QDir::Files), ElementsAre("notes.txt"));
}

TEST(CrashReportFiles, fallBackToTheWorkingDirectoryAndLeaveItsOtherLogsAlone)
{
    const QTemporaryDir workingDir;
    const auto restore = qScopeGuard([path = QDir::currentPath(), data = qgetenv("XDG_DATA_HOME")] {
        QDir::setCurrent(path);
        qputenv("XDG_DATA_HOME", data);
    });
    QDir::setCurrent(workingDir.path());
    qputenv("XDG_DATA_HOME", "/dev/null/nowhere");
    ASSERT_TRUE(QFile("foreign.log").open(QIODevice::WriteOnly));

    CrashReportUtil::write("text");
    const QFileInfoList reports = ApplicationLogger::crashReportFilesListedByTime();
    ASSERT_EQ(reports.size(), 1);
    EXPECT_THAT(reports[0].fileName().toStdString(), MatchesRegex("crash-..-..-20..-..-..-..\\.log"));

    ApplicationLogger::removeAllCrashReportFiles();
    EXPECT_THAT(QDir().entryList(QDir::Files), ElementsAre("foreign.log"));
}
