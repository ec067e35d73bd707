/*
 * Checks how attachments and their upload and download tasks are created, changed, moved, refused
 * and removed. The tests act through the three engines held by the fixture, then compare what is
 * stored with the events that were recorded; events.take() also empties the record, so it is
 * called after the preparations to leave only what follows. Many expectations use plain ids, which
 * rest on the order in which the fixture adds its messages.
 */
#include "EngineFixture.h"
#include "engine/attachments/AttachmentTaskEngines.h"
#include "support/Wait.h"

#include <QTemporaryDir>

namespace {

struct AttachmentEngineTest : EngineFixture
{
    Attachment stored(qint64 id) const { return attachments->findAttachmentByAttachmentId(id); }

    AttachmentEngine* attachments = engine.attachments();
    AttachmentUploadTaskEngine* uploads = engine->attachmentUploadTaskEngine();
    AttachmentDownloadTaskEngine* downloads = engine->attachmentDownloadTaskEngine();
    // Members are initialized in this order, which gives message 1 in room 1 and message 2 in room
    // 2. Swapping the two would break the plain ids in the tests.
    const TextMessage message = engine.addMessage(ann, room);
    const TextMessage elsewhere = engine.addMessage(cat, engine.addRoom({cat}));
};

} // namespace

TEST_F(AttachmentEngineTest, aNewAttachmentIsInTheRoomOfItsMessage)
{
    expectRefused([&] { return !attachments->createAttachment(9, "a.txt", 3).isNull(); },
                  "TextMessage not found by textMessageId= 9");

    const Attachment created = attachments->createAttachment(2, "a.txt", 3);

    // The clock cannot be foreseen, so the time is taken from the result. Using it for both stamps
    // still checks that a new attachment was last modified when it was created.
    const qint64 now = created.m_createdUtcMillis;
    EXPECT_EQ(created, Attachment::of(1, 2, 2, AttachmentState::Initial, "a.txt", 3, "",
                                      AttachmentProperties(), now, now));
    EXPECT_EQ(stored(1), created);
    EXPECT_EQ(events.take(), QStringList{"AttachmentCreated 1"});
}

TEST_F(AttachmentEngineTest, refusesBeforeItWrites)
{
    const Attachment attachment = engine.addAttachment(message);
    // Each object has its own defect: this one has the existing id 1 but names message 9, which
    // does not exist. The next has the unknown id 7 and places message 1 in room 2 instead of room
    // 1.
    const Attachment onNoMessage = makeAttachment(1, makeMessage(9, 1, 1));
    const Attachment inWrongRoom = makeAttachment(7, makeMessage(1, 1, 2));
    const QString notFound = "Attachment not found by attachmentId= 7";

    expectRefused([&] { return attachments->createAttachment(attachment, true); },
                  "Attachment already exists with attachmentId= 1");
    expectRefused([&] { return attachments->createAttachment(inWrongRoom, true); },
                  "attachment.roomId() != textMessage.roomId()");
    expectRefused([&] { return attachments->updateAttachment(onNoMessage); },
                  "TextMessage not found by textMessageId=9.");
    // The room is wrong here too, but the unknown id is what gets reported, so the attachment is
    // looked up before its room is compared.
    expectRefused([&] { return attachments->updateAttachment(inWrongRoom); }, notFound);
    expectRefused([&] { return attachments->updateAttachmentState(7, AttachmentState::Initial); }, notFound);
    expectRefused([&] { return attachments->deleteAttachmentByAttachmentId(7); }, notFound);
    expectRefused([&] { return attachments->moveAttachmentToAnotherTextMessage(7, 1); },
                  "Attachment not found by attachmentId=7.");
    expectRefused([&] { return attachments->moveAttachmentToAnotherTextMessage(1, 9); },
                  "TextMessage not found by textMessageId=9.");
    expectRefused([&] { return uploads->deleteTaskByAttachmentId(1); },
                  "AttachmentUploadTask not found by attachmentId= 1");
    expectRefused([&] { return downloads->deleteTaskByAttachmentId(1); },
                  "AttachmentDownloadTask not found by attachmentId= 1");
}

TEST_F(AttachmentEngineTest, onlyAnotherStateIsWritten)
{
    const Attachment attachment = engine.addAttachment(message);
    events.take();

    // Setting the same state must leave even the time of modification alone. An event from it
    // would show up below, where exactly one is expected for both calls.
    attachments->updateAttachmentState(1, attachment.m_attachmentState);
    EXPECT_EQ(stored(1), attachment);

    attachments->updateAttachmentState(1, AttachmentState::Initial);
    EXPECT_EQ(stored(1).m_attachmentState, AttachmentState::Initial);
    EXPECT_GT(stored(1).m_lastModifiedUtcMillis, attachment.m_lastModifiedUtcMillis);
    EXPECT_EQ(events.take(), QStringList{"AttachmentUpdated 1"});
    EXPECT_EQ(events.last<AttachmentUpdatedEngineEvent>().oldAttachment(), attachment);
}

