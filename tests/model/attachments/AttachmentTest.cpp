/*
 * Pins down the byte form and the printed form of attachments, and the behaviour of the sets,
 * states and tasks around them. A helper fills an attachment with fixed values apart from its id
 * and file name, so that two results differ only where a test wants them to. Where a read or a
 * number is expected to fail, a log capture is set up first, and its lines are compared
 * afterwards.
 */
#include "model/attachments/AttachmentDownloadTask.h"
#include "model/attachments/AttachmentSet.h"
#include "model/attachments/AttachmentUploadTask.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using testing::ElementsAre;

namespace {

Attachment attachment(qint64 id, const QString& fileName = "a.txt")
{
    return Attachment::of(id, 2, 3, AttachmentState::ReadyForDownloadFromServerToClient, fileName, 4,
                          hex("0a1b"), AttachmentProperties::of(true), 5, 6);
}

} // namespace

TEST(Attachment, isSentAsTenItems)
{
    // An item is a tag byte and a little-endian value; text and byte arrays put a 4-byte length
    // before their content. The properties are a nested array of 10 bytes: the key 04 0100, a
    // 5-byte array header, and 01 01 for the thumbnail flag.
    const QByteArray bytes = hex("08 0100000000000000 08 0200000000000000 08 0300000000000000 02 0f"
                                 "1a 05000000 612e747874 08 0400000000000000 18 02000000 0a1b"
                                 "18 0a000000 04 0100 18 02000000 01 01"
                                 "08 0500000000000000 08 0600000000000000");
    EXPECT_EQ(attachment(1).toByteArray(), bytes);

    LogCapture log;
    Attachment read;
    EXPECT_TRUE(Attachment::fromByteArray(bytes, &read));
    // The last item is a tag and 8 bytes, so dropping 9 bytes removes item 9 as a whole. The
    // attachment from the read before must still be there afterwards.
    EXPECT_FALSE(Attachment::fromByteArray(bytes.chopped(9), &read));
    EXPECT_EQ(read, attachment(1));
    EXPECT_THAT(log.take(), ElementsAre(R"("Cannot read qint64 by index 9")"));

    // No bytes at all is valid input: the read succeeds and replaces the earlier attachment with a
    // null one.
    EXPECT_TRUE(Attachment::fromByteArray({}, &read));
    EXPECT_EQ(read.toString(), "QString Attachment[Null]");
    EXPECT_EQ(read.m_attachmentState, AttachmentState::UploadFromClientToServerInProgress);
}

TEST(Attachment, isPrintedWithItsChecksumInHex)
{
    EXPECT_EQ(attachment(1).toString(),
              "QString Attachment[m_attachmentId=1, m_textMessageId=2, m_roomId=3, "
              "m_attachmentState.name()=ReadyForDownloadFromServerToClient, m_fileName=a.txt, m_fileSize=4, "
              "QString(m_fileChecksum.toHex())=0a1b, m_properties=QString AttachmentProperties["
              "m_hasThumbnail=true], m_createdUtcMillis=5, m_lastModifiedUtcMillis=6]");
}

TEST(Attachment, itsKeysAreItsThreeIds)
{
    EXPECT_TRUE(Attachment::isEqualByDatabaseKeys(attachment(1), attachment(1, "b.txt")));
    for (const auto id : {&Attachment::m_attachmentId, &Attachment::m_textMessageId, &Attachment::m_roomId}) {
        Attachment other = attachment(1);
        // None of the three ids is 9, so each round changes exactly one key.
        other.*id = 9;
        EXPECT_FALSE(Attachment::isEqualByDatabaseKeys(other, attachment(1)));
    }
}

TEST(AttachmentState, onlyWorkUnderWayShowsProgress)
{
    QList<int> numbers;
    for (const AttachmentState state : AttachmentState::all()) {
        if (state.isShowProgressToUserRequired())
            numbers.append(state.value());
    }
    EXPECT_THAT(numbers, ElementsAre(5, 8, 12));

    // No state has the number 4, so it falls back to Initial and leaves one log line.
    LogCapture log;
    EXPECT_EQ(AttachmentState::fromInt(4), AttachmentState::Initial);
    EXPECT_THAT(log.take(), ElementsAre("Unexpected intValue: 4"));
}

TEST(AttachmentSet, takesOverTheAttachmentsOfAnother)
{
    AttachmentSet set = {attachment(5), attachment(2)};
    // Id 5 is in both sets, and the attachment passed in replaces the one already held.
    set.insert(AttachmentSet{attachment(5, "new"), attachment(3)});
    EXPECT_THAT(set.attachmentIds(), ElementsAre(2, 3, 5));
    EXPECT_EQ(set.findByAttachmentId(5).m_fileName, "new");
    EXPECT_TRUE(set.findByAttachmentId(4).isNull());
}

TEST(AttachmentSet, anItemThatIsNoAttachmentIsRefused)
{
    LogCapture log;
    // The outer array has 14 bytes: an empty array (5) and a qint64 (9). The empty one passes, as
    // an attachment may have no bytes; item 1 fails because it is no byte array.
    ArgReader reader(hex("18 0e000000  18 00000000  08 0100000000000000"));
    WireItem<AttachmentSet>::read(reader);
    EXPECT_TRUE(reader.hasError());
    EXPECT_THAT(log.take(), ElementsAre(R"("Cannot read QByteArray by index 1")"));
}

TEST(AttachmentTasks, onlyADownloadCanBeCompleted)
{
    LogCapture log;
    EXPECT_EQ(AttachmentDownloadTaskState::fromInt(3), AttachmentDownloadTaskState::Completed);
    // An upload has no state 3, so it becomes Active; the single log line belongs to this call,
    // not to the download above.
    EXPECT_EQ(AttachmentUploadTaskState::fromInt(3), AttachmentUploadTaskState::Active);
    EXPECT_THAT(log.take(), ElementsAre("Unexpected value: 3"));

    EXPECT_EQ(AttachmentUploadTask::of(7, "/a", AttachmentUploadTaskState::Paused).toString(),
              "QString AttachmentUploadTask[m_attachmentId=7, m_filePathName=/a, m_state.name()=Paused]");
    EXPECT_EQ(AttachmentDownloadTask().toString(), "QString AttachmentDownloadTask[Null]");
}
