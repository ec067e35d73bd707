// Cuts the bytes of one connection into requests. Anybody may be sending: memory grows only with what has
// arrived, and within the limits.
//
//     reader.append(socket->readAll());
//     if (reader.readHead() == Progress::Complete) {
//         request = reader.takeRequest();
//         if (reader.readBody() == Progress::Complete)     // or discardBody
//             serve(request);
//     }                                                    // and then the next head
#pragma once

#include "http_server_core/HttpRequest.h"
#include "http_server_core/impl/MultipartReader.h"

namespace http_server_core_impl {

class HttpRequestStreamReader
{
public:
    // The socket is only passed on to the requests.
    HttpRequestStreamReader(QTcpSocket* socket, const HttpLimits& limits,
                            std::shared_ptr<SpoolMemory> memory);

    void append(const QByteArray& bytes) { m_received.append(bytes); }

    // Complete when the headers are there. The caller then takes the request, and keeps it alive while he
    // reads its body.
    Progress readHead();
    std::unique_ptr<HttpRequest> takeRequest() { return std::move(m_request); }

    // After a failure the body tells whether it has found no space. If so, the rest can still be discarded.
    Progress readBody();

    // In place of reading it, or what is left of it. Never complete if nobody can know where it ends.
    Progress discardBody();

    // Whether the client waits for "100 Continue" before he sends the body. He is told once.
    bool takeExpectation() { return std::exchange(m_isContinueExpected, false); }

    bool hasUnreadBytes() const { return !m_received.isEmpty(); }
    bool isBetweenRequests() const { return m_stage == Stage::RequestLine && !hasUnreadBytes(); }

    // Whether nothing more of the last request will come.
    bool isBodyOver() const { return m_stage != Stage::Body && !m_isFramingDoubtful; }

    // Whether all proxies see the end of the last request where this reader does. If not, what follows may
    // have been planted in its body, and must not be read as a request.
    bool isEndOfRequestCertain() const
    {
        const bool isLengthKnown = m_contentLength >= 0 && !m_isContinueExpected;
        return !m_isFramingDoubtful && (m_stage != Stage::Body || isLengthKnown);
    }

private:
    enum class Stage { RequestLine, Headers, Body };

    Progress readRequestLine();
    Progress readHeaders();
    [[nodiscard]] bool chooseBody(const HttpHeaders& headers);
    Progress readPlainBody();
    void finishBody();

    QTcpSocket* const m_socket;
    const HttpLimits m_limits;
    const std::shared_ptr<SpoolMemory> m_memory;
    ReceivedBytes m_received;

    Stage m_stage = Stage::RequestLine;
    HttpRequestMethod m_method;
    QString m_target;
    bool m_isVersion11 = false;
    HeaderBlockReader m_headerReader;
    bool m_isFramingDoubtful = false;
    bool m_isContinueExpected = false;

    std::unique_ptr<HttpRequest> m_request;
    HttpRequestBody* m_body = nullptr;
    qint64 m_contentLength = -1;
    qint64 m_expectedBodySize = 0; // of one that is no form
    qint64 m_bodyBytesRead = 0;
    std::unique_ptr<MultipartReader> m_multipartReader;
};

} // namespace http_server_core_impl
