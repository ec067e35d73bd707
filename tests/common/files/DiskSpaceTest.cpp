#include "common/files/DiskSpace.h"

#include "support/LogCapture.h"
#include "support/Test.h"

#include <QDir>

#include <filesystem>

TEST(DiskSpace, isEnoughUpToTheReserveOfTheFoldersOwnVolume)
{
    LogCapture log;
    const QString folder = QDir::tempPath();
    EXPECT_TRUE(DiskSpace::isEnoughIn(folder, 1));
    EXPECT_EQ(log.take(), QStringList());
    const auto available = qint64(std::filesystem::space(folder.toStdString()).available);
    EXPECT_FALSE(DiskSpace::isEnoughIn(folder, available));
    EXPECT_EQ(log.take(), QStringList{"Too little space left on the disk of: \"" + folder + '"'});

    // It tells no size, and the volume around it does.
    EXPECT_TRUE(DiskSpace::isEnoughIn("/proc", 1LL << 60));
}
