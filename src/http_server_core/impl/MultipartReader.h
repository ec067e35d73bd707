// Reads a multipart/form-data body. There is no preamble, and the body ends with the line of its closing
// delimiter. Small parts stay in memory, since a file for each of a thousand would take long to make.
#pragma once

#include "http_server_core/HttpRequestBody.h"
#include "http_server_core/impl/HeaderBlockReader.h"

#include <limits>

namespace http_server_core_impl {

class MultipartReader
{
public:
    static constexpr qint64 NothingAnnounced = std::numeric_limits<qint64>::min();

    MultipartReader(const QByteArray& boundary, const HttpLimits& limits,
                    std::shared_ptr<SpoolMemoryShare> memory);

    // The bytes to come are those that the request has announced and that are not among the received ones.
    // Some clients leave out the last CR LF, and only this tells that the body has ended.
    Progress read(ReceivedBytes* received, qint64 bytesToCome = NothingAnnounced);

    // Whether it failed for this reason.
    bool hasFoundNoSpace() const { return m_hasFoundNoSpace; }

    const HttpRequestBody::Parts& parts() const { return m_parts; }

private:
    enum class Stage { FirstDelimiter, Headers, Data, End };

    Progress readFirstDelimiter(ReceivedBytes* received);
    Progress readHeaders(ReceivedBytes* received);
    Progress readData(ReceivedBytes* received, qint64 bytesToCome);

    const QByteArray m_separator;        // CR LF "--" boundary CR LF
    const QByteArray m_closingDelimiter; // CR LF "--" boundary "--" CR LF
    const HttpLimits m_limits;
    const std::shared_ptr<SpoolMemoryShare> m_memory;

    Stage m_stage = Stage::FirstDelimiter;
    HeaderBlockReader m_headerReader;
    std::shared_ptr<HttpPart> m_part;
    HttpRequestBody::Parts m_parts;
    bool m_hasFoundNoSpace = false;
};

} // namespace http_server_core_impl
