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

// More than that is read from few files at a time.
constexpr qint64 LargeSize = 1024 * 1024;

// Whatever is on the disk, in any state. A client that gets less than it has asked for goes on from there.
Reading<AttachmentChunkResponse> chunk(AttachmentChunkRequest request, RequestContext context)
{
    const qint64 length = std::min<qint64>(request.dataChunkLength(), AnswerBudget::Total);
    if (length > LargeSize)
        co_await memoryForMuch();
    auto reading = answerOf<std::optional<QByteArray>>([=](const auto& receive) {
        context.attachmentFileStorage()->attachmentChunk(request.attachmentId(), request.dataChunkOffset(),
                                                         length, receive);
    });
    const std::optional<QByteArray> data = co_await reading;
    co_return AttachmentChunkResponse(
        request.requestId(), data ? ResponseError() : ResponseError("Cannot read attachment chunk"),
        request.attachmentId(), request.dataChunkOffset(), data.value_or(QByteArray()));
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

Reading<AttachmentThumbnailResponse> thumbnail(AttachmentThumbnailRequest request, RequestContext context)
{
    AttachmentFileStorage* files = context.attachmentFileStorage();
    auto measuring = answerOf<std::optional<qint64>>(
        [=](const auto& receive) { files->attachmentThumbnailSize(request.attachmentId(), receive); });
    const std::optional<qint64> size = co_await measuring;
    if (size > LargeSize)
        co_await memoryForMuch();

    std::optional<QByteArray> data;
    if (size) {
        auto reading = answerOf<std::optional<QByteArray>>(
            [=](const auto& receive) { files->attachmentThumbnail(request.attachmentId(), receive); });
        data = co_await reading;
    }
    co_return AttachmentThumbnailResponse(
        request.requestId(), data ? ResponseError() : ResponseError("Cannot read attachment thumbnail"),
        request.attachmentId(), data.value_or(QByteArray()));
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
        on(gate::uploadAttachment, appendChunk), on(gate::downloadAttachment, chunk),
        on(gate::downloadAttachment, thumbnail), on(gate::always, fileInfo),
        on(gate::always, relayChecksumProgress),
    };
}

} // namespace handlers
