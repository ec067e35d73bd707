/*
 * Writes blocks to a shared file, drops some and checks that the remaining ones still read back
 * unchanged, over several rounds on the same file.
 */
#include "common/files/BlockFile.h"

#include "support/Test.h"

namespace {

// A refused read gives an empty array, which cannot equal the bytes a test expects.
QByteArray read(const BlockFile::Block& block, qint64 position, qint64 size)
{
    QByteArray bytes(size, Qt::Uninitialized);
    return block.read(position, bytes.data(), size) ? bytes : QByteArray();
}

} // namespace

TEST(BlockFile, givesBackEachBlockWhicheverOthersHaveGone)
{
    const auto file = std::make_shared<BlockFile>(/*spaceForOthers=*/0);
    QList<std::shared_ptr<const BlockFile::Block>> blocks;
    for (int round = 0; round < 3; ++round) {
        for (char letter = 'a'; letter < 'e'; ++letter)
            blocks.append(file->write(QByteArray(10'000, letter)));
        ASSERT_FALSE(blocks.contains(nullptr));
        // Without the 'b' block, index 1 holds 'c' and index 2 holds 'd'.
        blocks.removeAt(1);
        EXPECT_EQ(read(*blocks[0], 9'000, 1'000), QByteArray(1'000, 'a'));
        EXPECT_EQ(read(*blocks[1], 0, 10'000), QByteArray(10'000, 'c'));
        EXPECT_EQ(read(*blocks[2], 5'000, 1), "d");
        blocks.clear();
    }
}
