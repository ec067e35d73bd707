#include "attachment_file_storage/impl/AttachmentFileRemover.h"

#include "attachment_file_storage/impl/AttachmentFile.h"
#include "attachment_file_storage/impl/AttachmentFilePool.h"
#include "attachment_file_storage/impl/AttachmentVerifier.h"
#include "attachment_file_storage/impl/FileJobQueue.h"
#include "common/CommitQueue.h"
#include "engine/DatabaseFailure.h"
#include "engine/EngineEvents.h"
#include "engine/settings/LocalDataItemEngine.h"
#include "serialization/ArgReader.h"
#include "tasks/RunOnPool.h"

#include <QDeadlineTimer>
#include <QDebug>
#include <QFileInfo>

namespace {

// What takes no longer than the commit itself is done on the spot, and so is gone when the client hears of
// it.
constexpr int TimeOnTheSpotMs = 10;
constexpr qint64 MaxSizeOnTheSpot = 8 * 1024 * 1024;

// The files of a whole room take a while, and the server may be stopped meanwhile.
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
}

void AttachmentFileRemover::resumeInterrupted()
{
    for (const LocalDataItem& note :
         m_engine->localDataItemEngine()->localDataItemsByDataType(NoteType, -1)) {
        ArgReader reader(note.m_data);
        remove(FlatSet<qint64>(reader.nextInt64List()), note.m_localDataItemId);
    }
}

void AttachmentFileRemover::removeAfterCommit(const FlatSet<qint64>& attachmentIds)
{
    if (attachmentIds.isEmpty())
        return;

    // In the transaction of the deletion. A single file is gone in no time, and needs no note.
    std::optional<qint64> noteId;
    if (attachmentIds.size() > 1) {
        ArgList args;
        args.appendInt64List(attachmentIds.toList());
        catchDatabaseFailure(m_engine, [&] {
            LocalDataItemEngine* notes = m_engine->localDataItemEngine();
            noteId = notes->createLocalDataItem(NoteType, args.data());
            for (const qint64 doneNoteId : std::exchange(m_doneNoteIds, {}))
                notes->deleteLocalDataItemByLocalDataItemId(doneNoteId);
        });
    }
    m_engine->commitQueue()->afterCommit(this,
                                         [this, attachmentIds, noteId] { remove(attachmentIds, noteId); });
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

void AttachmentFileRemover::remove(const FlatSet<qint64>& attachmentIds, std::optional<qint64> noteId)
{
    const QDeadlineTimer end(TimeOnTheSpotMs);
    QList<std::shared_ptr<AttachmentFile>> rest;
    for (const qint64 attachmentId : attachmentIds) {
        m_verifier->stop(attachmentId, ImportResult::AttachmentDeleted);
        if (m_jobs->hasJobsOf(attachmentId)) {
            // Behind them, or a write would bring the file back.
            m_jobs->enqueue(attachmentId, {.work = &AttachmentFile::deleteAlongWithThumbnail});
            continue;
        }

        const std::shared_ptr<AttachmentFile> file = m_files->takeAttachmentFile(attachmentId);
        if (!end.hasExpired() && QFileInfo(file->path()).size() <= MaxSizeOnTheSpot)
            file->deleteAlongWithThumbnail();
        else
            rest.append(file);
    }
    if (rest.isEmpty() && !noteId)
        return;

    const auto removeRest = [rest] {
        for (const std::shared_ptr<AttachmentFile>& file : rest)
            file->deleteAlongWithThumbnail();
        return true;
    };
    const auto markNoteAsDone = [this, noteId](std::optional<bool>) {
        if (noteId)
            m_doneNoteIds.append(*noteId);
    };
    runOnPool(this, removeRest, markNoteAsDone, &m_thread);
}
