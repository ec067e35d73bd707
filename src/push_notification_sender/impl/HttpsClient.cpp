#include "push_notification_sender/impl/HttpsClient.h"

#include "network/NetworkToStringHelper.h"
#include "network/tls/CaCertificateLoader.h"

#include <QLoggingCategory>
#include <QNetworkAccessManager>
#include <QNetworkProxyFactory>
#include <QNetworkReply>
#include <QTimer>

namespace {

constexpr char NotSent[] = "the connection ended before the request was sent";
constexpr qint64 MaxAnswerSize = 64 * 1024;

// As many as an HTTP/2 connection usually has. More would only wait in Qt, with their time running.
constexpr qsizetype MaxStreams = 100;

// Qt would ask the system anew for each request, and wait for another thread to do that.
class RememberedSystemProxies : public QNetworkProxyFactory
{
public:
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override
    {
        QList<QNetworkProxy>& proxies = m_proxiesByHost[query.peerHostName()];
        if (proxies.isEmpty())
            proxies = systemProxyForQuery(query);
        return proxies;
    }

private:
    QHash<QString, QList<QNetworkProxy>> m_proxiesByHost;
};

// A request's body, which knows whether Qt has begun to send it. Before that, no service can have acted on
// the request.
class Body : public QIODevice
{
public:
    Body(const QByteArray& bytes, QObject* parent) : QIODevice(parent), m_bytes(bytes)
    {
        open(ReadOnly | Unbuffered);
    }

    qint64 size() const override { return m_bytes.size(); }
    bool hasBeenRead() const { return m_hasBeenRead; }

protected:
    qint64 readData(char* data, qint64 maxSize) override
    {
        m_hasBeenRead = true;
        const QByteArray part = m_bytes.mid(pos(), maxSize);
        std::ranges::copy(part, data);
        return part.size();
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    const QByteArray m_bytes;
    bool m_hasBeenRead = false;
};

// Qt tells a refused stream from one that broke down half-way by this text alone.
bool isRefused(const QNetworkReply* reply)
{
    return reply->error() == QNetworkReply::ProtocolFailure
           && reply->errorString() == "Server refused a stream";
}

// Whether the service has ended the connection without processing this request, sent or not.
bool isBeyondTheEnd(const QNetworkReply* reply)
{
    return reply->error() == QNetworkReply::ProtocolUnknownError
           || reply->error() == QNetworkReply::ContentReSendError;
}

// Not Qt's own error text, which quotes the address and with it the token of a device.
HttpsAnswer answerOf(QNetworkReply* reply, const QString& knownFailure)
{
    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (!knownFailure.isEmpty())
        return {status, {}, knownFailure};
    if (status >= 300)
        return {status, {}, "status " + QString::number(status)};
    if (reply->error() != QNetworkReply::NoError) {
        return {status,
                {},
                NetworkToStringHelper::name(reply->error()),
                isRefused(reply) || isBeyondTheEnd(reply)};
    }
    return {status, reply->readAll(), {}};
}

} // namespace

class HttpsClient::Connection : public QNetworkAccessManager
{
public:
    explicit Connection(QObject* parent) : QNetworkAccessManager(parent)
    {
        setProxyFactory(new RememberedSystemProxies);
    }

