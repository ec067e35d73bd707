/*
 * Sorts the parts of a received multipart body into files and the text of the message. Files
 * become a list that shares ownership of their parts, and the text goes on to the JSON reader.
 * Both functions hand their result to the caller's step, or answer the call when a part is
 * refused.
 */
#include "http_request_processor/api/UploadForm.h"

#include "http_request_processor/api/JsonBody.h"
#include "http_server_core/HttpRequest.h"
#include "model/SizeLimits.h"

#include <QRegularExpression>

#include <variant>

using client_server_protocol::ResponseError;

namespace UploadForm {
namespace {

constexpr qsizetype MaxPartsForMainThread = 50;

using FilesOrError = std::variant<QList<AttachmentInfo>, JsonResponse>;

QString fileNameOf(const HttpPart& part)
{
    // The group (?| gives both alternatives the number 1, so the name is found with or without
    // quotes. Without them it ends at a semicolon or a space. No match, or filename="", gives an
    // empty string, and the part is no file.
    static const QRegularExpression parameter(R"re(filename\s*=\s*(?|"([^"]*)"|([^;\s]+)))re",
                                              QRegularExpression::CaseInsensitiveOption);
    return parameter.match(part.m_headers.contentDisposition()).captured(1);
}

bool isText(const HttpPart& part)
{
    // Only the beginning is compared, so a charset may follow the type.
    return part.m_headers.contentType().trimmed().startsWith(JsonResponse::ContentType, Qt::CaseInsensitive)
           && fileNameOf(part).isEmpty();
}

FilesOrError filesOf(const HttpRequestBody::Parts& parts)
{
    QList<AttachmentInfo> files;
    for (const std::shared_ptr<HttpPart>& part : parts) {
        const QString fileName = fileNameOf(*part);
        if (fileName.isEmpty())
            continue;
        // One refused name refuses the whole form; the caller never gets part of the list.
        if (const char* refusal = FileNameLimit.refusalOf(fileName))
            return JsonResponse::tarnelResponseError(ResponseError(refusal));
        const QByteArray checksum =
            QByteArray::fromHex(part->m_headers.headerValue(u"Content-SHA1").toUtf8());
        // One that is too long is as wrong when it is cut.
        files.append({fileName, part->m_data.size(), checksum.left(FileChecksumLimit.max()), part});
    }
    return files;
}

} // namespace

void readFiles(const ApiCall& call, const ApiCall::Step<QList<AttachmentInfo>>& then)
{
    const HttpRequestBody::Parts parts = call.request().body()->parts();
    const auto goOn = [then](const ApiCall& call, const FilesOrError& files) {
        if (const auto* error = std::get_if<JsonResponse>(&files))
            call.answer(*error);
        else
            then(call, std::get<QList<AttachmentInfo>>(files));
    };
    call.onPoolUnless<FilesOrError>(
        parts.size() <= MaxPartsForMainThread, [parts] { return filesOf(parts); }, goOn);
}

void readText(const ApiCall& call, const ApiCall::Step<QString>& then)
{
    const HttpRequestBody::Parts parts = call.request().body()->parts();
    const auto text = std::ranges::find_if(parts, [](const auto& part) { return isText(*part); });
    // No bytes at all would be a JSON parse error, so an empty part counts as no text.
    if (text == parts.end() || (*text)->m_data.size() == 0)
        return then(call, QString());
    // The braces make a shared pointer to the data that owns the whole part, which therefore lives
    // until it has been read.
    JsonBody::readMessageText(call, {*text, &(*text)->m_data}, then);
}

} // namespace UploadForm
