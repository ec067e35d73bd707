// Files that arrive whole, as those of the web API do.
#include "common/RandomUtil.h"
#include "common/Sha1.h"
#include "common/files/FileUtil.h"
#include "support/server/AttachmentFixture.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

// Imports one random source file into attachments of the same size. A test calls start(), may then
// interfere, and looks at the result or at the stored state.
struct Import : AttachmentFixture
{
    Import() { EXPECT_TRUE(FileUtil::writeAll(sourcePath, content)); }

    qint64 addAttachment(const QByteArray& checksum = {})
    {
        return beginUpload(anns, messageId, content.size(), checksum);
    }

    void start(qint64 id)
    {
        // A result left from an earlier import would end waitForResult() at once.
        result.reset();
        attachmentFileStorage()->importAttachment(id, sourcePath, context.get(),
                                                  [this](ImportResult r) { result = r; });
    }

    // Stays empty if no answer comes in time, so the comparison in the test fails besides the
    // expectation here.
    std::optional<ImportResult> waitForResult()
    {
        EXPECT_TRUE(waitUntil([&] { return result.has_value(); }));
        return result;
    }

    const QByteArray content = RandomUtil::randomByteArray(2'500'000);
    const QString sourcePath = database().folder() + "/source";
    // Stands for the requester. Once it is destroyed, the callback must not be called any more.
    std::unique_ptr<QObject> context = std::make_unique<QObject>();
    std::optional<ImportResult> result;
};

} // namespace

TEST_F(Import, verifiesAChecksumAndMakesUpForAMissingOne)
{
    const QByteArray right = Sha1::hash(content), wrong = Sha1::hash("other");
    // Declared checksum, result, state and the checksum stored in the end. A missing one is filled
    // in from the content, whereas a wrong one is kept as declared, and even then the file can be
    // downloaded.
    const std::tuple<QByteArray, ImportResult, AttachmentState, QByteArray> cases[] = {
        {right, ImportResult::Ready, Ready, right},
        {{}, ImportResult::Ready, Ready, right},
        {wrong, ImportResult::ChecksumMismatch, Mismatch, wrong},
    };
    for (const auto& [declared, expectedResult, state, checksum] : cases) {
        const qint64 id = addAttachment(declared);
        start(id);
        EXPECT_EQ(waitForResult(), expectedResult);
        EXPECT_EQ(waitForVerdict(bobs, id), state);
        EXPECT_EQ(stored(id).m_fileChecksum, checksum);
        EXPECT_TRUE(download(bobs, id, 1 << 20) == content);
    }
}

TEST_F(Import, needsItsSourceOnlyAtTheStartAndOverwritesNothing)
{
    const qint64 occupied = addAttachment(), copied = addAttachment(), tooLate = addAttachment();
    ASSERT_TRUE(attachmentFileStorage()->setAttachment(occupied, "there"));
    start(occupied);
    EXPECT_EQ(waitForResult(), ImportResult::CopyFailed);
    EXPECT_EQ(download(bobs, occupied), "there");

    start(copied);
    // The copy succeeds although its source is removed right after the call, so the import must
    // have got hold of the source before start() returned. The third import begins after the
    // removal and finds nothing.
    ASSERT_TRUE(QFile::remove(sourcePath));
    EXPECT_EQ(waitForResult(), ImportResult::Ready);

    start(tooLate);
    EXPECT_EQ(waitForResult(), ImportResult::CopyFailed);
    EXPECT_EQ(stateOf(tooLate), UploadFailed);
}

TEST_F(Import, leavesNoFileOfAnAttachmentThatIsDeletedMeanwhile)
{
    const qint64 id = addAttachment();
    start(id);
    // The record is gone before the event loop has run, yet the requester still gets an answer.
    attachments()->deleteAttachmentByAttachmentId(id);
    EXPECT_EQ(waitForResult(), ImportResult::AttachmentDeleted);
    EXPECT_TRUE(waitUntil([&] { return !hasAnyFiles(); }));
}

TEST_F(Import, failsWhenItsRequesterLeavesDuringTheCopy)
{
    const qint64 id = addAttachment();
    start(id);
    // Nobody is left to take the result, so the attachment has to show the failure by its state.
    context.reset();
    EXPECT_TRUE(waitUntil([&] { return stateOf(id) == UploadFailed; }));
    EXPECT_FALSE(result);
}

TEST_F(Import, failsWhenItsRequesterLeavesDuringTheVerification)
{
    const qint64 id = addAttachment();
    // Declared after the id that the lambda reads, so it is destroyed first and ends the
    // connection while that id still exists.
    const QObject listener;
    QObject::connect(engine(), &Engine::engineEvent, &listener, [&] {
        // In this state the copy is finished and the hashing goes on. That is why the outcome is
        // VerificationFailed and not the UploadFailed of a broken copy.
        if (stateOf(id) == Verifying)
            context.reset();
    });
    start(id);
    EXPECT_EQ(waitForVerdict(bobs, id), VerificationFailed);
    EXPECT_FALSE(result);
}

// With a checksum the record looks like that of a client, who would go on with his upload.
TEST_F(Import, hasFailedIfTheServerIsStoppedDuringTheCopy)
{
    constexpr qint64 Size = qint64(4) << 30; // of holes, but the copy has none
    ASSERT_TRUE(QFile::resize(sourcePath, Size));
    const qint64 id = beginUpload(anns, messageId, Size, "checksum");
    // Taken while the server runs, since it is needed after stop().
    const QString path = pathOf(id);
    start(id);
    // The existing file proves that the copy has begun, and its size keeps the copy from finishing
    // before stop().
    ASSERT_TRUE(waitUntil([&] { return QFile::exists(path); }));
    stop();
    ASSERT_EQ(QFile::exists(path), false);

    // What a killed server would have left.
    ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()) && FileUtil::writeAll(path, "the beginning"));
    // The start has to settle both things that an interrupted import leaves: the state of the
    // record and the partial file.
    restart();
    EXPECT_EQ(stateOf(id), UploadFailed);
    EXPECT_FALSE(hasAnyFiles());
}
