/*
 * Runs the logger against real files and checks what it writes to its file, its tail in memory,
 * the console and its signal. Events go in through handle(), which filters by severity and
 * function name, and the tail then serves as the measure for the rest. Many tests change the
 * fixture's config and pass it to setConfig again, since the logger does not see changes to the
 * fixture's copy. Others provoke full files, a full disk, deleted folders and several threads at
 * once.
 */
#include "diagnostics/ApplicationLogger.h"
#include "support/FileSizeLimit.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QDateTime>
#include <QTemporaryDir>

#include <thread>

using namespace testing;

namespace {

constexpr int Mebibyte = 1 << 20;

// Log files are named by the millisecond.
void waitForTheNextFileName()
{
    // Spins instead of sleeping, until a file made next is sure to get a new name.
    for (const qint64 now = QDateTime::currentMSecsSinceEpoch();
         QDateTime::currentMSecsSinceEpoch() == now;) {
    }
}

class ApplicationLoggerTest : public Test
{
protected:
    ApplicationLoggerTest()
    {
        config.m_writeLogEventsToSystemConsole = false;
        // Neither folder exists yet, so the logger has to make them.
        config.m_logFilesDirectory = directory.filePath("new/logs");
        logger.setConfig(config);
    }

    // Whether the logger admits it.
    bool write(const QString& text, QtMsgType type = QtInfoMsg, const char* function = "void Engine::start()")
    {
        // -1 asks for the whole tail. A rejected event leaves it unchanged.
        const QString tailBefore = logger.logTail(-1);
        logger.handle(LogEvent::fromMessage(type, QMessageLogContext("", 1, function, "default"), text));
        return logger.logTail(-1) != tailBefore;
    }

    // Contents come in the order of the logger's list, oldest first.
    QList<QByteArray> files() const
    {
        QList<QByteArray> contents;
        for (const QFileInfo& entry : logger.logFilesListedByTime()) {
            QFile file(entry.filePath());
            contents.append(file.open(QIODevice::ReadOnly) ? file.readAll() : "unreadable");
        }
        return contents;
    }

    // Declared before the logger, as are the folder and config: it catches what the constructor
    // logs, and the folder outlives the logger, since members are destroyed in reverse.
    LogCapture log;
    QTemporaryDir directory;
    ApplicationLoggerConfig config = ApplicationLoggerConfig::defaultConfiguration();
    ApplicationLogger logger{ApplicationLoggerConfig()};
};

} // namespace

TEST_F(ApplicationLoggerTest, hasWrittenALineEverywhereWhenItReturns)
{
    QStringList signalled;
    QObject::connect(&logger, &ApplicationLogger::logEvent,
                     [&](const LogEvent& event) { signalled << event.m_text; });
    write("hello");

    EXPECT_THAT(logger.logTail(-1).toStdString(),
                MatchesRegex("..:..:..:... INFO Engine::start:1 - hello\r\n"));
    // File and tail must hold the same bytes, line ending included.
    EXPECT_THAT(files(), ElementsAre(logger.logTail(1000).toUtf8()));
    EXPECT_THAT(signalled, ElementsAre("hello"));
    EXPECT_EQ(logger.logDir().path(), config.m_logFilesDirectory);
}

TEST_F(ApplicationLoggerTest, endsALineOfTheConsoleThatAZeroCutsShort)
{
    config.m_writeLogEventsToSystemConsole = true;
    logger.setConfig(config);
    internal::CaptureStdout();
    // A zero ends a C string, so the console loses the rest of the text but must not lose the line
    // break.
    write(QString("seen") + QChar(u'\0') + "unseen");
    EXPECT_THAT(internal::GetCapturedStdout(), EndsWith(" - seen\r\n"));
}

TEST_F(ApplicationLoggerTest, admitsBySeverity)
{
    EXPECT_TRUE(write("x", QtDebugMsg));
    // The order of severity is not that of Qt's numbers, in which QtInfoMsg is above QtWarningMsg
    // and QtCriticalMsg.
    config.m_logSeverity = LogSeverity::Warning;
    logger.setConfig(config);
    EXPECT_FALSE(write("x", QtDebugMsg));
    EXPECT_FALSE(write("x", QtInfoMsg));
    EXPECT_TRUE(write("x", QtWarningMsg));
    EXPECT_TRUE(write("x", QtCriticalMsg));
}

