#include "storage_cache/impl/attachments/AttachmentCache.h"

#include "storage_cache/impl/shared/RemoveAll.h"

#include <QDebug>
#include <QScopeGuard>

namespace storage_cache_impl {

AttachmentCache::AttachmentCache(AttachmentDao* dao, RoomDao* rooms)
    : m_dao(dao),
      m_hash(dao),
      m_lastModified(rooms, [dao](qint64 roomId) { return dao->attachmentIdToLastModifiedMap(roomId); }),
      m_checksums(rooms, &m_lastModified)
{
}

void AttachmentCache::insertAttachment(const Attachment& attachment)
{
    m_dao->insertAttachment(attachment);
    forEachCache([&](auto& cache) { cache.onInserted(attachment); });
}

void AttachmentCache::updateAttachment(const Attachment& attachment)
{
    const Attachment old = m_dao->findAttachmentByAttachmentId(attachment.m_attachmentId);
    if (old.isNull()) {
        qCritical() << "Attachment not found by attachmentId" << attachment.m_attachmentId;
        return;
    }
    m_dao->updateAttachment(attachment);
    forEachCache([&](auto& cache) { cache.onUpdated(attachment, old); });
}

void AttachmentCache::deleteAttachmentByAttachmentId(qint64 attachmentId)
{
    const Attachment old = m_hash.find(attachmentId);
    if (old.isNull())
        return;
    m_dao->deleteAttachmentByAttachmentId(attachmentId);
    tellDeleted({old});
}

void AttachmentCache::deleteAttachmentsByAttachmentIds(const FlatSet<qint64>& attachmentIds)
{
    const AttachmentSet old = m_dao->selectAttachmentsByAttachmentIds(attachmentIds);
    // If one cannot be deleted, those before it have gone all the same.
    QList<Attachment> deleted;
    const auto tellWhatHasGone = qScopeGuard([&] { tellDeleted(deleted); });
    for (const Attachment& attachment : old) {
        m_dao->deleteAttachmentByAttachmentId(attachment.m_attachmentId);
        deleted.append(attachment);
    }
}

void AttachmentCache::deleteAttachmentsByTextMessageId(qint64 textMessageId)
{
    const AttachmentSet old = m_dao->selectAttachmentsByTextMessageId(textMessageId);
    m_dao->deleteAttachmentsByTextMessageId(textMessageId);
    tellDeleted(old);
}

void AttachmentCache::deleteAttachmentsByRoomId(qint64 roomId)
{
    const AttachmentSet old = m_dao->selectAttachmentsByAttachmentIds(m_lastModified.get(roomId).entityIds());
    m_dao->deleteAttachmentsByRoomId(roomId);
    m_lastModified.forgetRoom(roomId);
    m_checksums.forgetRoom(roomId);
    tellDeleted(old);
}

// They may lie in any room, and a user is not deleted often.
void AttachmentCache::deleteAttachmentsByUserId(qint64 userId)
{
    clear();
    m_dao->deleteAttachmentsByUserId(userId);
}

void AttachmentCache::clear()
{
    forEachCache([](auto& cache) { cache.clear(); });
}

QString AttachmentCache::toString() const
{
    return ToStringHelper("AttachmentCache")
        .append("m_attachmentHash", m_hash.toString())
        .append("m_attachmentIdToLastModifiedCache.size()", m_lastModified.size())
        .append("m_attachmentSummaryChecksumCache.size()", m_checksums.size())
        .toString();
}

void AttachmentCache::tellDeleted(const AttachmentSet& attachments)
{
    QHash<qint64, QList<qint64>> idsByRoomId;
    for (const Attachment& attachment : attachments) {
        m_hash.onDeleted(attachment);
        idsByRoomId[attachment.m_roomId].append(attachment.m_attachmentId);
    }
    for (const auto& [roomId, ids] : std::as_const(idsByRoomId).asKeyValueRange()) {
        if (EntityIdToLastModifiedMap* map = m_lastModified.peek(roomId))
            removeAll(map, FlatSet<qint64>(ids));
        m_checksums.noteChange(roomId, ids.first());
    }
}

} // namespace storage_cache_impl
