#include "push_notification_sender/impl/Http2Connection.h"

#include "network/NetworkToStringHelper.h"
#include "network/tls/CaCertificateLoader.h"

#include <QDeadlineTimer>
#include <QNetworkProxyFactory>
#include <QSslConfiguration>

#include <nghttp2/nghttp2.h>

namespace {

constexpr int HttpsPort = 443;

// Routers on the way forget a silent connection, which would cost the next request.
constexpr int MaxIdleMs = 120'000;

nghttp2_nv field(const QByteArray& name, const QByteArray& value)
{
    const auto bytes = [](const QByteArray& text) {
        return reinterpret_cast<uint8_t*>(const_cast<char*>(text.constData())); // which it copies
    };
    return {bytes(name), bytes(value), size_t(name.size()), size_t(value.size()), NGHTTP2_NV_FLAG_NONE};
}

using Headers = QList<std::pair<QByteArray, QByteArray>>;

Headers headersOf(const HttpsRequest& request)
{
    Headers headers{{"content-length", QByteArray::number(request.m_body.size())}};
    for (const QByteArray& name : request.m_head.rawHeaderList())
        headers.append({name.toLower(), request.m_head.rawHeader(name)});
    return headers;
}

} // namespace

struct Http2Connection::Exchange
{
    HttpsRequest m_request;
    HttpsReceiver m_receiver;
    QDeadlineTimer m_deadline;
    int m_streamId = 0; // none before the connection has come about
    qsizetype m_sentSize = 0;
    int m_status = 0;
};

// None of these calls back to a receiver, who might want to send the next request.
struct Http2Connection::Callbacks
{
    static Exchange* exchangeOf(nghttp2_session* session, int32_t streamId)
    {
        return static_cast<Exchange*>(nghttp2_session_get_stream_user_data(session, streamId));
    }

    static ssize_t readBody(nghttp2_session* session, int32_t streamId, uint8_t* buffer, size_t maxSize,
                            uint32_t* flags, nghttp2_data_source*, void*)
    {
        Exchange* exchange = exchangeOf(session, streamId);
        if (!exchange)
            return NGHTTP2_ERR_TEMPORAL_CALLBACK_FAILURE;
        const QByteArray& body = exchange->m_request.m_body;
        const QByteArrayView part =
            QByteArrayView(body)
                .sliced(exchange->m_sentSize)
                .first(std::min(qsizetype(maxSize), body.size() - exchange->m_sentSize));
        std::ranges::copy(part, buffer);
        exchange->m_sentSize += part.size();
        if (exchange->m_sentSize == body.size())
            *flags |= NGHTTP2_DATA_FLAG_EOF;
        return part.size();
    }

    static int onHeader(nghttp2_session* session, const nghttp2_frame* frame, const uint8_t* name,
                        size_t nameSize, const uint8_t* value, size_t valueSize, uint8_t, void*)
    {
        Exchange* exchange = exchangeOf(session, frame->hd.stream_id);
        if (exchange && QByteArrayView(name, nameSize) == ":status")
            exchange->m_status = QByteArrayView(value, valueSize).toInt();
        return 0;
    }

    // The library also closes the streams beyond a GOAWAY as refused, whatever the reason of that was.
    static int onStreamClosed(nghttp2_session* session, int32_t streamId, uint32_t errorCode,
                              void* connection)
    {
        if (Exchange* exchange = exchangeOf(session, streamId)) {
            const QString failure =
                errorCode == NGHTTP2_NO_ERROR ? QString() : nghttp2_http2_strerror(errorCode);
            static_cast<Http2Connection*>(connection)
                ->finish(exchange, failure, errorCode == NGHTTP2_REFUSED_STREAM);
        }
        return 0;
    }
};

