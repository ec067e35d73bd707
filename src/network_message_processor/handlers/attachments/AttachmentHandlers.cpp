// The records of attachments are made, changed and deleted. The server, which listens to the engine, has told
// every member of the room before the answer goes out. The bytes travel in AttachmentTransferHandlers.cpp.
#include "attachment_file_storage/AttachmentFileStorage.h"
#include "client_server_protocol/messages/Attachments.h"
#include "common/TimeUtil.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/deletion/DeletionKeeper.h"
#include "engine/messages/TextMessageEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {
namespace {

// Reads a record from the engine, changes the copy and writes it back; until then nothing is
// changed for anybody else. Renaming, checksum, state and thumbnail all end in store, which renews
// the time of modification. Creating and deleting also touch the message that carries the file and
// make it unread for the others. Deletion and thumbnails may be answered later, through a function
// handed to the deletion keeper or the file storage, and such a function must hold its own copies
// of what it needs.
constexpr char ThumbnailNotWritten[] = "Cannot set attachment thumbnail";

// The gate has refused what names no attachment or no message, so these handlers find what they look for.
Attachment attachmentOf(qint64 attachmentId, const RequestContext& context)
{
    return context.engine()->attachmentEngine()->findAttachmentByAttachmentId(attachmentId);
}

// The new time is derived from the former one, so the record passed in must still bear the time it
// was read with. Callers change the other fields and leave this one alone.
void store(Attachment attachment, const RequestContext& context)
{
    attachment.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(attachment.m_lastModifiedUtcMillis);
    context.engine()->attachmentEngine()->updateAttachment(attachment);
}

void makeUnreadForOthers(TextMessage message, const RequestContext& context)
{
    // The user who made the change is named here, as the message is not news to him. If the update
    // fails, this is only logged: the change to the attachment has already been made and stands.
    message.makeUnread(context.userId());
    if (!context.engine()->textMessageEngine()->updateTextMessage(message))
        qCritical() << "Cannot mark TextMessage as unread:" << message.m_textMessageId;
}

CreateAttachmentResponse createAttachment(const CreateAttachmentRequest& request,
                                          const RequestContext& context)
{
    // The message comes from a function of the gate, which gets both the room and the message id.
    // What follows uses the id of the message found, not the one in the request.
    const TextMessage message = gate::findTextMessageToAttachTo(Asker(context.userId(), context.engine()),
                                                                request.roomId(), request.textMessageId());
    const Attachment attachment = context.engine()->attachmentEngine()->createAttachment(
        message.m_textMessageId, request.fileName(), request.fileSize());
    makeUnreadForOthers(message, context);
    return CreateAttachmentResponse(request.requestId(), attachment);
}

// This answer tells of a failure by bringing no attachment. It has no place for the reason, which goes out
// before it.
std::shared_ptr<const Response> refuseToCreate(qint32 requestId, const QString& reason)
{
    // Called through the row, see attachmentRows, when a request is refused and not by
    // createAttachment itself.
    return std::make_shared<CreateAttachmentResponse>(requestId, ResponseError(reason));
}

// A message that was nothing but this file goes with it.
void deleteAttachment(const DeleteAttachmentRequest& request, const RequestContext& context,
                      Reply<DeleteAttachmentResponse> reply)
{
    AttachmentEngine* attachments = context.engine()->attachmentEngine();
    // The message has to be found before the deletion, because the record of the attachment is
    // what names it.
    const qint64 messageId = attachmentOf(request.attachmentId(), context).m_textMessageId;
    const TextMessage message =
        context.engine()->textMessageEngine()->findTextMessageByTextMessageId(messageId);
    attachments->deleteAttachmentByAttachmentId(request.attachmentId());

    // Holds only the request id, by value, since the deletion keeper may call it after this
    // handler has returned. hasNoMoreFiles captures by reference and must not be handed on like
    // this.
    const auto response = [requestId = request.requestId()] {
        return DeleteAttachmentResponse(requestId, ResponseError());
    };
    const auto hasNoMoreFiles = [&] {
        // One attachment is enough to know that the message still has files, so no more are
        // fetched.
        return attachments->nextAttachments(messageId, /*afterAttachmentId=*/0, /*maxCount=*/1).isEmpty();
    };
    // Asked after the attachment is gone, or it would count itself. The right to change an
    // attachment does not include the right to delete the message, so that is checked separately.
    // A user without it leaves an empty message behind, which is then marked unread like any
    // other.
    if (message.m_text.isEmpty() && hasNoMoreFiles()
        && mayDeleteTextMessage(Asker(context.userId(), context.engine()), messageId).isGranted())
        return context.engine()->deletionKeeper()->deleteTextMessage(messageId, reply.sendInTurn(response));
    makeUnreadForOthers(message, context);
    reply.send(response());
}

MoveAttachmentToAnotherTextMessageResponse
moveAttachment(const MoveAttachmentToAnotherTextMessageRequest& request, const RequestContext& context)
{
    context.engine()->attachmentEngine()->moveAttachmentToAnotherTextMessage(
        request.attachmentIdToBeMoved(), request.textMessageIdToMoveInto());
    return MoveAttachmentToAnotherTextMessageResponse(request.requestId(), ResponseError());
}

RenameAttachmentResponse renameAttachment(const RenameAttachmentRequest& request,
                                          const RequestContext& context)
{
    Attachment attachment = attachmentOf(request.attachmentId(), context);
    attachment.m_fileName = request.attachmentFileName().trimmed();
    // Tested after trimming: " a.txt " is stored as "a.txt", while a name of blanks alone becomes
    // empty and is refused. Only the local copy has been changed by then, so the old name remains.
    if (attachment.m_fileName.isEmpty())
        return RenameAttachmentResponse(request.requestId(),
                                        ResponseError("Attachment filename cannot be empty"));
    store(attachment, context);
    return RenameAttachmentResponse(request.requestId(), ResponseError());
}

// With the checksum the upload can begin.
SetAttachmentFileChecksumResponse setChecksum(const SetAttachmentFileChecksumRequest& request,
                                              const RequestContext& context)
{
    Attachment attachment = attachmentOf(request.attachmentId(), context);
    // A checksum is set once. Replacing it during or after an upload would leave it describing
    // other bytes than those sent.
    if (!attachment.m_fileChecksum.isEmpty())
        return SetAttachmentFileChecksumResponse(request.requestId(),
                                                 ResponseError("Attachment already has checksum"));
    // Checksum and state go into one store, so nobody sees the one without the other.
    attachment.m_fileChecksum = request.attachmentFileChecksum();
    attachment.m_attachmentState = AttachmentState::UploadFromClientToServerInProgress;
    store(attachment, context);
    return SetAttachmentFileChecksumResponse(request.requestId(), ResponseError());
}

UpdateAttachmentStateResponse updateState(const UpdateAttachmentStateRequest& request,
                                          const RequestContext& context)
{
    Attachment attachment = attachmentOf(request.attachmentId(), context);
    // Once the file is ready for download the state no longer changes through this request, not
    // even to the same value.
    if (attachment.m_attachmentState == AttachmentState::ReadyForDownloadFromServerToClient)
        return UpdateAttachmentStateResponse(request.requestId(),
                                             ResponseError("AttachmentState is in it's final state."));
    attachment.m_attachmentState = request.attachmentState();
    store(attachment, context);
    return UpdateAttachmentStateResponse(request.requestId(), ResponseError());
}

// The image is written first and the record changed afterwards, so that m_hasThumbnail is never
// set for an image that failed to be written.
void setThumbnail(const SetAttachmentThumbnailRequest& request, const RequestContext& context,
                  Reply<SetAttachmentThumbnailResponse> reply)
{
    // Runs when the storage is done, hence the copies of request and context.
    const auto answer = [request, context](bool isWritten) {
        // Read only now, not before the writing began. An older copy would undo what has been
        // changed in the record meanwhile.
        Attachment attachment = attachmentOf(request.attachmentId(), context);
        // The gate's promise held when the request came in, but the attachment may have been
        // deleted during the writing. This is logged, and the client gets no error.
        if (attachment.isNull()) {
            qCritical() << EngineError::msgAttachmentNotFoundByAttachmentId(request.attachmentId());
        } else if (!isWritten) {
            qCritical() << ThumbnailNotWritten;
            return SetAttachmentThumbnailResponse(request.requestId(), ResponseError(ThumbnailNotWritten));
        } else {
            attachment.m_properties.m_hasThumbnail = true;
            store(attachment, context);
        }
        return SetAttachmentThumbnailResponse(request.requestId(), ResponseError());
    };
    context.attachmentFileStorage()->setAttachmentThumbnail(
        request.attachmentId(), request.thumbnailImageData(), reply.sendInTurn(answer));
}

} // namespace

HandlerRows attachmentRows()
{
    HandlerRow creation = on(gate::createAttachment, createAttachment);
    // A refusal has to arrive as a CreateAttachmentResponse, so this row brings its own function
    // for it. The other rows keep what on() gives them.
    creation.m_createErrorResponse = refuseToCreate;

    return {
        creation,
        on(gate::changeAttachment, deleteAttachment),
        on(gate::changeAttachment, renameAttachment),
        on(gate::moveAttachment, moveAttachment),
        on(gate::uploadAttachment, setChecksum),
        on(gate::uploadAttachment, updateState),
        on(gate::uploadAttachment, setThumbnail),
    };
}

} // namespace handlers
