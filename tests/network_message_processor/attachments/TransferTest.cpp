/*
 * Takes attachment files and thumbnails to the server and back, including what happens when that
 * is interrupted, refused or fails. An upload starts with beginUpload, goes on with chunks at the
 * offset reached so far, and after the last byte the server gives its verdict on the file. Ann is
 * usually the one who uploads, Bob shares the room and may read, and Eve, where she appears, is
 * outside and must get nothing. Some tests also work directly on the stored files or limit the
 * space for them, to reach states that requests alone would not produce.
 */
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "common/RandomUtil.h"
#include "support/FileSizeLimit.h"
#include "support/server/AttachmentFixture.h"
#include "support/storage/FullDisk.h"

#include <QDir>
#include <QElapsedTimer>

using namespace client_server_protocol;
using namespace testing;

namespace {

// As an offset this leaves no room to add a length to it, so it shows whether ranges are checked
// without overflowing.
constexpr qint64 Huge = std::numeric_limits<qint64>::max();
constexpr qint64 NoSuchId = 999;

// Tells a missing file from an empty one, which has size 0, and expects the server not to report
// any bytes for a missing one.
struct Transfer : AttachmentFixture
{
    // -1 without a file.
    qint64 sizeOnServer(TestClient& client, qint64 id)
    {
        const auto info = client.ask<AttachmentFileInfoRequest>(id);
        EXPECT_TRUE(info.isFileExistOnServer() || info.uploadedPartSize() == 0);
        return info.isFileExistOnServer() ? info.uploadedPartSize() : -1;
    }
};

} // namespace

