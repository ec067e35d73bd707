// The headers of one part of a multipart body, and the temporary file with its bytes. The file holds a
// descriptor only while it is written, and is removed with the object.
#pragma once

#include "http_server_core/HttpHeaders.h"

#include <QTemporaryFile>

#include <memory>

namespace http_server_core_impl {

class SpooledPart
{
public:
    // Null if the file cannot be made.
    static std::shared_ptr<SpooledPart> create(const HttpHeaders& headers);

    SpooledPart(const HttpHeaders& headers, std::unique_ptr<QTemporaryFile> openFile);
    ~SpooledPart();

    [[nodiscard]] bool append(QByteArrayView bytes);
    [[nodiscard]] bool finish();

    const HttpHeaders& headers() const { return m_headers; }
    const QString& path() const { return m_path; }

private:
    const HttpHeaders m_headers;
    const QString m_path;
    std::unique_ptr<QTemporaryFile> m_file; // its close() would keep the descriptor
    qint64 m_size = 0;
};

} // namespace http_server_core_impl