Http2Connection::Http2Connection(const QUrl& url, QAbstractSocket::NetworkLayerProtocol protocol,
                                 int timeoutMs, QObject* parent)
    : QObject(parent),
      m_timeoutMs(timeoutMs)
{
    nghttp2_session_callbacks* callbacks = nullptr;
    nghttp2_session_callbacks_new(&callbacks);
    nghttp2_session_callbacks_set_on_header_callback(callbacks, Callbacks::onHeader);
    nghttp2_session_callbacks_set_on_stream_close_callback(callbacks, Callbacks::onStreamClosed);
    nghttp2_session_client_new(&m_session, callbacks, this);
    nghttp2_session_callbacks_del(callbacks);

    connect(&m_socket, &QSslSocket::encrypted, this, &Http2Connection::onEncrypted);
    connect(&m_socket, &QSslSocket::readyRead, this, &Http2Connection::receive);
    connect(&m_socket, &QSslSocket::sslErrors, this, [this](const QList<QSslError>& errors) {
        m_tlsFailure = NetworkToStringHelper::toString(errors);
    });
    connect(&m_socket, &QSslSocket::errorOccurred, this, [this](QAbstractSocket::SocketError error) {
        if (m_socket.bytesAvailable() > 0)
            receive(); // the last answers
        end(m_tlsFailure.isEmpty() ? NetworkToStringHelper::shortName(error) : m_tlsFailure);
    });
    m_idleTimer.setSingleShot(true);
    m_idleTimer.setInterval(MaxIdleMs);
    m_idleTimer.callOnTimeout(this, &Http2Connection::closing);
    m_deadlineTimer.setSingleShot(true);
    m_deadlineTimer.callOnTimeout(this, &Http2Connection::giveUpLateExchanges);

    // Later, since a socket can fail within the call, when nobody has heard of this connection yet.
    const auto connectLater = [=, this] { connectTo(url, protocol); };
    QTimer::singleShot(0, this, [=, this] { CaCertificateLoader::afterLoading(this, connectLater); });
}

Http2Connection::~Http2Connection()
{
    m_socket.disconnect(this);
    nghttp2_session_del(m_session);
}

qsizetype Http2Connection::maxUnderWay() const
{
    return nghttp2_session_get_remote_settings(m_session, NGHTTP2_SETTINGS_MAX_CONCURRENT_STREAMS);
}

void Http2Connection::connectTo(const QUrl& url, QAbstractSocket::NetworkLayerProtocol protocol)
{
    QSslConfiguration tls = QSslConfiguration::defaultConfiguration();
    tls.setAllowedNextProtocols(
        {QSslConfiguration::ALPNProtocolHTTP2, QSslConfiguration::NextProtocolHttp1_1});
    m_socket.setSslConfiguration(tls);
    m_socket.setProxy(QNetworkProxyFactory::systemProxyForQuery(QNetworkProxyQuery(url)).value(0));
    m_socket.connectToHostEncrypted(url.host(), quint16(url.port(HttpsPort)), QIODevice::ReadWrite, protocol);
}

void Http2Connection::onEncrypted()
{
    m_hasComeAbout = true;
    m_isHttp2 = m_socket.sslConfiguration().nextNegotiatedProtocol() == QSslConfiguration::ALPNProtocolHTTP2;
    if (!m_isHttp2) {
        if (!m_exchanges.empty())
            sendAsHttp1(&m_exchanges.front());
        return;
    }
    m_socket.setSocketOption(QAbstractSocket::LowDelayOption, 1);
    const nghttp2_settings_entry noServerPush{NGHTTP2_SETTINGS_ENABLE_PUSH, 0};
    nghttp2_submit_settings(m_session, NGHTTP2_FLAG_NONE, &noServerPush, 1);
    for (Exchange& exchange : m_exchanges)
        submit(&exchange);
    flush();
}

void Http2Connection::send(const HttpsRequest& request, const HttpsReceiver& receiver)
{
    ++m_underWayCount;
    m_idleTimer.stop();
    m_exchanges.push_back({request, receiver, QDeadlineTimer(m_timeoutMs)});
    if (!m_deadlineTimer.isActive())
        m_deadlineTimer.start(m_timeoutMs);
    if (m_hasComeAbout) {
        submit(&m_exchanges.back());
        flush();
    }
}

