/*
 * Exercises whole-file reading, writing and hashing against real files and against device paths
 * that fail in a known way. Functions report failure by their return value and a log line, and
 * hand results out through pointers. The last test covers the spelling of paths and open modes for
 * Android.
 */
#include "common/files/FileUtil.h"

#include "common/ByteArrayUtil.h"
#include "common/RandomUtil.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <QResource>
#include <QTemporaryDir>

TEST(FileUtil, readsAndHashesWhatItLastWrote)
{
    const QTemporaryDir directory;
    const QString path = directory.filePath("file");
    // Contents shrink from case to case, so a write that failed to truncate would leave old bytes
    // behind. The empty one shows that "stale" is cleared as well.
    for (const QByteArray& content :
         {RandomUtil::randomByteArray(2'500'000), QByteArray("abc"), QByteArray()}) {
        QByteArray read = "stale";
        qint64 hash = -1;
        ASSERT_TRUE(FileUtil::writeAll(path, content));
        ASSERT_TRUE(FileUtil::readAll(path, &read));
        ASSERT_TRUE(FileUtil::int64HashCode(path, &hash));
        EXPECT_TRUE(read == content) << content.size();
        EXPECT_EQ(hash, ByteArrayUtil::int64HashCode(content));
    }
}

TEST(FileUtil, writesAResource)
{
    const QTemporaryDir directory;
    QByteArray read;
    ASSERT_TRUE(FileUtil::writeAll(directory.filePath("file"), QResource(":/greeting.txt")));
    ASSERT_TRUE(FileUtil::readAll(directory.filePath("file"), &read));
    EXPECT_EQ(read, "Grüße\n");
}

TEST(FileUtil, aFullDiskIsAFailureHoweverLittleIsWritten)
{
    LogCapture log;
    // /dev/full opens normally and fails on writing. A single byte can wait in a buffer, so the
    // error may not appear before the flush.
    for (const int size : {1, 1'000'000}) {
        EXPECT_FALSE(FileUtil::writeAll("/dev/full", QByteArray(size, 'x')));
        EXPECT_EQ(log.take(), QStringList{R"(Error write to File: "/dev/full")"});
    }
}

TEST(FileUtil, aFailureIsLoggedAndLeavesTheOutputAlone)
{
    LogCapture log;
    // Three stages of failure: the path is missing, a directory cannot be opened as a file, and
    // /proc/self/mem opens but cannot be read at its start.
    const std::pair<const char*, const char*> cases[] = {
        {"/no/such/file", R"(File does not exist: "/no/such/file" .)"},
        {"/", R"(Cannot open file: "/" ; ")"},
        {"/proc/self/mem", R"(Cannot read file: "/proc/self/mem" ; ")"},
    };
    for (const auto& [path, message] : cases) {
        QByteArray data = "untouched";
        EXPECT_FALSE(FileUtil::readAll(path, &data));
        EXPECT_EQ(data, "untouched");
        EXPECT_TRUE(log.contains(message)) << message;
    }
    EXPECT_FALSE(FileUtil::writeAll("/no/such/file", "x"));
    EXPECT_TRUE(log.contains(R"(Failed to open File:  "/no/such/file")"));
}

TEST(FileUtil, spellsPathsAndModesForAndroid)
{
    // The scheme and slashes stay as they are, while ü becomes its two UTF-8 bytes, C3 BC.
    EXPECT_EQ(FileUtil::toAndroidCompatibleUri("content://a/b ü"), "content://a/b%20%C3%BC");

    // For writing alone, Append wins over Truncate. With ReadWrite, Append leaves no trace in the
    // mode.
    const std::pair<QIODevice::OpenMode, const char*> cases[] = {
        {QIODevice::ReadWrite | QIODevice::Truncate, "rwt"},
        {QIODevice::ReadWrite | QIODevice::Append, "rw"},
        {QIODevice::WriteOnly | QIODevice::Append | QIODevice::Truncate, "wa"},
        {QIODevice::WriteOnly | QIODevice::Truncate, "wt"},
        {QIODevice::WriteOnly, "w"},
        {QIODevice::ReadOnly, "r"},
        {QIODevice::NotOpen, ""},
    };
    for (const auto& [mode, text] : cases)
        EXPECT_EQ(FileUtil::openModeToAndroidMode(mode), text);
}
