// The attachments that are in use, by their own id and by that of their message.
#pragma once

#include "storage/AttachmentDao.h"
#include "storage_cache/impl/shared/EntityHash.h"

namespace storage_cache_impl {

class AttachmentHash
{
public:
    static constexpr qsizetype MaxAttachments = 1024;

    // Most messages have no attachment, and to know that takes few bytes.
    static constexpr qsizetype MaxIndexedMessages = 100'000;

    explicit AttachmentHash(AttachmentDao* dao);

    Attachment find(qint64 attachmentId) { return m_hash.find(attachmentId); }
    AttachmentSet select(const FlatSet<qint64>& attachmentIds) { return m_hash.select(attachmentIds); }
    AttachmentSet selectByTextMessageId(qint64 textMessageId);
    AttachmentSet selectNext(qint64 textMessageId, qint64 afterAttachmentId, int maxCount);

    void onInserted(const Attachment& attachment) { onDeleted(attachment); }
    void onUpdated(const Attachment& attachment, const Attachment& old);
    void onDeleted(const Attachment& attachment);
    void clear();

    QString toString() const;

private:
    void holdAll(qint64 textMessageId, const AttachmentSet& attachments);
    static qsizetype sizeInBytes(const Attachment& attachment);

    AttachmentDao* m_dao;
    EntityHash<Attachment, sizeInBytes> m_hash;
    ExpiringCache<FlatSet<qint64>> m_textMessageIdToAttachmentIdsMap{MaxIndexedMessages};
};

} // namespace storage_cache_impl
