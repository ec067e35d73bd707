#include "server_control/TarnelServerControlExecutor.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/client/TestCertificate.h"

#include <QSslServer>

using namespace testing;

namespace {

struct ControlConnection : Test
{
    void listen(QSslServer* server) const
    {
        QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
        configuration.setLocalCertificate(certificate.toSslCertificate().certificate());
        configuration.setPrivateKey(certificate.toSslCertificate().privateKey());
        configuration.setPeerVerifyMode(QSslSocket::VerifyNone);
        server->setSslConfiguration(configuration);
        ASSERT_TRUE(server->listen(QHostAddress::LocalHost));
    }

    void startFor(const QTcpServer& server, int attemptMs = 60'000)
    {
        address = "127.0.0.1:" + QString::number(server.serverPort());
        executor.emplace(HostPort::fromHostPortString(address), ControlConnectionDelays{attemptMs, 10});
        executor->start();
        EXPECT_THAT(log.take(QtWarningMsg),
                    ElementsAre("Control server commands are not supported: " + address));
    }

    LogCapture log;
    const TestCertificate certificate = TestCertificate::forHosts({"127.0.0.1"});
    QString address;
    std::optional<TarnelServerControlExecutor> executor;
};

TEST_F(ControlConnection, standsSaysNothingAndComesBack)
{
    certificate.trustInThisProcess();
    QSslServer server;
    listen(&server);
    startFor(server);

    for (int round = 0; round < 2; ++round) {
        ASSERT_TRUE(waitUntil([&] {
            return server.hasPendingConnections()
                   && log.contains("Connected to the control server " + address);
        }));
        log.take();
        QTcpSocket* socket = server.nextPendingConnection();
        socket->write(QByteArray(20'000'000, 'x')); // more than the buffers hold: it must be read
        socket->disconnectFromHost();
        ASSERT_TRUE(waitUntil([&] { return log.contains("Lost the connection to the control server"); }));
        EXPECT_EQ(socket->bytesAvailable(), 0);
    }
}

TEST_F(ControlConnection, isNotMadeToAStrangerWhoIsComplainedOfOnce)
{
    QSslServer server;
    listen(&server);
    int attemptCount = 0;
    QObject::connect(&server, &QSslServer::startedEncryptionHandshake, [&] { ++attemptCount; });
    startFor(server);

    ASSERT_TRUE(waitUntil([&] { return attemptCount >= 3; }));
    EXPECT_FALSE(log.contains("Connected"));
    EXPECT_THAT(log.take(QtWarningMsg).filter("Cannot connect to the control server " + address), SizeIs(1));
}

TEST_F(ControlConnection, isTriedAgainIfThePeerIsSilent)
{
    QTcpServer mute;
    ASSERT_TRUE(mute.listen(QHostAddress::LocalHost));
    int attemptCount = 0;
    QObject::connect(&mute, &QTcpServer::newConnection, [&] { ++attemptCount; });
    startFor(mute, /*attemptMs=*/50);

    ASSERT_TRUE(waitUntil([&] { return attemptCount >= 3; }));
    EXPECT_THAT(log.take(QtWarningMsg),
                ElementsAre("Cannot connect to the control server " + address + ": No answer in time"));
}

} // namespace
