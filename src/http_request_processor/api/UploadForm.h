// What the parts of a multipart body mean. A part with a file name is a file, whatever its type; the first
// JSON part without one holds the text of the message; the others are ignored. A part that cannot be read is
// answered here.
#pragma once

#include "http_request_processor/api/ApiCall.h"

struct HttpPart;

struct AttachmentInfo
{
    QString m_fileName; // as the client wrote it, so never to be part of a path
    qint64 m_fileSize = 0;
    QByteArray m_fileChecksum; // from "Content-SHA1"; empty without one
    std::shared_ptr<HttpPart> m_part;
};

namespace UploadForm {

// In the order of the body.
void readFiles(const ApiCall& call, const ApiCall::Step<QList<AttachmentInfo>>& then);

// Empty if there is no such part.
void readText(const ApiCall& call, const ApiCall::Step<QString>& then);

} // namespace UploadForm
