/*
 * Takes a watched file through touching, deletion and creation, and checks that each change sends
 * its own signal and then the general one, once. The steps depend on each other: nextNews empties
 * the record before the next change is made.
 */
#include "common/files/FileWatcher.h"

#include "common/files/FileUtil.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QDateTime>
#include <QTemporaryDir>

TEST(FileWatcher, tellsOfEachChangeOnce)
{
    const QTemporaryDir directory;
    const QString path = directory.filePath("watched");
    ASSERT_TRUE(FileUtil::writeAll(path, "x"));

    FileWatcher watcher(path);
    EXPECT_EQ(watcher.checkIntervalInMillis(), 1000);
    // The default of a second would slow down each wait below.
    watcher.setCheckIntervalInMillis(0);
    QString heard;
    QObject::connect(&watcher, &FileWatcher::fileCreated, [&] { heard += "created"; });
    QObject::connect(&watcher, &FileWatcher::fileDeleted, [&] { heard += "deleted"; });
    QObject::connect(&watcher, &FileWatcher::fileTouched, [&] { heard += "touched"; });
    QObject::connect(&watcher, &FileWatcher::fileEitherCreatedOrDeletedOrTouched, [&] { heard += "!"; });
    // Waits until something is heard, then returns it and leaves heard empty.
    const auto nextNews = [&] {
        EXPECT_TRUE(waitUntil([&] { return !heard.isEmpty(); }));
        return std::exchange(heard, {});
    };

    // A time far in the past differs from the present one however coarse the file system's clock
    // is.
    ASSERT_TRUE(FileUtil::open(path, QIODevice::ReadOnly)
                    ->setFileTime(QDateTime::fromSecsSinceEpoch(1000), QFile::FileModificationTime));
    EXPECT_EQ(nextNews(), "touched!");

    // A directory under the same path does not count as the file.
    ASSERT_TRUE(QFile::remove(path) && QDir().mkdir(path));
    EXPECT_FALSE(watcher.isFileExist());
    EXPECT_EQ(nextNews(), "deleted!");

    ASSERT_TRUE(QDir().rmdir(path) && FileUtil::writeAll(path, "x"));
    EXPECT_EQ(nextNews(), "created!");

    // Runs a check by hand with nothing changed, which must stay silent.
    ASSERT_TRUE(QMetaObject::invokeMethod(&watcher, "service"));
    EXPECT_EQ(heard, "");
}
