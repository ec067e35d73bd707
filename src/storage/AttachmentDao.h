// The descriptions of the files attached to messages. Their bytes lie beside the database, not in it.
#pragma once

#include "model/attachments/Attachment.h"
#include "model/attachments/AttachmentSet.h"
#include "model/sync/EntityIdRange.h"
#include "model/sync/EntityIdToLastModifiedMap.h"

class AttachmentDao
{
public:
    virtual ~AttachmentDao() = default;

    virtual qint64 nextAttachmentId() = 0;
    virtual void insertAttachment(const Attachment& attachment) = 0;
    virtual void updateAttachment(const Attachment& attachment) = 0;

    // These throw while a transfer task refers to one of the attachments.
    virtual void deleteAttachmentByAttachmentId(qint64 attachmentId) = 0;
    virtual void deleteAttachmentsByAttachmentIds(const FlatSet<qint64>& attachmentIds) = 0;
    virtual void deleteAttachmentsByTextMessageId(qint64 textMessageId) = 0;
    virtual void deleteAttachmentsByRoomId(qint64 roomId) = 0;
    virtual void deleteAttachmentsByUserId(qint64 userId) = 0;

    virtual Attachment findAttachmentByAttachmentId(qint64 attachmentId) = 0;
    virtual AttachmentSet selectAttachmentsByTextMessageId(qint64 textMessageId) = 0;
    // A message may have any number of them. These are the next behind the given one, which may be 0.
    virtual AttachmentSet selectNextAttachments(qint64 textMessageId, qint64 afterAttachmentId,
                                                int maxCount) = 0;
    virtual AttachmentSet selectAttachmentsByAttachmentIds(const FlatSet<qint64>& attachmentIds) = 0;

    // Reads the whole table.
    virtual AttachmentSet selectAttachmentsByState(AttachmentState state) = 0;

    // Some of those that hang on the messages, or all if there are not so many.
    virtual FlatSet<qint64> attachmentIdsByTextMessageIds(const FlatSet<qint64>& textMessageIds,
                                                          qsizetype maxCount) = 0;

    // Those of all messages that the user has sent.
    virtual FlatSet<qint64> attachmentIdsByUserId(qint64 userId) = 0;
    virtual qint64 attachmentCount() = 0;

    // What clients synchronise a room by.
    virtual EntityIdToLastModifiedMap attachmentIdToLastModifiedMap(qint64 roomId) = 0;
    virtual EntityIdToLastModifiedMap attachmentIdToLastModifiedMap(qint64 roomId,
                                                                    const EntityIdRange& range) = 0;
    virtual QByteArray attachmentSummaryChecksum(qint64 roomId, int pageSize) = 0;
};
