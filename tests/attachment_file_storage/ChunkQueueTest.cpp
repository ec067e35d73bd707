// Chunks that wait for each other, as those of several connections do.
#include "support/server/AttachmentFixture.h"

using namespace testing;

namespace {

struct ChunkQueue : AttachmentFixture
{
    // None is finished before the event loop runs.
    void append(qint64 attachmentId, qint64 offset, const QByteArray& data)
    {
        // The results are collected in the order of the answers, which need not be the order of
        // the calls.
        attachmentFileStorage()->appendAttachmentChunk(attachmentId, offset, data,
                                                       [this](ChunkError result) { results.append(result); });
    }

    [[nodiscard]] bool waitForResults(qsizetype count)
    {
        // Compares for equality, so a chunk that is answered twice can make the wait fail as well.
        return waitUntil([&] { return results.size() == count; });
    }

    QList<ChunkError> results;
};

} // namespace

TEST_F(ChunkQueue, writesInOrderAndLetsNoLateChunkSpoilTheCompleteFile)
{
    const qint64 id = beginUpload(anns, messageId, "abcdef");
    append(id, 0, "ab");
    append(id, 2, "cd");
    append(id, 4, "ef");
    // The three chunks before it complete the six announced bytes. If this one were still written,
    // the file would begin with "x" instead of "a".
    append(id, 0, "x");
    ASSERT_TRUE(waitForResults(4));
    EXPECT_THAT(results, ElementsAre(ChunkError::NoError, ChunkError::NoError, ChunkError::NoError,
                                     ChunkError::WrongAttachmentStateError));
    EXPECT_EQ(waitForVerdict(bobs, id), Ready);
    EXPECT_EQ(download(bobs, id), "abcdef");
}

TEST_F(ChunkQueue, writesFilesThatOtherUsersOfTheMachineCannotRead)
{
    // One file is written by a chunk and the other in one go, because both ways of creating a file
    // have to restrict its permissions.
    const qint64 chunked = beginUpload(anns, messageId, "abc"), whole = beginUpload(anns, messageId, "abc");
    append(chunked, 0, "abc");
    ASSERT_TRUE(waitForResults(1));
    ASSERT_TRUE(attachmentFileStorage()->setAttachment(whole, "abc"));
    // In QFile's permissions 0x70 stands for the group and 0x07 for all others, so none of their
    // read, write and execute bits may be set.
    for (const qint64 id : {chunked, whole})
        EXPECT_EQ(QFile::permissions(attachmentFileStorage()->attachmentFilePathName(id)) & 0x77, 0);
}

TEST_F(ChunkQueue, answersTheChunksOfADeletedAttachmentAndLeavesNoFile)
{
    const qint64 id = beginUpload(anns, messageId, "abcdef");
    append(id, 0, "ab");
    append(id, 2, "cd");
    // Comes before the event loop runs. The first chunk still succeeds, while the one queued
    // behind it no longer finds its attachment.
    attachments()->deleteAttachmentByAttachmentId(id);
    ASSERT_TRUE(waitForResults(2));
    EXPECT_THAT(results, ElementsAre(ChunkError::NoError, ChunkError::AttachmentNotFoundByAttachmentIdError));
    EXPECT_TRUE(waitUntil([&] { return !hasAnyFiles(); }));
}

TEST_F(ChunkQueue, answersAlsoTheChunkThatItHasNoRoomFor)
{
    // Two halves of 64 MiB make 128 MiB of waiting data. That reaches the limit without passing
    // it, so the short third chunk is still taken, and the fourth is the one refused.
    const QByteArray half(64 << 20, 'x');
    const qint64 large = beginUpload(anns, messageId, EndlessSize, "checksum");
    const qint64 small = beginUpload(anns, messageId, "abc");
    append(large, 0, half);
    append(large, 0, half);
    append(large, 0, "the limit is reached, but not yet passed");
    append(small, 0, "abc");
    ASSERT_TRUE(waitForResults(4));
    // The refused chunk was appended last but is answered first, as it does not wait in the queue
    // behind the large ones.
    EXPECT_THAT(results, ElementsAre(ChunkError::UnknownError, ChunkError::NoError, ChunkError::NoError,
                                     ChunkError::NoError));
    EXPECT_TRUE(m_log.contains("Max summaryChunkDataSize exceeded;"));
    EXPECT_EQ(stateOf(small), UploadFailed);

    // The written chunks must have been subtracted from the waiting amount again, or this upload
    // would be refused too.
    upload(anns, messageId, "there is room again");
}
