// Cuts the bytes of one connection into requests. Anybody may be sending: memory grows only with what has
// arrived, and within the limits.
//
//     reader.append(socket->readAll());
//     if (reader.read() == Progress::Complete)     // the call after it begins the next request
//         serve(reader.takeRequest());
#pragma once

#include "http_server_core/HttpRequest.h"
#include "http_server_core/impl/MultipartReader.h"

namespace http_server_core_impl {

class HttpRequestStreamReader
{
public:
    // The socket is only passed on to the requests.
    HttpRequestStreamReader(QTcpSocket* socket, const HttpLimits& limits, BodyMemory* bodyMemory);

    void append(const QByteArray& bytes) { m_received.append(bytes); }
    Progress read();

    // There once its headers are read. Whoever takes it before it is complete keeps it alive while he reads
    // on.
    std::unique_ptr<HttpRequest> takeRequest() { return std::move(m_request); }

    bool hasUnreadBytes() const { return !m_received.isEmpty(); }
    bool isReadingBody() const { return m_stage == Stage::Body; }
    bool isBetweenRequests() const { return m_stage == Stage::RequestLine && !hasUnreadBytes(); }

    // Whether the last request is complete and no proxy could see its end elsewhere. If not, what follows may
    // have been planted in its body, and must not be read as a request.
    bool isEndOfRequestCertain() const { return m_stage == Stage::RequestLine && !m_isFramingDoubtful; }

private:
    enum class Stage { RequestLine, Headers, Body };

    Progress readRequestLine();
    Progress readHeaders();
    [[nodiscard]] bool chooseBody(const HttpHeaders& headers);
    Progress readBody();
    Progress readBodyIntoMemory();

    QTcpSocket* const m_socket;
    const HttpLimits m_limits;
    BodyMemory* const m_bodyMemory;
    ReceivedBytes m_received;

    Stage m_stage = Stage::RequestLine;
    HttpRequestMethod m_method;
    QString m_target;
    HeaderBlockReader m_headerReader;
    bool m_isFramingDoubtful = false;

    std::unique_ptr<HttpRequest> m_request;
    HttpRequestBody* m_body = nullptr;
    qint64 m_contentLength = -1;
    qint64 m_expectedBodySize = 0; // of one that is read into memory
    qint64 m_bodyBytesRead = 0;
    std::unique_ptr<MultipartReader> m_multipartReader;
};

} // namespace http_server_core_impl
