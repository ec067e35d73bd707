#include "common/files/FileUtil.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "support/client/TestCertificate.h"
#include "support/server/ServerFixture.h"

#include <QDateTime>
#include <QFile>

namespace {

struct Certificates : ServerFixture
{
    // With a self-signed certificate in store: to make one takes the server seconds.
    Certificates()
    {
        saveSelfSigned(selfSigned.m_certificatePem, selfSigned.m_privateKeyPem);
        config().m_delays.certificateCheckMs = 50;
    }

    void saveSelfSigned(const QByteArray& certificatePem, const QByteArray& keyPem)
    {
        engine()->serverPropertyEngine()->setSelfSignedSslCertificateOptions(
            SelfSignedSslCertificateOptions::of(certificatePem, keyPem));
    }

    // With a later time than before, whatever the resolution of the file system's clock.
    void write(const QString& path, const QByteArray& pem)
    {
        ASSERT_TRUE(FileUtil::writeAll(path, pem));
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::Append));
        m_fileTime = m_fileTime.addSecs(1);
        ASSERT_TRUE(file.setFileTime(m_fileTime, QFile::FileModificationTime));
    }

    bool waitForLog(const QString& text)
    {
        m_log.take();
        return waitUntil([&] { return m_log.contains(text); });
    }

    QByteArray presented() { return connectClient().socket().peerCertificate().toPem(); }

    const TestCertificate selfSigned{TestCertificate::Rsa};
    const QString certificatePath = config().m_sslArgs.m_sslCertificatePath;
    const QString keyPath = config().m_sslArgs.m_sslPrivateKeyPath;
    QDateTime m_fileTime = QDateTime::currentDateTime();
};

} // namespace

TEST_F(Certificates, areMadeOnceWhenNoneIsGivenAndTheSavedOneIsDamaged)
{
    saveSelfSigned(selfSigned.m_certificatePem, "no key");
    config().m_sslArgs = SslArgs();
    restart();
    const QByteArray made = presented();
    EXPECT_NE(made, selfSigned.m_certificatePem);
    EXPECT_TRUE(m_log.contains("Invalid self-signed SSL certificate from local storage. Creating new one."));

    restart();
    EXPECT_EQ(presented(), made);
    EXPECT_TRUE(
        m_log.contains("The saved self-signed SSL certificate successfully read from local storage."));
}

TEST_F(Certificates, comeFromFilesWithAnEncryptedKey)
{
    const TestCertificate given(TestCertificate::EllipticCurve, "sesame");
    write(certificatePath, given.m_certificatePem);
    write(keyPath, given.m_privateKeyPem);
    config().m_sslArgs.m_sslPrivateKeyPassword = "sesame";
    restart();
    EXPECT_EQ(presented(), given.m_certificatePem);
    EXPECT_FALSE(m_log.contains("sesame"));
}

TEST_F(Certificates, giveWayToTheSelfSignedOneWhenTheKeyIsAnothers)
{
    write(keyPath, TestCertificate().m_privateKeyPem);
    restart();
    EXPECT_EQ(presented(), selfSigned.m_certificatePem);
}

TEST_F(Certificates, areTakenAsSoonAsTheirRightsAllowIt)
{
    ASSERT_TRUE(QFile::setPermissions(keyPath, {}));
    if (QFile(keyPath).open(QFile::ReadOnly))
        GTEST_SKIP() << "Root may read everything.";
    restart();
    EXPECT_EQ(presented(), selfSigned.m_certificatePem);

    ASSERT_TRUE(QFile::setPermissions(keyPath, QFile::ReadOwner));
    ASSERT_TRUE(waitForLog("SSL certificate loaded successfully from file"));
    EXPECT_NE(presented(), selfSigned.m_certificatePem);
}

TEST_F(Certificates, areReplacedFileByFileWithoutAMomentOfSilence)
{
    restart();
    const quint16 firstPort = port();
    TestClient& earlier = connectClient();
    QTcpSocket undecided;
    undecided.connectToHost(QHostAddress::LocalHost, port());
    const QByteArray old = presented();

    const TestCertificate renewed;
    write(certificatePath, renewed.m_certificatePem);
    ASSERT_TRUE(waitForLog("The SSL private key does not belong to the certificate"));
    EXPECT_EQ(presented(), old);

    write(keyPath, renewed.m_privateKeyPem);
    ASSERT_TRUE(waitForLog("SSL certificate loaded successfully from file"));
    EXPECT_EQ(presented(), renewed.m_certificatePem);

    ASSERT_TRUE(QFile::remove(certificatePath));
    ASSERT_TRUE(
        waitForLog("Cannot create SSL Certificate from file; using self signed SSL Certificate instead."));
    EXPECT_EQ(presented(), selfSigned.m_certificatePem);

    EXPECT_EQ(port(), firstPort);
    EXPECT_FALSE(earlier.handshake().isNull());

    undecided.write("GET / HTTP/1.1\r\nHost: localhost\r\n\r\n");
    EXPECT_TRUE(waitUntil([&] { return undecided.bytesAvailable() > 0; }));
}