TEST_F(ApplicationLoggerTest, admitsByTheStartOfTheFunctionName)
{
    const auto admits = [&](const char* filter, bool isEnabled = true) {
        config.m_isLogFilterEnabled = isEnabled;
        config.m_logEventFilterConfig = filter;
        logger.setConfig(config);
        return write("x");
    };
    // One pattern stands on a line, blanks around it are ignored, and a line starting with # is a
    // comment.
    EXPECT_TRUE(admits("# comment\r\n\r\n  Engine*  \n"));
    // A lone \r also ends a line. The pattern covers just the beginning of Engine::start, which is
    // enough.
    EXPECT_TRUE(admits("Storage\r[D-F]ng?ne::st"));
    // The text does occur in Engine::start, but not at its beginning.
    EXPECT_FALSE(admits("start"));
    EXPECT_FALSE(admits("engine"));
    // Read as patterns, #* would still not match, and the unclosed bracket must match nothing
    // instead of everything.
    EXPECT_FALSE(admits("#*\n[broken"));
    EXPECT_TRUE(admits("Storage", false));
}

TEST_F(ApplicationLoggerTest, announcesAConfigurationOnlyWhenItChanges)
{
    const QString crashReports =
        "Current Crash Reports directory:  \"" + logger.crashReportsDir().path() + '"';
    // These lines come from setConfig in the fixture's constructor.
    EXPECT_THAT(log.take().last(3),
                ElementsAre("Logs write to a log files are:  ENABLED",
                            "Current Logs directory:  \"" + config.m_logFilesDirectory + '"', crashReports));
    logger.setConfig(config);
    EXPECT_THAT(log.take(), IsEmpty());

    config.m_writeLogEventsToLogFile = false;
    logger.setConfig(config);
    EXPECT_THAT(log.take(), ElementsAre("Logs write to a log files are:  DISABLED", crashReports));
    write("x");
    EXPECT_THAT(files(), IsEmpty());
}

TEST_F(ApplicationLoggerTest, beginsANewFileAfterAFullOneAndDropsTheOldest)
{
    config.m_logFilesMaximumNumber = 2;
    logger.setConfig(config);
    // The second half, together with the line prefixes, takes a file past its limit of one
    // mebibyte, so the next letter starts a new file. With two files allowed, the one with 'a' is
    // dropped.
    for (const char letter : {'a', 'b', 'c'}) {
        write(QString(Mebibyte / 2, letter));
        write(QString(Mebibyte / 2, letter));
        waitForTheNextFileName();
    }

    const QList<QByteArray> contents = files();
    ASSERT_EQ(contents.size(), 2);
    EXPECT_EQ(contents[0].count('b'), Mebibyte);
    EXPECT_EQ(contents[1].count('c'), Mebibyte);
}

TEST_F(ApplicationLoggerTest, goesOnWhenSomebodyTruncatesOrDeletesItsFiles)
{
    write("before");
    // The logger may still have the file open. Writing on at the old position would fill the gap
    // with zeros, which the check for '\0' would reveal.
    ASSERT_TRUE(QFile::resize(logger.logFilesListedByTime().value(0).filePath(), 0));
    write("truncated");
    ASSERT_EQ(files().size(), 1);
    EXPECT_TRUE(files()[0].endsWith("truncated\r\n"));
    EXPECT_FALSE(files()[0].contains('\0'));

    ASSERT_TRUE(QDir(config.m_logFilesDirectory).removeRecursively());
    // Writes again on each try, because the logger need not notice the loss at the first line.
    EXPECT_TRUE(waitUntil([&] {
        write("deleted");
        return files().size() == 1 && files()[0].endsWith("deleted\r\n");
    }));
}

TEST_F(ApplicationLoggerTest, keepsTheOldFilesWhileTheDiskIsFull)
{
    config.m_logFilesMaximumNumber = 2;
    logger.setConfig(config);
    write("before");
    {
        // Writes fail until this object goes at the end of the block.
        const FileSizeLimit fullDisk(0);
        // Four failed attempts are more than the two files allowed, so counting them as files
        // would push out the one with "before".
        for (int i = 0; i < 4; ++i) {
            waitForTheNextFileName();
            write("lost");
        }
    }
    waitForTheNextFileName();
    write("after");

    const QList<QByteArray> contents = files();
    ASSERT_EQ(contents.size(), 2);
    EXPECT_TRUE(contents[0].endsWith("before\r\n"));
    EXPECT_TRUE(contents[1].endsWith("after\r\n"));
}

