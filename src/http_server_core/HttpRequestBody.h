// The body of a request: bytes in memory, or the parts of a multipart form in temporary files.
#pragma once

#include "http_server_core/HttpMultipartPartDevice.h"
#include "http_server_core/impl/BodyMemory.h"

namespace http_server_core_impl {
class HttpRequestStreamReader;
}

class HttpRequestBody : public QObject
{
    Q_OBJECT

public:
    explicit HttpRequestBody(http_server_core_impl::BodyMemory* memory) : m_memory(memory) {}

    // Whether all of it has arrived. Until then it gives nothing.
    bool isReadyRead() const { return m_isComplete; }

    // Whether the disk could not take it. It will never be complete then.
    bool hasFoundNoSpace() const { return m_hasFoundNoSpace; }

    // Null for a multipart body.
    QByteArray data() const { return m_isComplete ? m_data : QByteArray(); }

    // A new device every time; null if there is no such part.
    std::unique_ptr<HttpMultipartPartDevice> multipartDevice(int index) const;

signals:
    // No more will come: it is complete, or has found no space.
    void readyRead();

private:
    friend class http_server_core_impl::HttpRequestStreamReader;

    http_server_core_impl::BodyMemoryShare m_memory;
    QByteArray m_data;
    QList<std::shared_ptr<const http_server_core_impl::SpooledPart>> m_parts;
    bool m_isComplete = false;
    bool m_hasFoundNoSpace = false;
};
