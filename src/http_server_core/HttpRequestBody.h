// The body of a request: bytes, or the parts of a multipart form.
#pragma once

#include "http_server_core/HttpHeaders.h"
#include "http_server_core/HttpRequestParams.h"
#include "http_server_core/SpooledBytes.h"

#include <QObject>

namespace http_server_core_impl {
class HttpRequestStreamReader;
}

// One part of a form. It may outlive the request.
struct HttpPart
{
    // Those of its "Content-Disposition", parsed anew: a client can make them many.
    HttpRequestParams params() const
    {
        return HttpRequestParams::fromContentDisposition(m_headers.contentDisposition());
    }

    HttpHeaders m_headers;
    SpooledBytes m_data;
};

class HttpRequestBody : public QObject
{
    Q_OBJECT

public:
    using Parts = QList<std::shared_ptr<HttpPart>>;

    explicit HttpRequestBody(std::shared_ptr<SpoolMemory> memory)
        : m_memory(std::make_shared<SpoolMemoryShare>(std::move(memory))),
          m_bytes(std::make_shared<SpooledBytes>(m_memory))
    {
    }

    // Whether all of it has arrived. Until then it gives nothing.
    bool isReadyRead() const { return m_isComplete; }

    // Whether the disk could not take it. It will never be complete then.
    bool hasFoundNoSpace() const { return m_hasFoundNoSpace; }

    // Empty for a form. They can be many: the second is for whoever reads them on another thread.
    QByteArray data() const { return m_isComplete ? m_bytes->readAll() : QByteArray(); }
    std::shared_ptr<SpooledBytes> bytes() const { return m_bytes; }

    Parts parts() const { return m_isComplete ? m_parts : Parts(); }

signals:
    // No more will come: it is complete, or has found no space.
    void readyRead();

private:
    friend class http_server_core_impl::HttpRequestStreamReader;

    const std::shared_ptr<SpoolMemoryShare> m_memory;
    const std::shared_ptr<SpooledBytes> m_bytes;
    Parts m_parts;
    bool m_isComplete = false;
    bool m_hasFoundNoSpace = false;
};