TEST_F(Transfer, goesOnAfterALostConnectionAndComesDownTheSame)
{
    const QByteArray content = RandomUtil::randomByteArray(250'000);
    const qint64 id = beginUpload(anns, messageId, content);
    // Starting an upload creates no file. The first chunk does.
    EXPECT_EQ(sizeOnServer(anns, id), -1);
    EXPECT_EQ(sendChunk(anns, id, 0, content.first(100'000)), ChunkError::NoError);
    EXPECT_EQ(bobs.waitFor<AttachmentUploadProgressEvent>().numberOfBytesDone(), 100'000);
    // Drops the connection at once, without an orderly goodbye.
    anns.socket().abort();

    TestClient& annsNext = logIn(ann);
    // The server's size is where to go on: after 100,000 of 250,000 bytes the second chunk carries
    // the other 150,000. Progress counts the whole file and not the last chunk, hence 250,000
    // below.
    ASSERT_EQ(sizeOnServer(annsNext, id), 100'000);
    EXPECT_EQ(sendChunk(annsNext, id, 100'000, content.sliced(100'000)), ChunkError::NoError);
    EXPECT_EQ(bobs.waitFor<AttachmentUploadProgressEvent>().numberOfBytesDone(), 250'000);
    EXPECT_EQ(waitForVerdict(bobs, id), Ready);
    EXPECT_TRUE(download(bobs, id) == content);

    EXPECT_THAT(eves.takeAll<AttachmentUploadProgressEvent>(), IsEmpty());
    EXPECT_THAT(eves.takeAll<AttachmentChangedEvent>(), IsEmpty());
    // An unknown id looks the same as an attachment without a file.
    EXPECT_EQ(sizeOnServer(annsNext, NoSuchId), -1);
}

TEST_F(Transfer, ofAnEmptyFileTakesOneEmptyChunk)
{
    const qint64 id = upload(anns, messageId, "");
    // The size is 0 and not -1, so the empty chunk has created the file.
    EXPECT_EQ(sizeOnServer(bobs, id), 0);
    EXPECT_FALSE(bobs.ask<AttachmentChunkRequest>(id, 0, 10).error().hasError());
}

TEST_F(Transfer, answersInTheOrderOfAskingAndAfterTheEventsOfTheLastChunk)
{
    const qint64 id = beginUpload(anns, messageId, "abc");
    settle();
    // Four requests go out without waiting for answers. The pings have nothing to do with files,
    // so one that overtook a chunk would show in the order.
    anns.send(AppendAttachmentChunkRequest(1, id, 0, "abc"));
    anns.send(TcpPingRequest(2, 0, 0));
    anns.send(AttachmentChunkRequest(3, id, 0, 3));
    anns.send(TcpPingRequest(4, 0, 0));

    QStringList heard;
    for (const auto& message : anns.takeEverything()) {
        const auto* changed = message->as<AttachmentChangedEvent>();
        // The change to Ready is left out because its place among the answers is not part of what
        // is checked. Other changes of state are kept.
        if (!changed || changed->attachment().m_attachmentState != Ready)
            heard.append(message->type().name());
    }
    EXPECT_THAT(heard, ElementsAre("AttachmentUploadProgressEvent", "AttachmentChangedEvent",
                                   "AppendAttachmentChunkResponse", "TcpPingResponse",
                                   "AttachmentChunkResponse", "TcpPingResponse"));
}

TEST_F(Transfer, reportsProgressAtMostTwiceASecond)
{
    const qint64 id = beginUpload(anns, messageId, QByteArray(200, 'x'));
    QElapsedTimer timer;
    timer.start();
    // Each chunk is a single byte, so there are far more chunks than events that may be sent.
    for (int offset = 0; offset < 200; ++offset)
        anns.send(AppendAttachmentChunkRequest(offset, id, offset, "x"));
    EXPECT_EQ(waitForVerdict(bobs, id), Ready);

    const auto events = bobs.takeAll<AttachmentUploadProgressEvent>();
    ASSERT_GE(events.size(), 2);
    // The first and the last event are allowed in any case, and one more for each full half
    // second. After 1200 ms that makes at most 2 + 2 = 4.
    EXPECT_LE(events.size(), 2 + timer.elapsed() / 500);
    EXPECT_EQ(events.first().numberOfBytesDone(), 1);
    // However close it follows the one before, the event for the last byte must not be dropped.
    EXPECT_EQ(events.last().numberOfBytesDone(), 200);
}

TEST_F(Transfer, givesClientsWithTheSameRequestIdEachHisOwnAnswer)
{
    const qint64 annsFile = beginUpload(anns, messageId, "abcd");
    const qint64 bobsFile = beginUpload(bobs, addTextMessage(bob, room).m_textMessageId, "abcd");
    anns.send(AppendAttachmentChunkRequest(7, annsFile, 0, "ab"));
    // Bob's file is still empty, so offset 2 is wrong, while Ann's chunk fits. With the same
    // request id 7, swapped answers would show in the file id and the error.
    bobs.send(AppendAttachmentChunkRequest(7, bobsFile, 2, "cd"));

    using Answer = AppendAttachmentChunkResponse;
    EXPECT_EQ(anns.waitFor<Answer>().toString(), Answer(7, annsFile, ChunkError::NoError).toString());
    EXPECT_EQ(bobs.waitFor<Answer>().toString(),
              Answer(7, bobsFile, ChunkError::WrongChunkOffsetError).toString());
    EXPECT_THAT(anns.takeAll<Answer>(), IsEmpty());
    // Bob's failure leaves Ann's upload going, with two of its four bytes there.
    EXPECT_EQ(stateOf(annsFile), Uploading);
}

TEST_F(Transfer, takesAChunkOnlyWhereItFits)
{
    // In each case "abc" is already there out of six announced bytes. The last three columns are
    // the answer, the state and the file after the second chunk.
    const struct
    {
        qint64 offset;
        QByteArray data;
        ChunkError result;
        AttachmentState state;
        QByteArray file;
    } cases[] = {
        {3, "de", ChunkError::NoError, Uploading, "abcde"},
        {1, "X", ChunkError::NoError, Uploading, "aX"},
        {4, "e", ChunkError::WrongChunkOffsetError, UploadFailed, "abc"},
        {Huge, "e", ChunkError::WrongChunkOffsetError, UploadFailed, "abc"},
        {-1, "e", ChunkError::FileWriteError, UploadFailed, "abc"},
        {-Huge, "e", ChunkError::FileWriteError, UploadFailed, "abc"},
        {3, "defg", ChunkError::ChunkDataTooLongError, UploadFailed, "abc"},
        {2, "cdefg", ChunkError::ChunkDataTooLongError, UploadFailed, "ab"},
    };
    // An offset inside the file cuts it there first: "X" at 1 turns "abc" into "aX". An offset
    // past the end would leave a gap and is refused. Four bytes at 3 or five at 2 would make 7 of
    // 6; the latter still cuts the file to "ab" before it fails.
    for (const auto& [offset, data, result, state, file] : cases) {
        SCOPED_TRACE(offset);
        // A new upload for each case, because a failed one takes no more chunks.
        const qint64 id = beginUpload(anns, messageId, "abcdef");
        sendChunk(anns, id, 0, "abc");
        EXPECT_EQ(sendChunk(anns, id, offset, data), result);
        EXPECT_EQ(stateOf(id), state);
        EXPECT_EQ(download(bobs, id), file);
    }
    // The announced size is -1, so even an empty chunk is too long.
    EXPECT_EQ(sendChunk(anns, beginUpload(anns, messageId, -1, "checksum"), 0, {}),
              ChunkError::ChunkDataTooLongError);
}

TEST_F(Transfer, takesChunksOnlyDuringTheUpload)
{
    const qint64 id = beginUpload(anns, messageId, "abc");
    for (const AttachmentState state : {AttachmentState(), UploadFailed, Verifying, Mismatch, Ready}) {
        anns.ask<UpdateAttachmentStateRequest>(id, state);
        EXPECT_EQ(sendChunk(anns, id, 0, "abc"), ChunkError::WrongAttachmentStateError);
        // A chunk at the wrong time changes nothing, while one at a wrong offset makes the upload
        // fail.
        EXPECT_EQ(stateOf(id), state);
    }
    // The refused chunks have not left so much as an empty file behind.
    EXPECT_FALSE(hasAnyFiles());
}

TEST_F(Transfer, failsOnAFullDiskAndGoesOnWhenThereIsRoom)
{
    const QByteArray content(2'000'000, 'x');
    const qint64 id = beginUpload(anns, messageId, content);
    {
        const FileSizeLimit limit(1'500'000);
        {
            const FullDisk forTheDatabaseToo;
            EXPECT_EQ(sendChunk(anns, id, 0, content), ChunkError::FileWriteError);
        }
        // Getting FileWriteError again shows that the attachment was still Uploading. Had the
        // first failure been recorded while the database could not write either, the answer would
        // be WrongAttachmentStateError. This time the failure can be stored.
        EXPECT_EQ(sendChunk(anns, id, 0, content), ChunkError::FileWriteError);
        EXPECT_EQ(stateOf(id), UploadFailed);
    }
    // A failed upload takes chunks again only after it has been set back to Uploading. The bytes
    // that fitted were kept, so only the last 500,000 are sent.
    anns.ask<UpdateAttachmentStateRequest>(id, Uploading);
    ASSERT_EQ(sizeOnServer(anns, id), 1'500'000);
    EXPECT_EQ(sendChunk(anns, id, 1'500'000, content.sliced(1'500'000)), ChunkError::NoError);
    EXPECT_EQ(waitForVerdict(bobs, id), Ready);
}

TEST_F(Transfer, isNotSpoiltByAReaderWhoOpensTheFileFirst)
{
    const qint64 id = beginUpload(anns, messageId, "abcdef");
    // Puts the first half directly into the storage, so that Bob's download and not a chunk is the
    // first to open the file. Ann's chunk must still be written after that.
    ASSERT_TRUE(attachmentFileStorage()->setAttachment(id, "abc"));
    EXPECT_EQ(download(bobs, id), "abc");
    EXPECT_EQ(sendChunk(anns, id, 3, "def"), ChunkError::NoError);
    EXPECT_EQ(download(bobs, id), "abcdef");
}

TEST_F(Transfer, readsWhatOfARangeLiesInTheFile)
{
    const qint64 id = upload(anns, messageId, "abcdef");
    const auto read = [&](qint64 attachmentId, qint64 offset, qint32 length) {
        const auto response = bobs.ask<AttachmentChunkRequest>(attachmentId, offset, length);
        EXPECT_EQ(response.offset(), offset);
        // Error and data are joined, so one comparison checks both: a good read has no error text
        // and a failed one has no data.
        return response.error().errorText() + response.data();
    };
    const QString error = "Cannot read attachment chunk";
    EXPECT_EQ(read(id, 1, 2), "bc");
    // A range that reaches past the end is cut to what is there. One that starts at the end or
    // beyond gives nothing and is no error, but a negative offset or length is.
    EXPECT_EQ(read(id, 4, INT_MAX), "ef");
    EXPECT_EQ(read(id, 1, 0), "");
    EXPECT_EQ(read(id, 6, 1), "");
    EXPECT_EQ(read(id, Huge, INT_MAX), "");
    EXPECT_EQ(read(id, -1, 1), error);
    EXPECT_EQ(read(id, 0, -1), error);
    EXPECT_EQ(read(id, 0, 1), "a");
    // No chunk has been sent for this one, so there is no file to read from.
    EXPECT_EQ(read(beginUpload(anns, messageId, "not there yet"), 0, 1), error);

    makeFileOfZeros(id, EndlessSize);
    // The file goes on far beyond this point, so it is the limit for one answer that sets the
    // size.
    EXPECT_EQ(bobs.ask<AttachmentChunkRequest>(id, EndlessSize / 2, INT_MAX).data().size(), 7'549'747);
}

TEST_F(Transfer, keepsAThumbnailBesideTheFile)
{
    const qint64 id = beginUpload(anns, messageId, "abc");
    const QString error = "Cannot read attachment thumbnail";
    EXPECT_EQ(bobs.ask<AttachmentThumbnailRequest>(id).error().errorText(), error);

    // Each picture is shorter than the one before, so remains of the old one would show. An empty
    // one still counts as a thumbnail and is read without an error.
    for (const QByteArray image : {"a long picture", "short", ""}) {
        anns.ask<SetAttachmentThumbnailRequest>(id, image);
        const auto response = bobs.ask<AttachmentThumbnailRequest>(id);
        EXPECT_FALSE(response.error().hasError());
        EXPECT_EQ(response.thumbnailImageData(), image);
    }
    EXPECT_TRUE(bobs.takeAll<AttachmentChangedEvent>().last().attachment().m_properties.m_hasThumbnail);

    // A picture as large as a whole frame leaves no room for the rest of the answer, so the reader
    // is told of an error.
    ASSERT_TRUE(QFile::resize(pathOf(id) + "_thumb.png", DataFrame::MaxPayloadSize));
    EXPECT_EQ(bobs.ask<AttachmentThumbnailRequest>(id).error().errorText(), error);
}

TEST_F(Transfer, tellsOfAThumbnailThatCannotBeWrittenAndKeepsTheLastGoodOne)
{
    const qint64 id = beginUpload(anns, messageId, "abc");
    anns.ask<SetAttachmentThumbnailRequest>(id, "good");
    // Gives the error text of the answer, which is empty if the thumbnail was taken.
    const auto complaintAbout = [&](qsizetype size) {
        // Only compressed does the second fit a frame, and it would fit none on its way back.
        const SetAttachmentThumbnailRequest request(1, id, QByteArray(size, 'x'));
        anns.send(request, Compression::Allowed);
        return anns.waitFor<SetAttachmentThumbnailResponse>().error().errorText();
    };
    const QString complaint = "Cannot set attachment thumbnail";
    {
        const FileSizeLimit fullDisk(1'500'000);
        EXPECT_EQ(complaintAbout(2'000'000), complaint);
    }
    EXPECT_EQ(complaintAbout(AttachmentFileStorage::MaxThumbnailSize + 1), "Thumbnail is too large.");
    EXPECT_EQ(bobs.ask<AttachmentThumbnailRequest>(id).thumbnailImageData(), "good");
    // Only the good thumbnail is there. The failed attempts left no partial files, and the
    // attachment itself has none as no chunk was sent.
    EXPECT_EQ(QFileInfo(pathOf(id)).dir().entryList(QDir::Files).size(), 1);

    // The limit itself is still allowed, and a thumbnail of that size also comes back whole.
    EXPECT_EQ(complaintAbout(AttachmentFileStorage::MaxThumbnailSize), "");
    EXPECT_EQ(bobs.ask<AttachmentThumbnailRequest>(id).thumbnailImageData().size(),
              AttachmentFileStorage::MaxThumbnailSize);

    // With a directory in the place of the thumbnail, writing fails even for a single byte.
    ASSERT_TRUE(QFile::remove(pathOf(id) + "_thumb.png") && QDir().mkpath(pathOf(id) + "_thumb.png"));
    EXPECT_EQ(complaintAbout(1), complaint);
}

TEST_F(Transfer, givesAStrangerNothingAndTakesNothingFromHim)
{
    const qint64 id = beginUpload(anns, messageId, "secret");
    // Half of the file is missing, so the upload is still open and Eve cannot be turned away
    // merely because of its state.
    sendChunk(anns, id, 0, "sec");
    anns.ask<SetAttachmentThumbnailRequest>(id, "picture");

    const auto denied = StartsWith("Permission denied");
    EXPECT_THAT(eves.askForServerError(AttachmentChunkRequest(1, id, 0, 9)).toStdString(), denied);
    EXPECT_THAT(eves.askForServerError(AttachmentThumbnailRequest(1, id)).toStdString(), denied);
    EXPECT_THAT(eves.askForServerError(AttachmentsRequest(1, PackedIdSet{id})).toStdString(), denied);
    EXPECT_THAT(eves.askForServerError(AppendAttachmentChunkRequest(1, id, 0, "x")).toStdString(), denied);
    EXPECT_TRUE(eves.ask<SetAttachmentThumbnailRequest>(id, "x").error().hasError());
    // For her the file does not seem to exist, though three bytes of it are there.
    EXPECT_EQ(sizeOnServer(eves, id), -1);
    EXPECT_THAT(eves.takeEverything(), IsEmpty());
    // Had Eve's chunk at offset 0 been taken, the file would now be "x".
    EXPECT_EQ(download(bobs, id), "sec");
    EXPECT_EQ(bobs.ask<AttachmentThumbnailRequest>(id).thumbnailImageData(), "picture");
}

TEST_F(Transfer, relaysTheProgressOfAClientsChecksumToTheRoom)
{
    using Progress = AttachmentChecksumCalculationProgressBroadcast;
    const qint64 id = beginUpload(anns, messageId, "abc");
    // Sent first, so if it were passed on, the waitFor calls below would find 1 and not 2. Ann
    // hears her own progress as well.
    anns.send(Progress(NoSuchId, 1));
    anns.send(Progress(id, 2));
    EXPECT_EQ(anns.waitFor<Progress>().numberOfBytesDone(), 2);
    EXPECT_EQ(bobs.waitFor<Progress>().numberOfBytesDone(), 2);
    EXPECT_THAT(eves.takeAll<Progress>(), IsEmpty());
}
