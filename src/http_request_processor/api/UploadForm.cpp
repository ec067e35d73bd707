#include "http_request_processor/api/UploadForm.h"

#include "http_request_processor/api/JsonBody.h"
#include "http_server_core/HttpRequest.h"
#include "model/SizeLimits.h"

#include <QRegularExpression>

using client_server_protocol::ResponseError;

namespace UploadForm {
namespace {

QString fileNameOf(const HttpMultipartPartDevice& part)
{
    static const QRegularExpression parameter(R"re(filename\s*=\s*(?|"([^"]*)"|([^;\s]+)))re",
                                              QRegularExpression::CaseInsensitiveOption);
    return parameter.match(part.headers().contentDisposition()).captured(1);
}

std::unique_ptr<HttpMultipartPartDevice> findTextPart(const HttpRequestBody* body)
{
    for (int index = 0; auto part = body->multipartDevice(index); ++index) {
        const QString type = part->headers().contentType().trimmed();
        if (type.startsWith(JsonResponse::ContentType, Qt::CaseInsensitive) && fileNameOf(*part).isEmpty())
            return part;
    }
    return nullptr;
}

JsonResponse unreadablePartError()
{
    return JsonResponse::internalServerError("Failed to open HttpMultipartPartDevice");
}

} // namespace

void readFiles(const ApiCall& call, const ApiCall::Step<QList<AttachmentInfo>>& then)
{
    QList<AttachmentInfo> files;
    for (int index = 0; const auto part = call.request().body()->multipartDevice(index); ++index) {
        const QString fileName = fileNameOf(*part);
        if (fileName.isEmpty())
            continue;
        if (!part->exists())
            return call.answer(unreadablePartError());
        if (const char* refusal = FileNameLimit.refusalOf(fileName))
            return call.answer(JsonResponse::tarnelResponseError(ResponseError(refusal)));
        const QByteArray checksum =
            QByteArray::fromHex(part->headers().headerValue(u"Content-SHA1").toUtf8());
        // One that is too long is as wrong when it is cut.
        files.append({fileName, part->size(), checksum.left(FileChecksumLimit.max()), part->fileName()});
    }
    then(call, files);
}

void readText(const ApiCall& call, const ApiCall::Step<QString>& then)
{
    const auto part = findTextPart(call.request().body());
    if (!part)
        return then(call, QString());
    if (!part->open(QIODevice::ReadOnly))
        return call.answer(unreadablePartError());
    if (part->size() == 0)
        return then(call, QString());
    if (part->size() > JsonBody::MaxSizeWithMessageText)
        return call.answer(JsonBody::tooLargeError());

    const QByteArray bytes = part->readAll();
    if (bytes.isEmpty())
        return call.answer(JsonResponse::badRequest("Empty text message part"));
    JsonBody::readMessageText(call, bytes, then);
}

} // namespace UploadForm
