/*
 * Walks a small tree in a temporary directory and compares the order of the visited paths with a
 * single line of text.
 */
#include "common/files/FileTreeIterator.h"

#include "common/files/FileUtil.h"
#include "support/Test.h"

#include <QTemporaryDir>

namespace {

// A new fixture object is made for each test, so links and deletions do not leak into the next
// one.
class FileTree : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(QDir().mkpath(path("r/A")));
        for (const char* name : {"r/C", "r/b", "r/A/c", "r/.hidden"})
            ASSERT_TRUE(FileUtil::writeAll(path(name), "x"));
    }

    QString path(const QString& name) const { return m_directory.filePath(name); }

    // Uses up the walk: an entry with an empty path marks the end.
    QString restOf(FileTreeIterator& walk) const
    {
        QStringList names;
        for (QFileInfo entry = walk.next(); !entry.filePath().isEmpty(); entry = walk.next())
            names.append(QDir(m_directory.path()).relativeFilePath(entry.filePath()));
        return names.join(u' ');
    }

    QTemporaryDir m_directory;
};

} // namespace

TEST_F(FileTree, isWalkedDepthFirstByNameAndCanBeWalkedAgain)
{
    FileTreeIterator walk(path("r"));
    // Order ignores case, since b comes before C, and .hidden is left out.
    EXPECT_EQ(restOf(walk), "r r/A r/A/c r/b r/C");
    EXPECT_EQ(restOf(walk), "");
    walk.seekToBegin();
    EXPECT_EQ(restOf(walk), "r r/A r/A/c r/b r/C");
}

TEST_F(FileTree, rootsMayBeMissingHiddenOrFiles)
{
    // A hidden file is kept when named as a root itself, and a missing root is passed over.
    FileTreeIterator walk({path("missing"), path("r/.hidden"), path("r/A")});
    EXPECT_EQ(restOf(walk), "r/.hidden r/A r/A/c");
}

TEST_F(FileTree, whatVanishesDuringTheWalkIsSkipped)
{
    FileTreeIterator walk(path("r"));
    // Taking r first makes sure the walk has begun before r/b goes.
    walk.next();
    ASSERT_TRUE(QFile::remove(path("r/b")));
    EXPECT_EQ(restOf(walk), "r/A r/A/c r/C");
}

TEST_F(FileTree, linksAreFollowedButNotInACircle)
{
    // up leads back to its ancestor r, so it is listed but not entered. d leads to r/A, which is
    // no ancestor of it, so c shows up a second time.
    ASSERT_TRUE(QFile::link(path("r"), path("r/A/up")));
    ASSERT_TRUE(QFile::link(path("r/A"), path("r/d")));
    FileTreeIterator walk(path("r"));
    EXPECT_EQ(restOf(walk), "r r/A r/A/c r/A/up r/b r/C r/d r/d/c r/d/up");
}