TEST_F(AttachmentEngineTest, aMoveKeepsTheAttachmentButAnUpdateOfItsKeysReplacesIt)
{
    const Attachment attachment = engine.addAttachment(message);
    addTransferTasks(attachment);
    events.take();

    // Message 2 is in room 2, so the attachment has to change its room as well, and its tasks
    // stay.
    attachments->moveAttachmentToAnotherTextMessage(1, 2);
    EXPECT_EQ(events.take(), QStringList{"AttachmentUpdated 1"});
    EXPECT_EQ(attachments->attachmentsByTextMessageId(2).ids(), Ids{1});
    EXPECT_EQ(attachments->paginateAttachmentsByRoomId(1, 10).size(), 0);
    EXPECT_EQ(attachments->paginateAttachmentsByRoomId(2, 10).size(), 1);
    EXPECT_EQ(uploads->tasks().size(), 1);

    // The old copy still names message 1 and room 1, so this update changes the keys. It counts as
    // a deletion from message 2 followed by a creation, takes both tasks along and restores the
    // copy with its old times.
    attachments->updateAttachment(attachment);
    EXPECT_EQ(events.take(), (QStringList{"AttachmentDeleted 1", "AttachmentCreated 1"}));
    EXPECT_EQ(events.last<AttachmentDeletedEngineEvent>().textMessageId(), 2);
    EXPECT_EQ(stored(1), attachment);
    // Sizes are not negative, so a sum of 0 means that both lists are empty.
    EXPECT_EQ(uploads->tasks().size() + downloads->tasks().size(), 0);
}

TEST_F(AttachmentEngineTest, anAttachmentHasOneTaskOfAKindWhichCanChange)
{
    const auto task = AttachmentUploadTask::of(1, "/file", AttachmentUploadTaskState::Active);
    const auto paused = AttachmentUploadTask::of(1, "/file", AttachmentUploadTaskState::Paused);
    expectRefused([&] { return uploads->createTask(task); }, "Attachment not found by attachmentId=1.");
    engine.addAttachment(message);
    // The attachment exists by now, but an update does not create the task it fails to find.
    expectRefused([&] { return uploads->updateTask(task); },
                  "AttachmentUploadTask not found by attachmentId= 1");
    uploads->createTask(task);
    expectRefused([&] { return uploads->createTask(task); },
                  "AttachmentUploadTask already exists with attachmentId= 1");

    uploads->updateTask(paused);
    EXPECT_EQ(uploads->tasks(), QList{paused});
    EXPECT_EQ(events.last<AttachmentUploadTaskUpdatedEngineEvent>().oldAttachmentUploadTask(), task);
}

TEST_F(AttachmentEngineTest, aTimerRemovesCompletedDownloadsWhoseFileIsNoLongerTheAttachment)
{
    using State = AttachmentDownloadTaskState;
    const QTemporaryDir folder;
    const qint64 size = makeAttachment(1, message).m_fileSize;
    // The second file lacks one byte of the size an attachment should have, which is enough to
    // make its download worthless.
    for (const auto& [name, fileSize] : {std::pair("whole", size), std::pair("short", size - 1)}) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.resize(fileSize));
    }
    // The tasks get the attachment ids 1 to 6 in this order. Completed ones go if the file has the
    // wrong size (4), is missing (5) or is a folder (6). The whole file keeps task 1, and tasks 2
    // and 3 stay without a file because their downloads are not complete.
    const std::pair<const char*, State> tasks[] = {
        {"whole", State::Completed}, {"missing", State::Active},    {"missing", State::Paused},
        {"short", State::Completed}, {"missing", State::Completed}, {".", State::Completed},
    };
    for (const auto& [name, state] : tasks) {
        const qint64 attachmentId = engine.addAttachment(message).m_attachmentId;
        downloads->createTask(AttachmentDownloadTask::of(attachmentId, folder.filePath(name), state));
    }
    events.take();

    // Waits only until the number drops below six, so the timer must remove all three in one go
    // for the list below to match.
    ASSERT_TRUE(waitUntil([&] { return downloads->tasks().size() < std::ssize(tasks); }));

    EXPECT_EQ(events.take(),
              (QStringList{"AttachmentDownloadTaskDeleted 4", "AttachmentDownloadTaskDeleted 5",
                           "AttachmentDownloadTaskDeleted 6"}));
}
