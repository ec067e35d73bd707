/*
 * Unpacks an archive from memory into a map of names and contents, and checks that success
 * replaces the map and failure leaves it untouched.
 */
#include "common/files/ZipUtil.h"

#include "support/LogCapture.h"
#include "support/Test.h"

#include <QResource>

namespace {

// Holds, in this order: the directory x/, x\y.txt ("first"), x/y.txt ("second"), empty, and big, deflated.
QByteArray archive()
{
    return QResource(":/archive.zip").uncompressedData();
}

} // namespace

TEST(ZipUtil, replacesTheMapByTheFilesOfTheArchive)
{
    QMap<QString, QByteArray> files{{"stale", "x"}};
    ASSERT_TRUE(ZipUtil::extractToMemory(archive(), &files));
    // The directory has no key, and both spellings of x/y.txt share one, which the later entry
    // wins.
    EXPECT_EQ(files.keys(), QStringList({"big", "empty", "x/y.txt"}));
    EXPECT_EQ(files["x/y.txt"], "second");
    EXPECT_EQ(files["empty"], "");
    EXPECT_TRUE(files["big"] == QByteArray(200'000, 'z'));
}

TEST(ZipUtil, aDamagedArchiveLeavesTheMapAlone)
{
    LogCapture log;
    // The archive's index lies at its end, so chopping hides it. SECOND has the same length as the
    // original, which leaves the checksum to betray it.
    const std::pair<QByteArray, const char*> cases[] = {
        {"", "Failed to open ZIP from memory"},
        {archive().chopped(30), "Cannot open zip archive:"},
        {archive().replace("second", "SECOND"), R"(Cannot unpack zip entry: "x/y.txt")"},
    };
    for (const auto& [bytes, message] : cases) {
        QMap<QString, QByteArray> files{{"kept", "x"}};
        EXPECT_FALSE(ZipUtil::extractToMemory(bytes, &files));
        EXPECT_EQ(files.keys(), QStringList{"kept"});
        EXPECT_TRUE(log.contains(message)) << message;
    }
}
