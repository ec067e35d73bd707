/*
 * Hands out shared file objects by attachment id. A request first takes the entry out of the list
 * and then appends it with a fresh deadline, so the deadlines stand in ascending order. One
 * single-shot timer is therefore enough, aimed at the front entry.
 */
#include "attachment_file_storage/impl/AttachmentFilePool.h"

#include "attachment_file_storage/impl/AttachmentFile.h"
#include "attachment_file_storage/impl/AttachmentStorageUtil.h"

AttachmentFilePool::AttachmentFilePool(const QString& rootDir, int idleTimeMs)
    : m_rootDir(rootDir),
      m_idleTimeMs(idleTimeMs)
{
    m_timer.setSingleShot(true);
    QObject::connect(&m_timer, &GreenTimer::timeout, [this] { closeIdleFiles(); });
}

QString AttachmentFilePool::pathOf(qint64 attachmentId) const
{
    return AttachmentStorageUtil::attachmentFilePathName(attachmentId, m_rootDir);
}

std::shared_ptr<AttachmentFile> AttachmentFilePool::getOrCreateAttachmentFile(qint64 attachmentId)
{
    std::shared_ptr<AttachmentFile> file = takeAttachmentFile(attachmentId);
    // An entry of the same id is already out by now, so using a file again with 64 entries drops
    // none.
    if (m_entries.size() == MaxFileCount)
        m_entries.pop_front();
    m_entries.push_back({attachmentId, file, QDeadlineTimer(m_idleTimeMs)});
    // A running timer is left alone and may come early. A file used at 0 and again at 3000 ms
    // finds it firing at 5000, and closeIdleFiles then starts it for the remaining 3000.
    if (!m_timer.isActive())
        m_timer.start(m_idleTimeMs);
    return file;
}

std::shared_ptr<AttachmentFile> AttachmentFilePool::takeAttachmentFile(qint64 attachmentId)
{
    const auto entry = std::ranges::find(m_entries, attachmentId, &Entry::attachmentId);
    if (entry == m_entries.end())
        return std::make_shared<AttachmentFile>(pathOf(attachmentId));
    std::shared_ptr<AttachmentFile> file = std::move(entry->file);
    m_entries.erase(entry);
    return file;
}

void AttachmentFilePool::closeIdleFiles()
{
    m_entries.remove_if([](const Entry& entry) { return entry.idleEnd.hasExpired(); });
    if (!m_entries.empty())
        m_timer.start(m_entries.front().idleEnd.remainingTime());
}
