/*
 * Checks how a complete file gets its verdict: the last chunk moves the attachment from Uploading
 * to Verifying, and hashing the file ends in Ready, Mismatch or VerificationFailed. Files of zeros
 * with an enormous size keep a verification running for as long as a test needs it. For the
 * restarts, the tests damage files and write states straight into the table between stop() and
 * restart(), then wait for what the start makes of them.
 */
#include "common/Sha1.h"
#include "support/server/AttachmentFixture.h"
#include "support/storage/FullDisk.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

struct Verification : AttachmentFixture
{
    // Puts the whole file in place behind the server's back and then sends an empty chunk at its
    // end. That completes the upload without transferring the bytes, and hashing them outlasts the
    // test.
    qint64 beginEndlessVerification(const QByteArray& checksum = "checksum")
    {
        const qint64 id = beginUpload(anns, messageId, EndlessSize, checksum);
        makeFileOfZeros(id, EndlessSize);
        EXPECT_EQ(sendChunk(anns, id, EndlessSize, {}), ChunkError::NoError);
        EXPECT_EQ(stateOf(id), Verifying);
        return id;
    }

    // Sets the state of every attachment in the table, including those that already had a verdict.
    // The server must be stopped meanwhile, so that the start is what finds these states.
    void restartAsIfAllWereBeingVerified()
    {
        stop();
        database().query("UPDATE ATTACHMENT SET ATTACHMENT_STATE = 12");
        restart();
    }

    // Large files take turns on two threads, so this waits in vain while two endless ones are being hashed.
    void expectThatALargeFileGetsItsTurn()
    {
        // 33 MiB, enough to be queued with the large files, yet hashed quickly once a thread is
        // free. The declared checksum is that of as many zeros, so the verdict is Ready.
        constexpr qint64 Size = 33 << 20;
        const qint64 id = beginUpload(anns, messageId, Size, Sha1::hash(QByteArray(Size, 0)));
        makeFileOfZeros(id, Size);
        sendChunk(anns, id, Size, {});
        EXPECT_EQ(waitForVerdict(bobs, id), Ready);
    }
};

} // namespace

TEST_F(Verification, marksAWrongOrMissingChecksumAndKeepsTheFile)
{
    // The digest of other content, the right digest cut to ten bytes, and none at all. A shortened
    // one must not pass as a matching prefix.
    for (const QByteArray& checksum : {Sha1::hash("abd"), Sha1::hash("abc").first(10), QByteArray()}) {
        const qint64 id = beginUpload(anns, messageId, 3, checksum);
        EXPECT_EQ(sendChunk(anns, id, 0, "abc"), ChunkError::NoError);
        EXPECT_EQ(waitForVerdict(bobs, id), Mismatch);
        EXPECT_EQ(download(bobs, id), "abc");
    }
    EXPECT_TRUE(m_log.contains(R"("ChecksumVerificationOnServerSideMismatch" : "file.bin" :)"));
}

TEST_F(Verification, doesNotCallReadyWhatCannotBeFlushed)
{
    // It reads as the empty file that was announced, but nothing can flush it.
    const qint64 id = upload(anns, messageId, "");
    ASSERT_TRUE(QFile::remove(pathOf(id)) && QFile::link("/dev/null", pathOf(id)));

    // Makes the server verify the replaced file, which it has not looked at since the upload.
    restartAsIfAllWereBeingVerified();
    EXPECT_TRUE(waitUntil([&] { return stateOf(id) == VerificationFailed; }));
    EXPECT_TRUE(m_log.contains("Cannot flush file: "));
}

TEST_F(Verification, ofLargeFilesReportsProgressAndHoldsUpNoSmallOne)
{
    const qint64 id = beginEndlessVerification();
    // The second one occupies the other thread for large files, so the small upload below succeeds
    // only if it does not have to wait for them.
    beginEndlessVerification();
    // Selects by id because both verifications may report, and by size to get a report from the
    // middle of the work.
    const auto progress = bobs.waitFor<AttachmentUploadProgressEvent>([&](const auto& event) {
        return event.attachmentId() == id && event.numberOfBytesDone() < EndlessSize;
    });
    EXPECT_GT(progress.numberOfBytesDone(), 0);

    upload(anns, messageId, "small");
}

TEST_F(Verification, stopsWhenTheAttachmentIsDeleted)
{
    beginEndlessVerification();
    // Both threads are busy until this deletion. If the hashing went on for the deleted
    // attachment, the large file would never get its turn.
    anns.ask<DeleteAttachmentRequest>(beginEndlessVerification());
    expectThatALargeFileGetsItsTurn();
}

