#include "push_notification_sender/impl/HttpsClient.h"

#include "network/NetworkToStringHelper.h"
#include "network/tls/CaCertificateLoader.h"

#include <QNetworkAccessManager>
#include <QNetworkProxyFactory>
#include <QNetworkReply>
#include <QTimer>

namespace {

constexpr qint64 MaxAnswerSize = 64 * 1024;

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

// Not Qt's own error text, which quotes the address and with it the token of a device.
HttpsAnswer answerOf(QNetworkReply* reply, const QString& knownFailure)
{
    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (!knownFailure.isEmpty())
        return {status, {}, knownFailure};
    if (status >= 300)
        return {status, {}, "status " + QString::number(status)};
    if (reply->error() != QNetworkReply::NoError)
        return {status, {}, NetworkToStringHelper::name(reply->error())};
    return {status, reply->readAll(), {}};
}

} // namespace

void HttpsClient::send(const HttpsRequest& request, const Receiver& receiver)
{
    if (request.m_head.url().scheme() != "https") {
        QTimer::singleShot(0, this, [receiver] { receiver({0, {}, "not an https address"}); });
        return;
    }
    CaCertificateLoader::afterLoading(this, [=, this] { start(request, receiver); });
}

void HttpsClient::start(HttpsRequest request, const Receiver& receiver)
{
    if (!m_manager) {
        m_manager = new QNetworkAccessManager(this);
        m_manager->setProxyFactory(new RememberedSystemProxies);
    }

    request.m_head.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                                QNetworkRequest::ManualRedirectPolicy);
    QNetworkReply* reply = request.m_body.isEmpty() ? m_manager->get(request.m_head)
                                                    : m_manager->post(request.m_head, request.m_body);

    const auto failure = std::make_shared<QString>();
    const auto giveUp = [reply, failure](const QString& reason) {
        *failure = reason;
        reply->abort();
    };
    // Qt's transfer timeout would begin anew with every byte.
    QTimer::singleShot(m_timeoutMs, Qt::PreciseTimer, reply, [this, reply, giveUp] {
        retire(reply->manager());
        giveUp("no answer in time");
    });
    connect(reply, &QNetworkReply::readyRead, this, [reply, giveUp] {
        if (reply->bytesAvailable() > MaxAnswerSize)
            giveUp("the answer is too long");
    });
    connect(reply, &QNetworkReply::sslErrors, this, [failure](const QList<QSslError>& errors) {
        *failure = NetworkToStringHelper::toString(errors);
    });
    connect(reply, &QNetworkReply::finished, this, [this, reply, failure, receiver] {
        reply->disconnect(this);
        reply->deleteLater();
        receiver(answerOf(reply, *failure));
    });
}

// A manager would go on using a connection that has fallen silent. Later requests get a new one, and this one
// goes when the time of its own is surely over.
void HttpsClient::retire(QNetworkAccessManager* manager)
{
    if (manager != m_manager)
        return;
    m_manager = nullptr;
    QTimer::singleShot(2 * m_timeoutMs, manager, &QObject::deleteLater);
}