void Http2Connection::submit(Exchange* exchange)
{
    const QUrl url = exchange->m_request.m_head.url();
    Headers headers{{":method", "POST"},
                    {":scheme", "https"},
                    {":authority", url.authority(QUrl::FullyEncoded).toLatin1()},
                    {":path", url.path(QUrl::FullyEncoded).toLatin1()}};
    headers += headersOf(exchange->m_request);

    std::vector<nghttp2_nv> fields;
    for (const auto& [name, value] : headers)
        fields.push_back(field(name, value));
    const nghttp2_data_provider body{{}, Callbacks::readBody};
    exchange->m_streamId =
        nghttp2_submit_request(m_session, nullptr, fields.data(), fields.size(), &body, exchange);
}

// Proxies that read along often know nothing newer. The connection takes one request, and then makes way.
void Http2Connection::sendAsHttp1(Exchange* exchange)
{
    const QUrl url = exchange->m_request.m_head.url();
    m_socket.write("POST " + url.path(QUrl::FullyEncoded).toLatin1() + " HTTP/1.1\r\nhost: "
                   + url.authority(QUrl::FullyEncoded).toLatin1() + "\r\nconnection: close\r\n");
    for (const auto& [name, value] : headersOf(exchange->m_request))
        m_socket.write(name + ": " + value + "\r\n");
    m_socket.write("\r\n" + exchange->m_request.m_body);
    exchange->m_streamId = 1;
    emit closing();
}

void Http2Connection::flush()
{
    const uint8_t* bytes = nullptr;
    for (ssize_t size; (size = nghttp2_session_mem_send(m_session, &bytes)) > 0;)
        m_socket.write(reinterpret_cast<const char*>(bytes), size);
}

void Http2Connection::receive()
{
    if (!m_isHttp2) {
        if (m_socket.canReadLine() && !m_exchanges.empty()) {
            m_exchanges.front().m_status = m_socket.readLine().mid(strlen("HTTP/1.1 "), 3).toInt();
            finish(&m_exchanges.front(), {}, false);
        }
        return;
    }
    const QByteArray bytes = m_socket.readAll();
    const ssize_t taken = nghttp2_session_mem_recv(
        m_session, reinterpret_cast<const uint8_t*>(bytes.constData()), size_t(bytes.size()));
    if (taken < 0)
        return end(nghttp2_strerror(int(taken)));
    flush();
    if (!nghttp2_session_check_request_allowed(m_session))
        emit closing();
}

void Http2Connection::finish(Exchange* exchange, const QString& failure, bool isUnprocessed)
{
    HttpsAnswer answer{exchange->m_status, {}, failure, isUnprocessed, !m_hasComeAbout};
    if (failure.isEmpty() && answer.m_status / 100 != 2)
        answer.m_failure = "status " + QString::number(answer.m_status);
    QTimer::singleShot(0, this, [this, answer, receiver = exchange->m_receiver] {
        if (--m_underWayCount == 0)
            m_idleTimer.start();
        receiver(answer);
    });
    m_exchanges.remove_if([exchange](const Exchange& other) { return &other == exchange; });
}

// They lie in the order in which they were begun.
void Http2Connection::giveUpLateExchanges()
{
    while (!m_exchanges.empty() && m_exchanges.front().m_deadline.hasExpired()) {
        Exchange& late = m_exchanges.front();
        if (m_isHttp2 && late.m_streamId > 0) {
            nghttp2_session_set_stream_user_data(m_session, late.m_streamId, nullptr);
            nghttp2_submit_rst_stream(m_session, NGHTTP2_FLAG_NONE, late.m_streamId, NGHTTP2_CANCEL);
        }
        late.m_status = 0;
        finish(&late, "no answer in time", late.m_streamId == 0);
    }
    if (m_isHttp2)
        flush();
    if (!m_exchanges.empty())
        m_deadlineTimer.start(int(m_exchanges.front().m_deadline.remainingTime()));
}

void Http2Connection::end(const QString& reason)
{
    m_socket.disconnect(this); // what still comes would be for exchanges that are gone
    while (!m_exchanges.empty())
        finish(&m_exchanges.front(), reason, m_exchanges.front().m_streamId == 0);
    emit closing();
}
