// Files that come as the parts of a multipart body become attachments: of a new message in each of some
// rooms, or of a message that is there. They are taken one after another, each past the gate, and the answer
// comes when the last is verified. The first failure ends the work; what has been made by then stays.
#include "attachment_file_storage/AttachmentFileStorage.h"
#include "client_server_protocol/messages/Attachments.h"
#include "common/TimeUtil.h"
#include "engine/Engine.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "http_request_processor/api/UploadForm.h"
#include "http_request_processor/routes/PlainMessage.h"
#include "http_request_processor/routes/Routes.h"
#include "http_server_core/HttpRequestContext.h"

#include <QUrlQuery>

namespace routes {
namespace {

// Each gets a copy of every file.
constexpr qsizetype MaxRoomCount = 1000;

struct Target
{
    qint64 m_roomId;
    qint64 m_textMessageId;
    ImportSource m_useOfFiles; // spent with the last target
};

void acknowledge(const ApiCall& call)
{
    call.answer(JsonResponse::noError());
}

// Nullptr if the work goes on, as it does after a wrong checksum: the attachment's state tells of that.
const char* complaintAbout(ImportResult result)
{
    switch (result) {
    case ImportResult::CopyFailed:
        return "Attachment data read error";
    case ImportResult::VerificationFailed:
        return "Attachment hash calculation error";
    case ImportResult::AttachmentDeleted:
        return "Attachment not found by attachment ID";
    case ImportResult::Ready:
    case ImportResult::ChecksumMismatch:
        break;
    }
    return nullptr;
}

void store(const ApiCall& call, const AttachmentInfo& file, ImportSource use, qint64 attachmentId,
           const ApiCall::Step<>& then)
{
    const auto onImported = [self = call, then](ImportResult result) {
        self.run([&](const ApiCall& call) {
            if (const char* complaint = complaintAbout(result))
                call.answer(JsonResponse::internalServerError(complaint));
            else
                call.runLater(then);
        });
    };

    AttachmentEngine* attachments = call.engine()->attachmentEngine();
    Attachment attachment = attachments->findAttachmentByAttachmentId(attachmentId);
    if (attachment.isNull())
        return onImported(ImportResult::AttachmentDeleted);
    attachment.m_attachmentState = AttachmentState::UploadFromClientToServerInProgress;
    attachment.m_fileChecksum = file.m_fileChecksum;
    attachment.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(attachment.m_lastModifiedUtcMillis);
    attachments->updateAttachment(attachment);
    call.attachmentFiles()->importAttachment(attachmentId, file.m_part->m_data.path(), call.context(),
                                             onImported, use);
}

void attachEach(const ApiCall& call, Target target, const QList<AttachmentInfo>& files, qsizetype index,
                const ApiCall::Step<>& then)
{
    if (index == files.size())
        return then(call);

    const AttachmentInfo& file = files[index];
    const CreateAttachmentRequest request(Request::nextRequestId(), target.m_roomId, target.m_textMessageId,
                                          file.m_fileName, file.m_fileSize);
    call.ask<CreateAttachmentResponse>(request, [=](const ApiCall& call, const auto& response) {
        if (response.attachment().isNull())
            return call.answer(JsonResponse::internalServerError("Cannot create attachment"));
        store(call, file, target.m_useOfFiles, response.attachment().m_attachmentId,
              [=](const ApiCall& call) { attachEach(call, target, files, index + 1, then); });
    });
}

// The text is read anew for each room. All the files of one may take minutes, and so long a large text would
// take up memory and a place.
void shareInEach(const ApiCall& call, const QList<qint64>& roomIds, const QList<AttachmentInfo>& files)
{
    if (roomIds.isEmpty())
        return acknowledge(call);

    const qint64 roomId = roomIds.first();
    const auto shareInTheRest = [=](const ApiCall& call) { shareInEach(call, roomIds.sliced(1), files); };
    const ImportSource use = roomIds.size() == 1 ? ImportSource::Spent : ImportSource::NeededAgain;
    const auto attach = [=](const ApiCall& call, const CreateTextMessageResponse& response) {
        call.leavePlace();
        const Target target = {roomId, response.createdTextMessageId(), use};
        call.runLater([=](const ApiCall& call) { attachEach(call, target, files, 0, shareInTheRest); });
    };
    UploadForm::readText(call, [=](const ApiCall& call, const QString& text) {
        call.ask<CreateTextMessageResponse>(plainMessage(roomId, text), attach);
    });
}

// What is no number is passed over, and a room that is named twice gets two messages.
QList<qint64> roomIdsFrom(const HttpRequest& request)
{
    const QUrlQuery query(QUrl(request.originalUrl(), QUrl::TolerantMode));
    const QString key = query.hasQueryItem("roomId") ? "roomId" : "rid";
    QList<qint64> roomIds;
    for (const QString& value : query.allQueryItemValues(key, QUrl::FullyDecoded)) {
        bool isNumber = false;
        if (const qint64 roomId = value.toLongLong(&isNumber); isNumber)
            roomIds.append(roomId);
    }
    return roomIds;
}

} // namespace

// The rooms before the one that refuses are served.
void judgeSharing(const ApiCall& call)
{
    const QList<qint64> roomIds = roomIdsFrom(call.request());
    if (roomIds.isEmpty())
        return call.answer(JsonResponse::badRequest("Room ID required"));
    if (roomIds.size() > MaxRoomCount)
        return call.answer(JsonResponse::badRequest("Too many room IDs"));
    call.judge(plainMessage(roomIds.first(), AnyText));
}

void shareFiles(const ApiCall& call)
{
    const QList<qint64> roomIds = roomIdsFrom(call.request());
    UploadForm::readFiles(call, [roomIds](const ApiCall& call, const QList<AttachmentInfo>& files) {
        shareInEach(call, roomIds, files);
    });
}

// Whether an unknown message is the first mistake depends on the form.
void judgeAttaching(const ApiCall& call, qint64 messageId)
{
    const TextMessage message = call.engine()->textMessageEngine()->findTextMessageByTextMessageId(messageId);
    if (!message.isNull())
        call.judge(
            CreateAttachmentRequest(Request::nextRequestId(), message.m_roomId, messageId, QString(), 0));
}

void attachFiles(const ApiCall& call, qint64 messageId)
{
    UploadForm::readFiles(call, [messageId](const ApiCall& call, const QList<AttachmentInfo>& files) {
        if (files.isEmpty())
            return call.answer(JsonResponse::badRequest("At least one attachment required"));
        const TextMessage message =
            call.engine()->textMessageEngine()->findTextMessageByTextMessageId(messageId);
        if (message.isNull())
            return call.answer(JsonResponse::badRequest("Invalid message ID"));
        attachEach(call, {message.m_roomId, messageId, ImportSource::Spent}, files, 0, acknowledge);
    });
}

} // namespace routes
