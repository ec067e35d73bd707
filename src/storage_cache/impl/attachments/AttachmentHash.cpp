#include "storage_cache/impl/attachments/AttachmentHash.h"

namespace storage_cache_impl {

AttachmentHash::AttachmentHash(AttachmentDao* dao)
    : m_dao(dao),
      m_hash(MaxAttachments, [dao](qint64 id) { return dao->findAttachmentByAttachmentId(id); })
{
}

AttachmentSet AttachmentHash::selectByTextMessageId(qint64 textMessageId)
{
    if (const std::optional<FlatSet<qint64>> ids = m_textMessageIdToAttachmentIdsMap.find(textMessageId))
        return select(*ids);

    const AttachmentSet attachments = m_dao->selectAttachmentsByTextMessageId(textMessageId);
    // More would push each other out, and then be read one by one.
    if (attachments.size() <= MaxAttachments)
        holdAll(textMessageId, attachments);
    return attachments;
}

AttachmentSet AttachmentHash::selectNext(qint64 textMessageId, qint64 afterAttachmentId, int maxCount)
{
    if (const std::optional<FlatSet<qint64>> ids = m_textMessageIdToAttachmentIdsMap.find(textMessageId)) {
        const auto begin = ids->lowerBound(afterAttachmentId + 1);
        return select(QList<qint64>(begin, begin + std::min<qsizetype>(maxCount, ids->end() - begin)));
    }

    const AttachmentSet attachments =
        m_dao->selectNextAttachments(textMessageId, afterAttachmentId, maxCount);
    if (afterAttachmentId == 0 && attachments.size() < std::min<qsizetype>(maxCount, MaxAttachments))
        holdAll(textMessageId, attachments);
    return attachments;
}

void AttachmentHash::holdAll(qint64 textMessageId, const AttachmentSet& attachments)
{
    m_textMessageIdToAttachmentIdsMap.insert(textMessageId, attachments.attachmentIds());
    for (const Attachment& attachment : attachments)
        m_hash.hold(attachment);
}

void AttachmentHash::onUpdated(const Attachment& attachment, const Attachment& old)
{
    onDeleted(old);
    onInserted(attachment);
}

void AttachmentHash::onDeleted(const Attachment& attachment)
{
    m_hash.forget(attachment.m_attachmentId);
    m_textMessageIdToAttachmentIdsMap.remove(attachment.m_textMessageId);
}

void AttachmentHash::clear()
{
    m_hash.clear();
    m_textMessageIdToAttachmentIdsMap.clear();
}

QString AttachmentHash::toString() const
{
    return ToStringHelper("AttachmentHash")
        .append(LOG_PAIR(m_hash.size()))
        .append(LOG_PAIR(m_textMessageIdToAttachmentIdsMap.size()))
        .toString();
}

qsizetype AttachmentHash::sizeInBytes(const Attachment& attachment)
{
    return attachment.m_fileName.size() * qsizetype(sizeof(QChar)) + attachment.m_fileChecksum.size();
}

} // namespace storage_cache_impl
