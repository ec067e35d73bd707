// An attachment is shown, downloaded or deleted. Its name and its bytes are some user's, and are served from
// the address at which the reader is logged in.
#include "attachment_file_storage/AttachmentFileStorage.h"
#include "client_server_protocol/messages/Attachments.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "common/Utf8.h"
#include "http_request_processor/json/JsonConverter.h"
#include "http_request_processor/routes/Routes.h"
#include "http_server_core/HttpRequest.h"
#include "http_server_core/HttpResponse.h"

#include <QFile>
#include <QMimeDatabase>

#include <cctype>

namespace routes {
namespace {

// Counted from 0, where the slash at the start makes an empty section 0: "", "api", "v1",
// "attachments", "15", "report.pdf". Everything from here to the end of the path is taken, so a
// further slash stays part of the name.
constexpr int FileNameSection = 5; // of /api/v1/attachments/15/report.pdf

// Qt's own decoding garbles a "%" that begins no escape.
QString percentDecoded(const QString& text)
{
    const QByteArray encoded = text.toUtf8();
    const auto isDigitAt = [&](qsizetype i) {
        return i < encoded.size() && std::isxdigit(uchar(encoded[i]));
    };
    // Gathered as bytes, since one character can take several escapes: "%C3%A9" is two bytes that
    // only together make an "é".
    QByteArray decoded;
    for (qsizetype i = 0; i < encoded.size(); ++i) {
        // Two hex digits must follow, and the check of the bounds covers a "%" at the very end. So
        // "50%25.txt" becomes "50%.txt", while "50%.txt" stays as it is.
        if (encoded[i] == '%' && isDigitAt(i + 1) && isDigitAt(i + 2)) {
            decoded += QByteArray::fromHex(encoded.sliced(i + 1, 2));
            i += 2;
        } else {
            decoded += encoded[i];
        }
    }
    return fromUtf8Exactly(decoded);
}

// Line breaks are the business of whoever writes the header.
QString quoted(QString fileName)
{
    // Backslashes come first. The other way round, the one put before a quote would itself be
    // doubled, and the quote would end the name early.
    return '"' + fileName.replace('\\', R"(\\)").replace('"', R"(\")") + '"';
}

// The ending takes in image/svg+xml and application/xhtml+xml as well as plain XML.
bool canRunScripts(const QString& mimeType)
{
    return mimeType == "text/html" || mimeType.endsWith("xml");
}

void setFileHeaders(HttpResponse* response, const Attachment& attachment)
{
    // Goes by the extension alone, so the content of the file is not read for it.
    const QString mimeType =
        QMimeDatabase().mimeTypeForFile(attachment.m_fileName, QMimeDatabase::MatchExtension).name();
    const bool isComplete =
        attachment.m_attachmentState == AttachmentState::ReadyForDownloadFromServerToClient;

    response->setContentType(mimeType);
    HttpHeaders& headers = response->headers();
    headers.append("Content-Disposition", "inline; filename=" + quoted(attachment.m_fileName));
    // Until the upload is complete the same address can still bring other bytes, so nothing of it
    // may be kept. After that the reader's own browser may reuse it for a day.
    headers.append("Cache-Control", isComplete ? "private, max-age=86400" : "no-store");
    // Shown inline, such a file would otherwise run its scripts with the origin of this server,
    // and so with the reader's login.
    if (canRunScripts(mimeType))
        headers.append("Content-Security-Policy", "sandbox");
}

void answerFile(const ApiCall& call, const Attachment& attachment)
{
    auto file =
        std::make_unique<QFile>(call.attachmentFiles()->attachmentFilePathName(attachment.m_attachmentId));
    if (!file->open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return call.answer(JsonResponse::internalServerError("Cannot open attachment File for reading"));
    // Only after the file is open, so that an error goes out as JSON without the file's type and
    // caching.
    setFileHeaders(call.response(), attachment);
    call.response()->send(std::move(file));
}

void answerAttachment(const ApiCall& call, const AttachmentsResponse& response)
{
    if (response.attachments().isEmpty())
        return call.answer(JsonResponse::notFound());

    const Attachment& attachment = response.attachments().first();
    // Empty for ".../15" as for ".../15/", which both bring the description as JSON. Any other
    // name has to match the stored one exactly once decoded, or the answer is the same as for an
    // unknown attachment.
    const QString fileName = call.request().path().section('/', FileNameSection);
    if (fileName.isEmpty())
        call.answer(JsonConverter::toJson(attachment));
    else if (percentDecoded(fileName) == attachment.m_fileName)
        answerFile(call, attachment);
    else
        call.answer(JsonResponse::notFound());
}

} // namespace

void getAttachment(const ApiCall& call, qint64 attachmentId)
{
    call.ask<AttachmentsResponse>(AttachmentsRequest(Request::nextRequestId(), {attachmentId}),
                                  answerAttachment);
}

void deleteAttachment(const ApiCall& call, qint64 attachmentId)
{
    call.askAndAcknowledge(DeleteAttachmentRequest(Request::nextRequestId(), attachmentId));
}

} // namespace routes
