// Reads a multipart/form-data body, and spools each part into a temporary file as it arrives. There is no
// preamble, and the body ends with the line of its closing delimiter.
#pragma once

#include "http_server_core/impl/BodyMemory.h"
#include "http_server_core/impl/HeaderBlockReader.h"
#include "http_server_core/impl/SpooledPart.h"

#include <limits>

namespace http_server_core_impl {

class MultipartReader
{
public:
    static constexpr qint64 NothingAnnounced = std::numeric_limits<qint64>::min();

    // The headers of the parts are charged to the memory.
    MultipartReader(const QByteArray& boundary, const HttpLimits& limits, BodyMemoryShare* memory);

    // The bytes to come are those that the request has announced and that are not among the received ones.
    // Some clients leave out the last CR LF, and only this tells that the body has ended.
    Progress read(ReceivedBytes* received, qint64 bytesToCome = NothingAnnounced);

    // Whether it failed for this reason.
    bool hasFoundNoSpace() const { return m_hasFoundNoSpace; }

    const QList<std::shared_ptr<const SpooledPart>>& parts() const { return m_parts; }

private:
    enum class Stage { FirstDelimiter, Headers, Data, End };

    Progress readFirstDelimiter(ReceivedBytes* received);
    Progress readHeaders(ReceivedBytes* received);
    Progress readData(ReceivedBytes* received, qint64 bytesToCome);
    [[nodiscard]] bool spool(QByteArrayView bytes);
    [[nodiscard]] bool hasSpaceFor(qint64 bytesToCome);

    const QByteArray m_separator;        // CR LF "--" boundary CR LF
    const QByteArray m_closingDelimiter; // CR LF "--" boundary "--" CR LF
    const HttpLimits m_limits;
    BodyMemoryShare* const m_memory;

    Stage m_stage = Stage::FirstDelimiter;
    HeaderBlockReader m_headerReader;
    std::shared_ptr<SpooledPart> m_part;
    QList<std::shared_ptr<const SpooledPart>> m_parts;
    qint64 m_bytesSinceDiskCheck = 0;
    bool m_hasFoundNoSpace = false;
};

} // namespace http_server_core_impl