TEST_F(Verification, stopsWhenTheUploadIsTakenUpAgain)
{
    beginEndlessVerification();
    const qint64 id = beginEndlessVerification();
    // Going back to Uploading must end the hashing and free its thread, as a deletion does.
    anns.ask<UpdateAttachmentStateRequest>(id, Uploading);
    EXPECT_EQ(sendChunk(anns, id, 0, "anew"), ChunkError::NoError);
    expectThatALargeFileGetsItsTurn();
    // The abandoned verification must not write a verdict over the new upload.
    EXPECT_EQ(stateOf(id), Uploading);
}

TEST_F(Verification, isBegunAgainAfterARestart)
{
    beginEndlessVerification(); // must not keep the server from stopping
    const qint64 intact = upload(anns, messageId, "intact");
    const qint64 damaged = upload(anns, messageId, "damaged");
    const qint64 lost = upload(anns, messageId, "lost");
    // "damaged" is cut from seven bytes to three, which gives another digest, while "lost" has
    // nothing left to be read.
    ASSERT_TRUE(QFile::resize(pathOf(damaged), 3) && QFile::remove(pathOf(lost)));
    restartAsIfAllWereBeingVerified();
    // The one that remains is the endless verification, so the other three have their verdicts by
    // now.
    EXPECT_TRUE(waitUntil([&] { return attachments()->attachmentsByState(Verifying).size() == 1; }));
    EXPECT_EQ(stateOf(intact), Ready);
    EXPECT_EQ(stateOf(damaged), Mismatch);
    EXPECT_EQ(stateOf(lost), VerificationFailed);
}

TEST_F(Verification, isMadeUpForIfTheServerStoppedRightAfterTheLastChunk)
{
    const qint64 complete = upload(anns, messageId, "complete");
    const qint64 half = upload(anns, messageId, "half");
    // Announces no bytes, and a missing file has none either. The size alone would make it look
    // complete, so the file must also exist.
    const qint64 emptyAndNotBegun = upload(anns, messageId, "");
    ASSERT_TRUE(QFile::resize(pathOf(half), 2) && QFile::remove(pathOf(emptyAndNotBegun)));
    stop();
    database().query("UPDATE ATTACHMENT SET ATTACHMENT_STATE = 8");
    restart();
    EXPECT_TRUE(waitUntil([&] { return stateOf(complete) == Ready; }));
    // A client that knows the checksum can send the rest, so an incomplete upload stays open.
    EXPECT_EQ(stateOf(half), Uploading);
    EXPECT_EQ(stateOf(emptyAndNotBegun), Uploading);
}

// As it is with a browser's upload, which nobody else can go on with.
TEST_F(Verification, ofAnUploadWithoutAChecksumTakesThatFromTheCompleteFileAfterARestart)
{
    // The outcome must be the same whether the server stopped before or after the verification had
    // begun.
    for (const AttachmentState state : {Uploading, Verifying}) {
        const qint64 complete = upload(logIn(ann), messageId, "complete");
        const qint64 half = upload(logIn(ann), messageId, "half");
        const qint64 lost = upload(logIn(ann), messageId, "");
        ASSERT_TRUE(QFile::resize(pathOf(half), 2) && QFile::remove(pathOf(lost)));
        stop();
        // x'' is an empty blob, so the start finds no checksum to compare with.
        database().query(QString("UPDATE ATTACHMENT SET ATTACHMENT_STATE = %1, FILE_CHECKSUM = x''")
                             .arg(int(state.value())));
        restart();
        EXPECT_TRUE(waitUntil([&] { return stateOf(complete) == Ready; }));
        EXPECT_EQ(stored(complete).m_fileChecksum, Sha1::hash("complete"));
        // Half a file has no checksum that could expose it, so it must fail here instead of being
        // taken for the complete one.
        EXPECT_EQ(stateOf(half), UploadFailed);
        EXPECT_EQ(stateOf(lost), UploadFailed);
    }
}

TEST_F(Verification, keepsItsVerdictUntilTheDatabaseTakesIt)
{
    const qint64 id = beginUpload(anns, messageId, "abc");
    {
        // The disk fills up between the writing of the verdict and its commit.
        std::optional<FullDisk> fullDisk;
        // Destroyed before fullDisk, which the lambda uses, because it is declared after it.
        const QObject listener;
        QObject::connect(engine(), &Engine::engineEvent, &listener, [&] {
            // The first event that shows Ready comes while the verdict is written but not
            // committed. The check of fullDisk keeps later events from filling the disk again.
            if (!fullDisk && stateOf(id) == Ready)
                fullDisk.emplace();
        });
        anns.send(AppendAttachmentChunkRequest(Request::nextRequestId(), id, 0, "abc"));
        ASSERT_TRUE(waitUntil([&] { return m_log.contains("disk is full"); }));
        // The rollback has taken the verdict back, and the attachment waits in its former state.
        EXPECT_EQ(stateOf(id), Verifying);
    }
    // The block has freed the disk, and nothing else is sent, so the server itself must write the
    // verdict again.
    EXPECT_TRUE(waitUntil([&] { return stateOf(id) == Ready; }));
}