TEST_F(ApplicationLoggerTest, fallsBackToTheApplicationDataForADirectoryItCannotMake)
{
    // /dev/null is no directory, so nothing can be made below it.
    config.m_logFilesDirectory = "/dev/null/logs";
    logger.setConfig(config);
    write("x");
    EXPECT_EQ(logger.logDir().path(), LogFolder::inApplicationData("logs"));
    // The shared folder may hold files from earlier runs, so ours need not be the only one.
    EXPECT_THAT(files(), Contains(logger.logTail(-1).toUtf8()));
}

TEST_F(ApplicationLoggerTest, keepsTheNewestWholeLinesInItsTail)
{
    // The letters alone make 1048575 characters, and the line prefixes take the sum over a
    // mebibyte. The oldest line then goes as a whole.
    for (const char letter : {'x', 'y', 'z'})
        write(QString(Mebibyte / 3, letter));
    const QString tail = logger.logTail(-1);
    EXPECT_EQ(tail.count('x'), 0);
    EXPECT_EQ(tail.count('y'), Mebibyte / 3);
    EXPECT_EQ(logger.logTail(50), tail.left(50));

    // A line too long for the tail is not cut but leaves it empty.
    write(QString(Mebibyte, 'w'));
    EXPECT_TRUE(logger.logTail(-1).isEmpty());
}

TEST_F(ApplicationLoggerTest, keepsTheLinesOfThreadsApart)
{
    {
        // Leaving the block joins the threads, so all lines are in before the tail is read.
        std::vector<std::jthread> threads;
        for (const char letter : {'w', 'x', 'y', 'z'}) {
            threads.emplace_back([&, letter] {
                for (int i = 0; i < 500; ++i)
                    logger.handle(LogEvent::fromMessage(QtInfoMsg, {}, QString(20, letter)));
            });
        }
    }
    const QString tail = logger.logTail(-1);
    // \1{19} requires twenty equal letters in a line, so mixed output of two threads would not
    // match. Four threads with 500 lines each make 2000.
    EXPECT_EQ(tail.count(QRegularExpression(R"([\d:]{12} INFO :0 - (.)\1{19}\r\n)")), 2000);
    EXPECT_TRUE(files() == QList{tail.toUtf8()});
}

TEST(ApplicationLoggerConfig, isClampedToSaneLimits)
{
    const auto clamped = [](qint64 size, int count) {
        ApplicationLoggerConfig config;
        config.m_logFileMaximumSizeInBytes = size;
        config.m_logFilesMaximumNumber = count;
        return std::pair(config.clamped().m_logFileMaximumSizeInBytes,
                         config.clamped().m_logFilesMaximumNumber);
    };
    // Too small values rise to 1 MiB and one file, too large ones fall to 1 GiB and 1024 files.
    EXPECT_THAT(clamped(10, 0), Pair(1'048'576, 1));
    EXPECT_THAT(clamped(5'000'000'000, 5000), Pair(1'073'741'824, 1024));
}

TEST(ApplicationLoggerConfig, hasAHexadecimalFormAndALogText)
{
    ApplicationLoggerConfig config = ApplicationLoggerConfig::defaultConfiguration();
    // Numbers are stored low byte first: 0000100000000000 is 0x100000, the 1048576 bytes that the
    // log text below shows.
    EXPECT_EQ(config.toHex(), hex("01 01 01 04 0000100000000000 0a000000 00 00000000").toHex());

    config.m_isLogFilterEnabled = true;
    config.m_logEventFilterConfig = "Bär*";
    EXPECT_EQ(ApplicationLoggerConfig::fromHex(config.toHex()), config);
    EXPECT_EQ(config.toString(),
              "ApplicationLoggerConfig[m_writeLogEventsToSystemConsole=true, m_writeLogEventsToLogFile=true, "
              "m_logSeverity=Debug, m_logFileMaximumSizeInBytes=1048576 , m_logFilesMaximumNumber=10 , "
              "m_isLogFilterEnabled=true , m_logEventFilterConfig=Bär*, m_logFilesDirectory=]");

    const LogCapture log;
    const QString good = config.toHex();
    // A lost digit, a cut, a surplus byte, a changed first byte and a non-hex digit each give a
    // default config, not a partly filled one.
    for (const QString& bad :
         {good.chopped(1), good.left(40), good + "00", "02" + good.mid(2), "zz" + good.mid(2)})
        EXPECT_EQ(ApplicationLoggerConfig::fromHex(bad), ApplicationLoggerConfig()) << qPrintable(bad);
}
