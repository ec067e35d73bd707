// Reads header lines up to the empty one: those of a request, or of one part of a multipart body.
#pragma once

#include "http_server_core/HttpHeaders.h"
#include "http_server_core/HttpLimits.h"
#include "http_server_core/impl/ReceivedBytes.h"

namespace http_server_core_impl {

// Whether the line's one CR stands before its LF. Any other line may be cut differently by a proxy.
inline bool hasRegularLineEnd(QByteArrayView line)
{
    return line.size() >= 2 && line.indexOf('\r') == line.size() - 2;
}

class HeaderBlockReader
{
public:
    Progress read(ReceivedBytes* received);

    HttpHeaders takeHeaders() { return std::move(m_headers); }
    bool hasIrregularLine() const { return m_hasIrregularLine; }

private:
    HttpHeaders m_headers;
    qsizetype m_bytesLeft = HttpLimits::MaxHeadSize;
    bool m_hasIrregularLine = false;
};

} // namespace http_server_core_impl
