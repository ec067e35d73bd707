// The attachments: reads are shared out among three caches, which hear of each write once the database has
// it.
#pragma once

#include "storage_cache/impl/attachments/AttachmentHash.h"
#include "storage_cache/impl/shared/IdToLastModifiedCache.h"
#include "storage_cache/impl/shared/SummaryChecksumCache.h"

namespace storage_cache_impl {

class AttachmentCache final : public AttachmentDao
{
public:
    AttachmentCache(AttachmentDao* dao, RoomDao* rooms);

    void insertAttachment(const Attachment& attachment) override;
    void updateAttachment(const Attachment& attachment) override;
    void deleteAttachmentByAttachmentId(qint64 attachmentId) override;
    void deleteAttachmentsByAttachmentIds(const FlatSet<qint64>& attachmentIds) override;
    void deleteAttachmentsByTextMessageId(qint64 textMessageId) override;
    void deleteAttachmentsByRoomId(qint64 roomId) override;
    void deleteAttachmentsByUserId(qint64 userId) override;

    Attachment findAttachmentByAttachmentId(qint64 attachmentId) override
    {
        return m_hash.find(attachmentId);
    }
    AttachmentSet selectAttachmentsByTextMessageId(qint64 textMessageId) override
    {
        return m_hash.selectByTextMessageId(textMessageId);
    }
    AttachmentSet selectNextAttachments(qint64 textMessageId, qint64 afterAttachmentId, int maxCount) override
    {
        return m_hash.selectNext(textMessageId, afterAttachmentId, maxCount);
    }
    AttachmentSet selectAttachmentsByAttachmentIds(const FlatSet<qint64>& attachmentIds) override
    {
        return m_hash.select(attachmentIds);
    }
    EntityIdToLastModifiedMap attachmentIdToLastModifiedMap(qint64 roomId) override
    {
        return m_lastModified.get(roomId);
    }
    EntityIdToLastModifiedMap attachmentIdToLastModifiedMap(qint64 roomId,
                                                            const EntityIdRange& range) override
    {
        return m_lastModified.get(roomId).submap(range);
    }
    FlatSet<qint64> latestAttachmentIdsInRoom(qint64 roomId, qint64 afterAttachmentId, qint64 maxCount)
    {
        return m_lastModified.get(roomId).latestEntityIds(afterAttachmentId, maxCount);
    }
    QByteArray attachmentSummaryChecksum(qint64 roomId, int pageSize) override
    {
        return m_checksums.summaryChecksum(roomId, pageSize);
    }

    // The database answers these.
    qint64 nextAttachmentId() override { return m_dao->nextAttachmentId(); }
    AttachmentSet selectAttachmentsByState(AttachmentState state) override
    {
        return m_dao->selectAttachmentsByState(state);
    }
    FlatSet<qint64> attachmentIdsByTextMessageIds(const FlatSet<qint64>& textMessageIds,
                                                  qsizetype maxCount) override
    {
        return m_dao->attachmentIdsByTextMessageIds(textMessageIds, maxCount);
    }
    FlatSet<qint64> attachmentIdsByUserId(qint64 userId) override
    {
        return m_dao->attachmentIdsByUserId(userId);
    }
    qint64 attachmentCount() override { return m_dao->attachmentCount(); }

    void clear();
    QString toString() const;

private:
    void forEachCache(const auto& function)
    {
        function(m_hash);
        function(m_lastModified);
        function(m_checksums);
    }

    void tellDeleted(const AttachmentSet& attachments);

    AttachmentDao* m_dao;
    AttachmentHash m_hash;
    IdToLastModifiedCache<Attachment> m_lastModified;
    SummaryChecksumCache m_checksums;
};

} // namespace storage_cache_impl
