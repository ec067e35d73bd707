#include "attachment_file_storage/impl/AttachmentFileRemover.h"

#include "attachment_file_storage/impl/AttachmentFile.h"
#include "attachment_file_storage/impl/AttachmentFilePool.h"
#include "attachment_file_storage/impl/AttachmentVerifier.h"
#include "attachment_file_storage/impl/FileJobQueue.h"
#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "engine/EngineEvents.h"

#include <QDeadlineTimer>
#include <QDebug>
#include <QFileInfo>

namespace {

// What takes no longer than the commit itself is done on the spot, and so is gone when the client hears of
// it.
constexpr int TimeOnTheSpotMs = 10;
constexpr qint64 MaxSizeOnTheSpot = 8 * 1024 * 1024;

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

void AttachmentFileRemover::removeAfterCommit(const FlatSet<qint64>& attachmentIds)
{
    if (!attachmentIds.isEmpty())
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

void AttachmentFileRemover::remove(const FlatSet<qint64>& attachmentIds)
{
    const QDeadlineTimer end(TimeOnTheSpotMs);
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
            m_thread.start([file] { file->deleteAlongWithThumbnail(); });
    }
}
