#include "push_notification_sender/impl/HttpsClient.h"

#include "network/NetworkToStringHelper.h"
#include "network/tls/CaCertificateLoader.h"

#include <QNetworkAccessManager>
#include <QNetworkProxyFactory>
#include <QNetworkReply>
#include <QTimer>

namespace {

constexpr qint64 MaxAnswerSize = 64 * 1024;

class SystemProxies : public QNetworkProxyFactory
{
public:
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override
    {
        return systemProxyForQuery(query);
    }
};

// Not Qt's own error text, which quotes the address.
HttpsAnswer answerOf(QNetworkReply* reply, const QString& knownFailure)
{
    HttpsAnswer answer{reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(), {}, knownFailure};
    answer.m_isOutage = answer.m_status == 0 || answer.m_status >= 500;
    if (answer.m_failure.isEmpty() && answer.m_status >= 300)
        answer.m_failure = "status " + QString::number(answer.m_status);
    else if (answer.m_failure.isEmpty() && reply->error() != QNetworkReply::NoError)
        answer.m_failure = NetworkToStringHelper::name(reply->error());
    else
        answer.m_body = reply->readAll();
    return answer;
}

void start(QNetworkAccessManager* manager, HttpsRequest request, int timeoutMs, const HttpsReceiver& receiver)
{
    request.m_head.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                                QNetworkRequest::ManualRedirectPolicy);
    QNetworkReply* reply = request.m_body.isEmpty() ? manager->get(request.m_head)
                                                    : manager->post(request.m_head, request.m_body);

    const auto failure = std::make_shared<QString>();
    const auto giveUp = [reply, failure](const QString& reason) {
        *failure = reason;
        reply->abort();
    };
    // Qt's transfer timeout would begin anew with every byte.
    QTimer::singleShot(timeoutMs, reply, [=] { giveUp("no answer in time"); });
    QObject::connect(reply, &QNetworkReply::readyRead, manager, [reply, giveUp] {
        if (reply->bytesAvailable() > MaxAnswerSize)
            giveUp("the answer is too long");
    });
    QObject::connect(reply, &QNetworkReply::sslErrors, manager, [failure](const QList<QSslError>& errors) {
        *failure = NetworkToStringHelper::toString(errors);
    });
    QObject::connect(reply, &QNetworkReply::finished, manager, [=] {
        reply->disconnect(manager);
        manager->deleteLater();
        receiver(answerOf(reply, *failure));
    });
}

} // namespace

// A kept connection may have ended meanwhile, and Qt then drops a request without a word.
void HttpsClient::send(const HttpsRequest& request, const HttpsReceiver& receiver)
{
    if (request.m_head.url().scheme() != "https") {
        QTimer::singleShot(0, this, [receiver] { receiver({0, {}, "not an https address"}); });
        return;
    }
    auto* manager = new QNetworkAccessManager(this);
    manager->setProxyFactory(new SystemProxies);
    CaCertificateLoader::afterLoading(
        manager, [=, timeoutMs = m_timeoutMs] { start(manager, request, timeoutMs, receiver); });
}
