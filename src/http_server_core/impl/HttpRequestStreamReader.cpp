#include "http_server_core/impl/HttpRequestStreamReader.h"

namespace http_server_core_impl {

namespace {

// Whether another reader could take these headers to announce another length than this one does.
bool isLengthAmbiguous(const HttpHeaders& headers)
{
    const auto isDigit = [](QChar unit) { return unit >= u'0' && unit <= u'9'; };
    int lengthCount = 0;
    for (const HttpHeader& header : headers.all()) {
        const QStringView name = QStringView(header.name()).trimmed();
        if (name.compare(u"Transfer-Encoding", Qt::CaseInsensitive) == 0)
            return true;
        if (name.compare(u"Content-Length", Qt::CaseInsensitive) != 0)
            continue;
        const QStringView digits = QStringView(header.value()).trimmed();
        if (++lengthCount > 1 || headers.contentLength() < 0 || !std::ranges::all_of(digits, isDigit))
            return true;
    }
    return false;
}

} // namespace

HttpRequestStreamReader::HttpRequestStreamReader(QTcpSocket* socket, const HttpLimits& limits,
                                                 std::shared_ptr<SpoolMemory> memory)
    : m_socket(socket),
      m_limits(limits),
      m_memory(std::move(memory))
{
}

Progress HttpRequestStreamReader::readHead()
{
    Progress progress = Progress::Complete;
    if (m_stage == Stage::RequestLine)
        progress = readRequestLine();
    if (progress == Progress::Complete)
        progress = readHeaders();
    m_received.releaseIfEmpty();
    return progress;
}

Progress HttpRequestStreamReader::readRequestLine()
{
    QByteArrayView line;
    if (const Progress progress = m_received.takeLine(HttpLimits::MaxHeadSize, &line);
        progress != Progress::Complete)
        return progress;
    if (line.size() < 3)
        return Progress::Failed;

    // Method, target and version. The version tells only who knows of "100 Continue".
    const QByteArrayView fields = line.chopped(2);
    const qsizetype firstBlank = fields.indexOf(' ');
    const qsizetype lastBlank = fields.lastIndexOf(' ');
    if (fields.count(' ') != 2
        || !HttpRequestMethod::fromName(QLatin1StringView(fields.first(firstBlank)), &m_method))
        return Progress::Failed;

    m_target = QString::fromUtf8(fields.first(lastBlank).sliced(firstBlank + 1));
    m_isVersion11 = fields.sliced(lastBlank + 1) == "HTTP/1.1";
    m_isFramingDoubtful = !hasRegularLineEnd(line);
    m_stage = Stage::Headers;
    return Progress::Complete;
}

Progress HttpRequestStreamReader::readHeaders()
{
    if (const Progress progress = m_headerReader.read(&m_received); progress != Progress::Complete)
        return progress;

    HeaderBlockReader block = std::exchange(m_headerReader, {});
    m_request = std::make_unique<HttpRequest>(m_socket, m_method, std::exchange(m_target, {}),
                                              block.takeHeaders(), m_memory);
    m_body = m_request->body();
    if (block.hasIrregularLine() || isLengthAmbiguous(m_request->headers()))
        m_isFramingDoubtful = true;
    m_stage = Stage::Body;
    if (!chooseBody(m_request->headers()))
        return Progress::Failed;
    if (!m_multipartReader && m_expectedBodySize == 0)
        finishBody();
    m_isContinueExpected =
        m_stage == Stage::Body && m_isVersion11
        && m_request->headers().headerValue(u"Expect").compare(u"100-continue", Qt::CaseInsensitive) == 0;
    return Progress::Complete;
}

bool HttpRequestStreamReader::chooseBody(const HttpHeaders& headers)
{
    m_contentLength = headers.contentLength();
    m_expectedBodySize = 0;
    m_bodyBytesRead = 0;
    m_multipartReader = nullptr;
    if (!m_method.canHaveBody() || m_contentLength == 0)
        return true;
    if (headers.isMultipart()) {
        m_multipartReader =
            std::make_unique<MultipartReader>(headers.multipartBoundary(), m_limits, m_body->m_memory);
        return true;
    }
    // Many libraries send a type with every request, also where there is no body.
    if (m_contentLength == -1)
        return headers.contentType().isEmpty() || !m_isFramingDoubtful;
    m_expectedBodySize = m_contentLength;
    return m_contentLength >= 0 && m_contentLength <= m_limits.m_maxBodySize;
}

Progress HttpRequestStreamReader::readBody()
{
    if (m_stage != Stage::Body)
        return Progress::Complete;

    const qsizetype sizeBefore = m_received.view().size();
    const qint64 bytesToCome = m_contentLength < 0 ? MultipartReader::NothingAnnounced
                                                   : m_contentLength - m_bodyBytesRead - sizeBefore;
    const Progress progress =
        m_multipartReader ? m_multipartReader->read(&m_received, bytesToCome) : readPlainBody();
    m_bodyBytesRead += sizeBefore - m_received.view().size();
    if (m_contentLength != -1 && m_bodyBytesRead > m_contentLength)
        m_isFramingDoubtful = true;

    if (progress == Progress::Complete)
        finishBody();
    else if (m_multipartReader && m_multipartReader->hasFoundNoSpace())
        m_body->m_hasFoundNoSpace = true;
    m_received.releaseIfEmpty();
    return progress;
}

void HttpRequestStreamReader::finishBody()
{
    if (m_contentLength > m_bodyBytesRead)
        m_isFramingDoubtful = true;
    if (m_multipartReader)
        m_body->m_parts = std::exchange(m_multipartReader, nullptr)->parts();
    m_body->m_isComplete = true;
    m_stage = Stage::RequestLine;
}

Progress HttpRequestStreamReader::discardBody()
{
    m_multipartReader = nullptr;
    if (!isEndOfRequestCertain()) {
        m_received = {};
        return Progress::Incomplete;
    }
    if (m_stage == Stage::Body) {
        const qint64 missing = m_contentLength - m_bodyBytesRead;
        m_bodyBytesRead += m_received.take(std::min<qint64>(missing, m_received.view().size())).size();
        m_received.releaseIfEmpty();
        if (m_bodyBytesRead < m_contentLength)
            return Progress::Incomplete;
        m_stage = Stage::RequestLine;
    }
    return Progress::Complete;
}

Progress HttpRequestStreamReader::readPlainBody()
{
    const qint64 missing = m_expectedBodySize - m_bodyBytesRead;
    const QByteArrayView bytes = m_received.take(std::min<qint64>(missing, m_received.view().size()));
    const bool isLast = bytes.size() == missing;
    m_body->m_hasFoundNoSpace = !m_body->m_bytes->append(bytes) || (isLast && !m_body->m_bytes->finish());
    if (m_body->m_hasFoundNoSpace)
        return Progress::Failed;
    return isLast ? Progress::Complete : Progress::Incomplete;
}

} // namespace http_server_core_impl
