#include "common/files/DiskSpace.h"

#include "support/LogCapture.h"
#include "support/Test.h"

#include <QStorageInfo>
#include <QTemporaryDir>

// The smaller share that is kept of a small volume shows in tests/app/SmallDiskTest.cpp.
TEST(DiskSpace, isLeftToOthersAlsoByAFileWhoseFoldersAreStillToCome)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("not/there/yet");
    const qint64 free = QStorageInfo(folder.path()).bytesAvailable();
    ASSERT_GT(free, 1 << 30) << "The tests need some room themselves.";

    LogCapture log;
    EXPECT_TRUE(hasDiskSpaceFor(0, path));
    EXPECT_TRUE(hasDiskSpaceFor(free / 2, path));
    EXPECT_FALSE(log.contains("Too little space left on the disk for:"));
    EXPECT_FALSE(hasDiskSpaceFor(free * 2, path));
    EXPECT_TRUE(log.contains("Too little space left on the disk for:"));

    // It tells no size, and the volume around it does.
    EXPECT_TRUE(hasDiskSpaceFor(1LL << 60, "/proc"));
}
