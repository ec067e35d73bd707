#include "http_server_core/impl/MultipartReader.h"

#include "common/files/DiskSpace.h"

#include <QDir>

#include <cstring>

namespace http_server_core_impl {

namespace {

constexpr qint64 MaxPartSizeInMemory = 16 << 10;

// A form has some dozens at most, unless it is meant to cost much.
constexpr qsizetype PartsPerTurn = 20;

qint64 memoryTakenBy(const HttpHeaders& headers)
{
    constexpr qint64 OverheadPerHeader = 128;
    qint64 bytes = 0;
    for (const HttpHeader& header : headers.all())
        bytes += OverheadPerHeader + (header.name().size() + header.value().size()) * qint64(sizeof(QChar));
    return bytes;
}

// Whether the two agree as far as both go.
bool mayBeginWith(QByteArrayView bytes, QByteArrayView delimiter)
{
    return std::memcmp(bytes.data(), delimiter.data(), qMin(bytes.size(), delimiter.size())) == 0;
}

} // namespace

MultipartReader::MultipartReader(const QByteArray& boundary, const HttpLimits& limits,
                                 std::shared_ptr<SpoolMemoryShare> memory)
    : m_separator("\r\n--" + boundary + "\r\n"),
      m_closingDelimiter("\r\n--" + boundary + "--\r\n"),
      m_limits(limits),
      m_memory(std::move(memory))
{
}

Progress MultipartReader::read(ReceivedBytes* received, qint64 bytesToCome)
{
    // Before "100 Continue", so that nobody sends in vain.
    if (m_stage == Stage::FirstDelimiter) {
        m_hasFoundNoSpace = !hasDiskSpaceFor(received->view().size() + bytesToCome, QDir::tempPath());
        if (m_hasFoundNoSpace)
            return Progress::Failed;
    }

    const qsizetype endOfTurn = m_parts.size() + PartsPerTurn;
    Progress progress = Progress::Complete;
    while (progress == Progress::Complete && m_stage != Stage::End) {
        if (m_parts.size() == endOfTurn)
            return Progress::Paused;
        if (m_stage == Stage::FirstDelimiter)
            progress = readFirstDelimiter(received);
        else
            progress = m_stage == Stage::Headers ? readHeaders(received) : readData(received, bytesToCome);
    }
    return progress;
}

Progress MultipartReader::readFirstDelimiter(ReceivedBytes* received)
{
    QByteArrayView line;
    if (const Progress progress = received->takeLine(HttpLimits::MaxHeadSize, &line);
        progress != Progress::Complete)
        return progress;
    m_stage = Stage::Headers;
    return line == QByteArrayView(m_separator).sliced(2) ? Progress::Complete : Progress::Failed;
}

Progress MultipartReader::readHeaders(ReceivedBytes* received)
{
    if (const Progress progress = m_headerReader.read(received); progress != Progress::Complete)
        return progress;

    const HttpHeaders headers = std::exchange(m_headerReader, {}).takeHeaders();
    if (m_parts.size() >= m_limits.m_maxPartCount || !m_memory->grow(memoryTakenBy(headers)))
        return Progress::Failed;
    m_part.reset(new HttpPart{headers, SpooledBytes(m_memory, MaxPartSizeInMemory)});
    m_stage = Stage::Data;
    return Progress::Complete;
}

Progress MultipartReader::readData(ReceivedBytes* received, qint64 bytesToCome)
{
    const QByteArrayView unfinishedEnd = QByteArrayView(m_closingDelimiter).chopped(2);
    const auto endsTheBody = [&](QByteArrayView rest) {
        return rest.size() + bytesToCome == unfinishedEnd.size() && rest.startsWith(unfinishedEnd);
    };

    // All is data up to the first place where a delimiter stands, or may stand once more has come. A boundary
    // holds no LF, so two attempts at it never overlap: the search is linear whatever a client sends.
    const QByteArrayView bytes = received->view();
    const auto mayBeDelimiter = [&](QByteArrayView rest) {
        return mayBeginWith(rest, m_separator) || mayBeginWith(rest, m_closingDelimiter) || endsTheBody(rest);
    };
    qsizetype end = bytes.indexOf('\r');
    while (end >= 0 && !mayBeDelimiter(bytes.sliced(end)))
        end = bytes.indexOf('\r', end + 1);
    m_hasFoundNoSpace = !m_part->m_data.append(received->take(end < 0 ? bytes.size() : end));
    if (m_hasFoundNoSpace)
        return Progress::Failed;

    const QByteArrayView rest = received->view();
    const QByteArrayView delimiter = endsTheBody(rest)                     ? unfinishedEnd
                                     : rest.startsWith(m_closingDelimiter) ? m_closingDelimiter
                                                                           : m_separator;
    if (!rest.startsWith(delimiter))
        return Progress::Incomplete;
    received->take(delimiter.size());
    m_hasFoundNoSpace = !m_part->m_data.finish();
    if (m_hasFoundNoSpace)
        return Progress::Failed;
    m_parts.append(std::move(m_part));
    m_stage = delimiter == QByteArrayView(m_separator) ? Stage::Headers : Stage::End;
    return Progress::Complete;
}

} // namespace http_server_core_impl
