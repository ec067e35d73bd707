// The bytes of attachments go up and come down. While the file storage works for a client his next request
// waits: so his answers keep their order, and he has one chunk in the storage's hands at most.
#include "attachment_file_storage/AttachmentFileStorage.h"
#include "client_server_protocol/messages/AttachmentTransfer.h"
#include "client_server_protocol/messages/Attachments.h"
#include "engine/Engine.h"
#include "engine/attachments/AttachmentEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"
#include "server/TarnelServer.h"
#include "server/sessions/ConnectionSelector.h"

namespace handlers {
namespace {

Attachment findAttachmentOrComplain(qint64 attachmentId, const RequestContext& context)
{
    Attachment attachment = context.engine()->attachmentEngine()->findAttachmentByAttachmentId(attachmentId);
    if (attachment.isNull())
        qCritical() << "Attachment not fount by attachmentId=" << attachmentId;
    return attachment;
}

void appendChunk(const AppendAttachmentChunkRequest& request, const RequestContext& context,
                 Reply<AppendAttachmentChunkResponse> reply)
{
    const auto answer = [request](AppendAttachmentChunkError result) {
        return AppendAttachmentChunkResponse(request.requestId(), request.attachmentId(), result);
    };
    context.attachmentFileStorage()->appendAttachmentChunk(
        request.attachmentId(), request.chunkOffset(), request.chunkData(),
        reply.sendInTurn(answer, /*ifWritesLost=*/answer(AppendAttachmentChunkError::FileWriteError)));
}

// Whatever is on the disk, in any state. A client that gets less than it has asked for goes on from there.
void readChunk(const AttachmentChunkRequest& request, const RequestContext& context,
               Reply<AttachmentChunkResponse> reply)
{
    const auto answer = [request](const std::optional<QByteArray>& data) {
        return AttachmentChunkResponse(
            request.requestId(), data ? ResponseError() : ResponseError("Cannot read attachment chunk"),
            request.attachmentId(), request.dataChunkOffset(), data.value_or(QByteArray()));
    };
    const qint64 length = std::min<qint64>(request.dataChunkLength(), AnswerBudget::Total);
    context.attachmentFileStorage()->attachmentChunk(request.attachmentId(), request.dataChunkOffset(),
                                                     length, reply.sendInTurn(answer));
}

// To anybody but the members of its room a file looks as if it did not exist.
void fileInfo(const AttachmentFileInfoRequest& request, const RequestContext& context,
              Reply<AttachmentFileInfoResponse> reply)
{
    const auto answer = [request](std::optional<qint64> size) {
        return AttachmentFileInfoResponse(request.requestId(), request.attachmentId(), size.has_value(),
                                          size.value_or(0));
    };
    if (findAttachmentOrComplain(request.attachmentId(), context).isNull()
        || mayDownloadAttachment(Asker(context.userId(), context.engine()), request.attachmentId())
               .isDenied())
        return reply.send(answer(std::nullopt));
    context.attachmentFileStorage()->attachmentFileSize(request.attachmentId(), reply.sendInTurn(answer));
}

void readThumbnail(const AttachmentThumbnailRequest& request, const RequestContext& context,
                   Reply<AttachmentThumbnailResponse> reply)
{
    const auto answer = [request](const std::optional<QByteArray>& data) {
        return AttachmentThumbnailResponse(
            request.requestId(), data ? ResponseError() : ResponseError("Cannot read attachment thumbnail"),
            request.attachmentId(), data.value_or(QByteArray()));
    };
    context.attachmentFileStorage()->attachmentThumbnail(request.attachmentId(), reply.sendInTurn(answer));
}

void relayChecksumProgress(const AttachmentChecksumCalculationProgressBroadcast& broadcast,
                           const RequestContext& context)
{
    const Attachment attachment = findAttachmentOrComplain(broadcast.attachmentId(), context);
    if (!attachment.isNull())
        context.server()->connectionSelector()->connectionsByRoomId(attachment.m_roomId).sendToAll(broadcast);
}

} // namespace

HandlerRows attachmentTransferRows()
{
    return {
        on(gate::uploadAttachment, appendChunk),     on(gate::downloadAttachment, readChunk),
        on(gate::downloadAttachment, readThumbnail), on(gate::always, fileInfo),
        on(gate::always, relayChecksumProgress),
    };
}

} // namespace handlers
