#include "storage/AttachmentDao.h"

#include "model/SizeLimits.h"
#include "model/sync/SummaryChecksum.h"
#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/EntityIdCounter.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

// From before there were limits, a database may hold names and checksums of tens of megabytes. They are read
// cut to what is accepted today, so that they take no memory and their rooms can be served. A change of such
// an attachment then stores the short ones. A short name is read as it is: substr() would end it at a zero
// character.
#define SELECT_ATTACHMENTS                                                                                   \
    "SELECT ATTACHMENT_ID, TEXT_MESSAGE_ID, ROOM_ID, ATTACHMENT_STATE, "                                     \
    "iif(length(CAST(FILE_NAME AS BLOB)) > 1000, substr(FILE_NAME, 1, 1000), FILE_NAME), FILE_SIZE, "        \
    "substr(FILE_CHECKSUM, 1, 20), PROPERTIES, CREATED_UTC_MILLIS, LAST_MODIFIED_UTC_MILLIS "                \
    "FROM ATTACHMENT "
static_assert(FileNameLimit.max() == 1000 && FileChecksumLimit.max() == 20);

class AttachmentDaoImpl final : public AttachmentDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    qint64 nextAttachmentId() override { return m_ids.nextEntityId(); }

    void insertAttachment(const Attachment& attachment) override
    {
        store("INSERT INTO ATTACHMENT VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)", attachment);
    }

    void updateAttachment(const Attachment& attachment) override
    {
        store("UPDATE ATTACHMENT SET TEXT_MESSAGE_ID = ?2, ROOM_ID = ?3, ATTACHMENT_STATE = ?4, "
              "FILE_NAME = ?5, FILE_SIZE = ?6, FILE_CHECKSUM = ?7, PROPERTIES = ?8, CREATED_UTC_MILLIS = ?9, "
              "LAST_MODIFIED_UTC_MILLIS = ?10 WHERE ATTACHMENT_ID = ?1",
              attachment);
    }

    void deleteAttachmentByAttachmentId(qint64 attachmentId) override
    {
        exec("DELETE FROM ATTACHMENT WHERE ATTACHMENT_ID = ?", attachmentId);
    }

    void deleteAttachmentsByAttachmentIds(const FlatSet<qint64>& attachmentIds) override
    {
        for (const qint64 attachmentId : attachmentIds)
            deleteAttachmentByAttachmentId(attachmentId);
    }

    void deleteAttachmentsByTextMessageId(qint64 textMessageId) override
    {
        exec("DELETE FROM ATTACHMENT WHERE TEXT_MESSAGE_ID = ?", textMessageId);
    }

    void deleteAttachmentsByRoomId(qint64 roomId) override
    {
        exec("DELETE FROM ATTACHMENT WHERE ROOM_ID = ?", roomId);
    }

    void deleteAttachmentsByUserId(qint64 userId) override
    {
        exec("DELETE FROM ATTACHMENT "
             "WHERE TEXT_MESSAGE_ID IN (SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE WHERE USER_ID = ?)",
             userId);
    }

    Attachment findAttachmentByAttachmentId(qint64 attachmentId) override
    {
        return first<Attachment>(SELECT_ATTACHMENTS "WHERE ATTACHMENT_ID = ?", attachmentId);
    }

    AttachmentSet selectAttachmentsByTextMessageId(qint64 textMessageId) override
    {
        return all<Attachment>(SELECT_ATTACHMENTS "WHERE TEXT_MESSAGE_ID = ?", textMessageId);
    }

    AttachmentSet selectNextAttachments(qint64 textMessageId, qint64 afterAttachmentId, int maxCount) override
    {
        return all<Attachment>(SELECT_ATTACHMENTS "WHERE TEXT_MESSAGE_ID = ? AND ATTACHMENT_ID > ? "
                                                  "ORDER BY ATTACHMENT_ID LIMIT ?",
                               textMessageId, afterAttachmentId, maxCount);
    }

    AttachmentSet selectAttachmentsByAttachmentIds(const FlatSet<qint64>& attachmentIds) override
    {
        return all<Attachment>({SELECT_ATTACHMENTS "WHERE ATTACHMENT_ID IN (%1)", attachmentIds});
    }

    AttachmentSet selectAttachmentsByState(AttachmentState state) override
    {
        return all<Attachment>(SELECT_ATTACHMENTS "WHERE ATTACHMENT_STATE = ?", state);
    }

    // Few messages have attachments, so the index says which id to try next. A list of all the ids would cost
    // half as much to compile as it does to delete their messages.
    FlatSet<qint64> attachmentIdsByTextMessageIds(const FlatSet<qint64>& textMessageIds,
                                                  qsizetype maxCount) override
    {
        QList<qint64> attachmentIds;
        for (auto id = textMessageIds.begin();
             id != textMessageIds.end() && attachmentIds.size() < maxCount;) {
            const auto nextId = first<std::optional<qint64>>(
                "SELECT TEXT_MESSAGE_ID FROM ATTACHMENT WHERE TEXT_MESSAGE_ID >= ? ORDER BY TEXT_MESSAGE_ID",
                *id);
            if (!nextId)
                break;
            if (textMessageIds.contains(*nextId)) {
                attachmentIds +=
                    all<qint64>("SELECT ATTACHMENT_ID FROM ATTACHMENT WHERE TEXT_MESSAGE_ID = ? LIMIT ?",
                                *nextId, qint64(maxCount - attachmentIds.size()));
            }
            id = std::upper_bound(id, textMessageIds.end(), *nextId);
        }
        return attachmentIds;
    }

    FlatSet<qint64> attachmentIdsByUserId(qint64 userId) override
    {
        return all<qint64>(
            "SELECT ATTACHMENT_ID FROM ATTACHMENT "
            "WHERE TEXT_MESSAGE_ID IN (SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE WHERE USER_ID = ?)",
            userId);
    }

    qint64 attachmentCount() override { return first<qint64>("SELECT COUNT (*) FROM ATTACHMENT"); }

    EntityIdToLastModifiedMap attachmentIdToLastModifiedMap(qint64 roomId) override
    {
        return EntityIdToLastModifiedMap(all<IdAndTime>(
            "SELECT ATTACHMENT_ID, LAST_MODIFIED_UTC_MILLIS FROM ATTACHMENT WHERE ROOM_ID = ?", roomId));
    }

    EntityIdToLastModifiedMap attachmentIdToLastModifiedMap(qint64 roomId,
                                                            const EntityIdRange& range) override
    {
        return EntityIdToLastModifiedMap(
            all<IdAndTime>("SELECT ATTACHMENT_ID, LAST_MODIFIED_UTC_MILLIS FROM ATTACHMENT "
                           "WHERE ROOM_ID = ? AND ATTACHMENT_ID BETWEEN ? AND ?",
                           roomId, range.m_minEntityId, range.m_maxEntityId));
    }

    QByteArray attachmentSummaryChecksum(qint64 roomId, int pageSize) override
    {
        return SummaryChecksum(pageSize).calculate(attachmentIdToLastModifiedMap(roomId));
    }

private:
    EntityIdCounter m_ids{m_needs, EntityType::Attachment};
};

std::unique_ptr<AttachmentDao> createAttachmentDao(DaoImplNeeds* needs)
{
    return std::make_unique<AttachmentDaoImpl>(needs);
}

} // namespace storage_impl
