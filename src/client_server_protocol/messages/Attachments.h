// Files that hang on text messages. Their content has messages of its own, in AttachmentTransfer.h.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/SizeLimits.h"
#include "model/attachments/Attachment.h"
#include "model/attachments/AttachmentState.h"

namespace client_server_protocol {

// A text message id of -1 stands for the requester's latest message in the room.
REQUEST(CreateAttachmentRequest, (qint64, roomId, .isLoggedAfterNext = true), (qint64, textMessageId),
        (QString, fileName, .limit = FileNameLimit), (qint64, fileSize));
BARE_RESPONSE(CreateAttachmentResponse, (Attachment, attachment, .hasEmptyItemBefore = true));

REQUEST(RenameAttachmentRequest, (qint64, attachmentId),
        (QString, attachmentFileName, .limit = FileNameLimit));
RESPONSE(RenameAttachmentResponse);

REQUEST(MoveAttachmentToAnotherTextMessageRequest, (qint64, attachmentIdToBeMoved),
        (qint64, textMessageIdToMoveInto));
RESPONSE(MoveAttachmentToAnotherTextMessageResponse);

REQUEST(UpdateAttachmentStateRequest, (qint64, attachmentId), (AttachmentState, attachmentState));
RESPONSE(UpdateAttachmentStateResponse);

REQUEST(SetAttachmentFileChecksumRequest, (qint64, attachmentId),
        (QByteArray, attachmentFileChecksum, .limit = FileChecksumLimit));
RESPONSE(SetAttachmentFileChecksumResponse);

REQUEST(AttachmentThumbnailRequest, (qint64, attachmentId));
RESPONSE(AttachmentThumbnailResponse, (qint64, attachmentId),
         (QByteArray, thumbnailImageData, .sizeAs = "length()"));

REQUEST(SetAttachmentThumbnailRequest, (qint64, attachmentId),
        (QByteArray, thumbnailImageData, .sizeAs = "length()", .limit = ThumbnailLimit));
RESPONSE(SetAttachmentThumbnailResponse);

REQUEST(DeleteAttachmentRequest, (qint64, attachmentId));
RESPONSE(DeleteAttachmentResponse);

EVENT(AttachmentCreatedEvent, (Attachment, attachment));
EVENT(AttachmentChangedEvent, (Attachment, attachment));
EVENT(AttachmentDeletedEvent, (qint64, attachmentId));

} // namespace client_server_protocol
