// The records of the files attached to messages. The files themselves are the business of a listener.
#pragma once

#include "engine/SubEngine.h"
#include "model/attachments/AttachmentSet.h"
#include "model/sync/EntityIdToLastModifiedMap.h"

class AttachmentEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    // In the state Initial. The name and the size are not checked.
    Attachment createAttachment(qint64 textMessageId, const QString& fileName, qint64 fileSize);

    // Both store the attachment as given, times included. An update to another message or room is a deletion
    // and a creation, which costs the file: moveAttachmentToAnotherTextMessage keeps it.
    bool createAttachment(const Attachment& attachment, bool isNewlyCreated);
    bool updateAttachment(const Attachment& attachment);

    // Any state may follow any other.
    bool updateAttachmentState(qint64 attachmentId, AttachmentState state);
    // The message may be in another room.
    bool moveAttachmentToAnotherTextMessage(qint64 attachmentId, qint64 textMessageId);
    // Its transfer tasks go with it, without events of their own.
    bool deleteAttachmentByAttachmentId(qint64 attachmentId);

    // What must precede a deletion of many attachments: the uploads, then the downloads, each announced.
    void deleteTransferTasksByAttachmentIds(const FlatSet<qint64>& attachmentIds);

    Attachment findAttachmentByAttachmentId(qint64 attachmentId) const;
    // There may be a hundred thousand. Who serves others in between asks for the next few behind the last
    // one that he has got, from 0 on.
    AttachmentSet attachmentsByTextMessageId(qint64 textMessageId) const;
    AttachmentSet nextAttachments(qint64 textMessageId, qint64 afterAttachmentId, int maxCount) const;
    AttachmentSet attachmentsByAttachmentIds(const FlatSet<qint64>& attachmentIds) const;
    // Such attachments as they are now, and only those in the user's rooms: for an answer that is put
    // together while others write. See TextMessageEngine::broughtUpToDate.
    QList<Attachment> broughtUpToDate(QList<Attachment> attachments, qint64 userId) const;
    AttachmentSet attachmentsByState(AttachmentState state) const; // looks at every attachment
    qint64 attachmentCount() const;

    QList<EntityPage> paginateAttachmentsByRoomId(qint64 roomId, int pageSize) const;
    QByteArray attachmentsSummaryChecksum(qint64 roomId, int pageSize) const;
    EntityIdToLastModifiedMap attachmentIdToLastModifiedMap(qint64 roomId) const;
    EntityIdToLastModifiedMap attachmentIdToLastModifiedMap(qint64 roomId, const EntityIdRange& range) const;

private:
    [[nodiscard]] bool checkFitsItsTextMessage(const Attachment& attachment,
                                               Caller caller = Caller::current()) const;
    void insert(const Attachment& attachment, bool isNewlyCreated);
    void update(const Attachment& attachment, const Attachment& oldAttachment);
};
