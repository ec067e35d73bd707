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
    m_textMessageIdToAttachmentIdsMap.insert(textMessageId, attachments.attachmentIds());
    for (const Attachment& attachment : attachments)
        m_hash.hold(attachment);
    return attachments;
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