    qsizetype m_underWayCount = 0;
    bool m_hasAnswered = false;
    bool m_takesMany = false; // it has answered lately, and refused nothing since
    bool m_isOver = false;
};

HttpsClient::HttpsClient(int timeoutMs, int patienceMs) : m_timeoutMs(timeoutMs)
{
    // Qt warns of each refused request, though it is sent again. The receivers tell of those that failed.
    QLoggingCategory::setFilterRules("qt.network.http2.warning=false");

    m_patience.setSingleShot(true);
    m_patience.setInterval(patienceMs);
    m_patience.callOnTimeout(this, &HttpsClient::onSilence);
}

bool HttpsClient::hasRoom() const
{
    return !m_connection || m_connection->m_underWayCount == 0
           || (m_connection->m_takesMany && m_connection->m_underWayCount < MaxStreams);
}

void HttpsClient::send(const HttpsRequest& request, const Receiver& receiver)
{
    if (request.m_head.url().scheme() != "https") {
        QTimer::singleShot(0, this, [receiver] { receiver({0, {}, "not an https address"}); });
        return;
    }
    if (!m_connection)
        m_connection = new Connection(this);
    if (m_connection->m_underWayCount++ == 0)
        m_patience.start();
    ++m_underWayCount;
    CaCertificateLoader::afterLoading(
        this, [=, this, connection = m_connection] { start(connection, request, receiver); });
}

void HttpsClient::start(Connection* connection, HttpsRequest request, const Receiver& receiver)
{
    request.m_head.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                                QNetworkRequest::ManualRedirectPolicy);
    auto* body = request.m_body.isEmpty() ? nullptr : new Body(request.m_body, connection);
    QNetworkReply* reply = body ? connection->post(request.m_head, body) : connection->get(request.m_head);
    if (body)
        body->setParent(reply);

    const auto failure = std::make_shared<QString>();
    const auto giveUp = [reply, failure](const QString& reason) {
        *failure = reason;
        reply->abort();
    };
    // Qt's transfer timeout would begin anew with every byte.
    QTimer::singleShot(m_timeoutMs, Qt::PreciseTimer, reply, [=, this] {
        leave(connection);
        giveUp("no answer in time");
    });
    // When the service has announced the end of a connection, Qt drops later requests without a word.
    connect(this, &HttpsClient::unsentRecalled, reply, [=](const QNetworkAccessManager* from) {
        if (from == connection && body && !body->hasBeenRead())
            giveUp(NotSent);
    });
    connect(reply, &QNetworkReply::readyRead, this, [reply, giveUp] {
        if (reply->bytesAvailable() > MaxAnswerSize)
            giveUp("the answer is too long");
    });
    connect(reply, &QNetworkReply::sslErrors, this, [failure](const QList<QSslError>& errors) {
        *failure = NetworkToStringHelper::toString(errors);
    });
    connect(reply, &QNetworkReply::finished, this, [=, this] {
        reply->disconnect(this);
        reply->deleteLater();
        HttpsAnswer answer = answerOf(reply, *failure);
        answer.m_isUnprocessed |= *failure == NotSent;
        --m_underWayCount;
        --connection->m_underWayCount;
        if (isRefused(reply))
            connection->m_takesMany = false;
        else if (answer.m_status == 0)
            leave(connection);
        else
            onAnswer(connection, answer.m_status);
        deleteIfUnused(connection);
        receiver(answer);
    });
}

void HttpsClient::onAnswer(Connection* connection, int status)
{
    m_patience.start();
    connection->m_hasAnswered = true;
    if (status != 401 && status != 403) // after these the service still does not know who is there
        connection->m_takesMany = true;

    // A connection that has answered late is better than a newer one that has yet to answer.
    if (!connection->m_isOver && !(m_connection && m_connection->m_hasAnswered))
        deleteIfUnused(std::exchange(m_connection, connection));
}

void HttpsClient::onSilence()
{
    if (!m_connection)
        return;
    m_connection->m_takesMany = false;
    if (m_connection->m_underWayCount == 0)
        return;
    if (m_connection->m_hasAnswered) // a new one may still be coming about
        emit unsentRecalled(m_connection);
    m_connection = nullptr; // until it answers after all
    emit roomMade();
}

void HttpsClient::leave(Connection* connection)
{
    if (std::exchange(connection->m_isOver, true))
        return;
    if (m_connection == connection)
        m_connection = nullptr;
    emit unsentRecalled(connection);
}

void HttpsClient::deleteIfUnused(Connection* connection)
{
    if (connection && connection != m_connection && connection->m_underWayCount == 0)
        connection->deleteLater();
}
