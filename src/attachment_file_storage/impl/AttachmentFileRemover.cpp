#include "attachment_file_storage/impl/AttachmentFileRemover.h"

#include "attachment_file_storage/impl/AttachmentFile.h"
#include "attachment_file_storage/impl/AttachmentFilePool.h"
#include "attachment_file_storage/impl/AttachmentVerifier.h"
#include "attachment_file_storage/impl/FileJobQueue.h"
#include "common/CommitQueue.h"
#include "engine/DatabaseFailure.h"
#include "engine/EngineEvents.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/settings/LocalDataItemEngine.h"
#include "serialization/ArgReader.h"
#include "tasks/RunOnPool.h"

#include <QDeadlineTimer>
#include <QDebug>
#include <QFileInfo>

namespace {

// Small files are removed at once, so that they are gone when the client hears of it. Everybody waits
// meanwhile, so all that one commit has deleted shares this time. It would not do for hundreds.
constexpr std::chrono::milliseconds TimeOnTheSpot(10);
constexpr qint64 MaxSizeOnTheSpot = 8 * 1024 * 1024;
constexpr qsizetype MaxCountOnTheSpot = 100;

// The server may be stopped before the files are gone, and nobody would ask for them again.
constexpr auto NoteType = LocalDataItemDataType::FilesToRemove;

} // namespace

AttachmentFileRemover::AttachmentFileRemover(Engine* engine, AttachmentFilePool* files, FileJobQueue* jobs,
                                             AttachmentVerifier* verifier)
    : m_engine(engine),
      m_files(files),
      m_jobs(jobs),
      m_verifier(verifier)
{
    m_thread.setObjectName("AttachmentFileRemover");
    m_thread.setMaxThreadCount(1);
    connect(engine, &Engine::engineEvent, this, &AttachmentFileRemover::onEngineEvent);
    connect(engine->commitQueue(), &CommitQueue::aboutToCommit, this, &AttachmentFileRemover::writeNote);
}

void AttachmentFileRemover::resumeInterrupted()
{
    for (const LocalDataItem& note :
         m_engine->localDataItemEngine()->localDataItemsByDataType(NoteType, -1)) {
        // The database may have lost a deletion and taken its note: what still has a record stays.
        const FlatSet<qint64> attachmentIds(ArgReader(note.m_data).nextInt64List());
        const AttachmentSet kept = m_engine->attachmentEngine()->attachmentsByAttachmentIds(attachmentIds);
        m_note = noteOfId(note.m_localDataItemId);
        remove(attachmentIds.without(kept.attachmentIds()));
    }
    m_note.reset();
}

void AttachmentFileRemover::removeAfterCommit(const FlatSet<qint64>& attachmentIds)
{
    if (attachmentIds.isEmpty())
        return;
    m_idsToNote += attachmentIds.toList();
    m_engine->commitQueue()->afterCommit(this, [this, attachmentIds] { remove(attachmentIds); });
}

void AttachmentFileRemover::onEngineEvent(const EngineEvent& event)
{
    visit(
        event, [this](const AttachmentDeletedEngineEvent& e) { removeAfterCommit({e.attachmentId()}); },
        [this](const ChatHistoryClearedEngineEvent& e) { removeAfterCommit(e.deletedAttachmentIds()); },
        [this](const RoomDeletedEngineEvent& e) { removeAfterCommit(e.deletedAttachmentIds()); },
        [this](const UserDeletedEngineEvent& e) {
            removeAfterCommit(e.deletedAttachmentIds());
            m_engine->commitQueue()->afterCommit(this, [attachmentIds = e.deletedAttachmentIds()] {
                for (const qint64 attachmentId : attachmentIds)
                    qDebug() << "Attachment file deleted for attachmentId:" << attachmentId;
            });
        });
}

// Called at the end of each transaction: a message's files are deleted one by one, and have one note
// together.
void AttachmentFileRemover::writeNote()
{
    if (m_idsToNote.isEmpty())
        return;
    m_timeLeftOnTheSpot = TimeOnTheSpot;
    m_note.reset();
    ArgList args;
    args.append(std::exchange(m_idsToNote, {}));
    catchDatabaseFailure(m_engine, [&] {
        LocalDataItemEngine* notes = m_engine->localDataItemEngine();
        m_note = noteOfId(notes->createLocalDataItem(NoteType, args.data()));
        for (const qint64 doneNoteId : std::exchange(*m_doneNoteIds, {}))
            notes->deleteLocalDataItemByLocalDataItemId(doneNoteId);
    });
}

AttachmentFileRemover::Note AttachmentFileRemover::noteOfId(qint64 noteId) const
{
    const auto markAsDone = [doneNoteIds = m_doneNoteIds](const qint64* id) {
        doneNoteIds->append(*id);
        delete id;
    };
    return {new qint64(noteId), markAsDone};
}

void AttachmentFileRemover::remove(const FlatSet<qint64>& attachmentIds)
{
    const QDeadlineTimer end(m_timeLeftOnTheSpot);
    const bool areFew = attachmentIds.size() <= MaxCountOnTheSpot;
    QList<std::shared_ptr<AttachmentFile>> rest;
    for (const qint64 attachmentId : attachmentIds) {
        m_verifier->stop(attachmentId, ImportResult::AttachmentDeleted);
        if (m_jobs->hasJobsOf(attachmentId)) {
            // Behind the jobs that wait for this file: a write among them would bring it back.
            m_jobs->enqueue(attachmentId, {.work = &AttachmentFile::deleteAlongWithThumbnail,
                                           .finish = [note = m_note] {}});
            continue;
        }

        const std::shared_ptr<AttachmentFile> file = m_files->takeAttachmentFile(attachmentId);
        if (areFew && !end.hasExpired() && QFileInfo(file->path()).size() <= MaxSizeOnTheSpot)
            file->deleteAlongWithThumbnail();
        else
            rest.append(file);
    }
    m_timeLeftOnTheSpot = end.remainingTimeAsDuration();
    if (rest.isEmpty())
        return;

    const auto removeRest = [rest] {
        for (const std::shared_ptr<AttachmentFile>& file : rest)
            file->deleteAlongWithThumbnail();
        return true;
    };
    runOnPool(
        this, removeRest, [note = m_note](std::optional<bool>) {}, &m_thread);
}
