/*
 * Checks the paths the pool derives from ids and when it lets go of a file, watched through weak
 * pointers that keep nothing open themselves.
 */
#include "attachment_file_storage/impl/AttachmentFilePool.h"
#include "support/Test.h"
#include "support/Wait.h"

TEST(AttachmentFilePool, findsAFileByTheDigestOfItsId)
{
    // The 40 hex digits of the digest are split 2/2/36, into two levels of folders and the file
    // name.
    const AttachmentFilePool pool("/root");
    EXPECT_EQ(pool.pathOf(1), "/root/3d/a8/9ee273be13437e7ecf760f3fbd4dc0e8d1fe");
    EXPECT_EQ(pool.pathOf(1000), "/root/83/f0/8cc4487ffeae458a778ac940f5be8cdcc088");
    EXPECT_EQ(pool.pathOf(-1), "/root/be/67/3e8a56eaa9d8c1d35064866701c11ef8e089");
}

TEST(AttachmentFilePool, closesTheLongestUnusedFileWhenItIsFull)
{
    AttachmentFilePool pool("/root");
    const std::weak_ptr first = pool.getOrCreateAttachmentFile(1);
    const std::weak_ptr second = pool.getOrCreateAttachmentFile(2);
    for (size_t id = 3; id <= AttachmentFilePool::MaxFileCount; ++id)
        pool.getOrCreateAttachmentFile(qint64(id));
    // Being asked for again makes file 1 recently used, which leaves file 2 as the longest unused
    // when id 1000 needs a place.
    EXPECT_EQ(pool.getOrCreateAttachmentFile(1), first.lock());
    EXPECT_FALSE(second.expired());

    pool.getOrCreateAttachmentFile(1000);
    EXPECT_FALSE(first.expired());
    EXPECT_TRUE(second.expired());
}

TEST(AttachmentFilePool, closesWhatIsNotUsedAnyMore)
{
    AttachmentFilePool pool("/root", /*idleTimeMs=*/100);
    // The second round shows that idle files are still closed after the pool has been emptied
    // once.
    for (const qint64 id : {1, 2}) {
        const std::weak_ptr file = pool.getOrCreateAttachmentFile(id);
        EXPECT_FALSE(file.expired());
        EXPECT_TRUE(waitUntil([&] { return file.expired(); }));
    }
}
