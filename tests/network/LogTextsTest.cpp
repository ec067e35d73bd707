#include "network/NetworkMessageStatistician.h"
#include "network/NetworkToStringHelper.h"
#include "network/NetworkUtil.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using namespace testing;
using namespace NetworkToStringHelper;
using client_server_protocol::NetworkMessageType;

namespace {

class DeniedReply : public QNetworkReply
{
public:
    DeniedReply()
    {
        setRequest(QNetworkRequest(QUrl("https://me:secret@push.example/a")));
        setError(ContentAccessDenied, "Denied");
    }

    void abort() override {}
    qint64 readData(char*, qint64) override { return -1; }
};

TEST(NetworkToStringHelper, namesValuesAndObjects)
{
    const DeniedReply reply;
    const QString replyText = "QNetworkReply[request=QNetworkRequest[url=https://me@push.example/a], "
                              "error=ContentAccessDenied, errorString=Denied]";
    const std::pair<QString, QString> cases[] = {
        {name(QNetworkReply::NetworkError(100)), "100"},
        {name(QAbstractSocket::UnknownSocketError), "QAbstractSocket::UnknownSocketError"},
        {name(QAbstractSocket::ClosingState), "QAbstractSocket::ClosingState"},
        {name(QSslError::OcspSigRequred), "OcspSigRequred"},
        {name(QNetworkProxy::ProxyType(6)), "6"},
        {name(QNetworkInformation::Reachability::Online), "QNetworkInformation::Reachability::Online"},
        {name(QNetworkInformation::Reachability(7)), ""},
        {shortName(QAbstractSocket::ConnectionRefusedError), "ConnectionRefusedError"},
        {shortName(QAbstractSocket::SocketError(23)), "23"},
        {description(QAbstractSocket::TemporaryError),
         "A temporary error occurred (e.g., operation would block and socket is non-blocking)."},
        {description(QAbstractSocket::SocketError(23)), "23"},
        {toString(QList<QSslError>()), "{}"},
        {toString(QList{QSslError(), QSslError()}),
         "{QSslError[error=NoError, errorString=No error], QSslError[error=NoError, errorString=No error]}"},
        {toString(QNetworkProxy(QNetworkProxy::HttpProxy, "proxy", 80, "me", "secret")),
         "QNetworkProxy[type=HttpProxy, hostName=proxy, port=80, user=me, password=******]"},
        {toString(QNetworkProxy(QNetworkProxy::NoProxy)),
         "QNetworkProxy[type=NoProxy, hostName=, port=0, user=, password=]"},
        {toNetworkErrorString(nullptr), "nullptr"},
        {toNetworkErrorString(&reply), "NETWORK_ERROR: " + replyText},
        {toNetworkErrorString("Push", &reply),
         "NETWORK_ERROR: Push; Denied; ContentAccessDenied; " + replyText},
    };
    for (const auto& [actual, expected] : cases)
        EXPECT_EQ(actual, expected);
}

TEST(NetworkUtil, numbersRequestsInSixteenBits)
{
    QNetworkRequest request(QUrl("https://push.example"));
    NetworkUtil::setNetworkRequestId(&request);
    EXPECT_EQ(toString(request), "QNetworkRequest[id=1, url=https://push.example]");

    for (int i = 0; i < 65'535; ++i)
        NetworkUtil::setNetworkRequestId(&request);
    EXPECT_EQ(toString(request), "QNetworkRequest[id=0, url=https://push.example]");
}

TEST(NetworkMessageStatistician, sumsUpByTypeAndWarnsOfASlowMessage)
{
    LogCapture log;
    NetworkMessageStatistician statistician;

    statistician.onProcessingFinished(NetworkMessageType::NudgeEvent);
    for (int i = 0; i < 3; ++i)
        statistician.record(NetworkMessageType::TcpPingRequest, 600'000);
    statistician.record(NetworkMessageType::LoginRequest, 50'999'999);
    statistician.record(NetworkMessageType::LoginRequest, 51'000'000);
    statistician.dump();
    statistician.dump();

    EXPECT_THAT(
        log.take(),
        ElementsAre("51 milliseconds by processing: \"LoginRequest\"",
                    "\"NetworkMessageStatistician[LoginRequest:2:101, TcpPingRequest:3:1, NudgeEvent:1:0]\"",
                    "\"NetworkMessageStatistician[]\""));
}

} // namespace
