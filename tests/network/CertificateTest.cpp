#include "common/files/FileUtil.h"
#include "network/TcpListener.h"
#include "network/tls/CaCertificateLoader.h"
#include "network/tls/SslCertificateFactory.h"
#include "serialization/ArgList.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/client/TestCertificate.h"
#include "support/client/TestClient.h"

#include <QScopeGuard>
#include <QSslCertificateExtension>
#include <QTemporaryDir>

using namespace testing;
using namespace SslCertificateFactory;

namespace {

TEST(SslCertificate, selfSignedIsNamelessAndServesForThreeYears)
{
    const LogCapture log;
    QStringList errors{"stale"};
    const SslCertificate made = createSelfSignedCertificate(&errors);
    const QSslCertificate& certificate = made.certificate();

    EXPECT_THAT(errors, IsEmpty());
    EXPECT_EQ(certificate.version(), "1");
    EXPECT_EQ(certificate.serialNumber(), "01");
    EXPECT_THAT(certificate.subjectInfoAttributes(), IsEmpty());
    EXPECT_TRUE(certificate.extensions().isEmpty());
    EXPECT_EQ(certificate.effectiveDate().secsTo(certificate.expiryDate()), 94'608'000);
    EXPECT_TRUE(certificate.toText().contains("sha384WithRSAEncryption"));
    EXPECT_EQ(made.privateKey().length(), 4096);
    EXPECT_TRUE(SslCertificate::fromByteArray(made.toByteArray()) == made);

    const TcpListener listener(HostPort("127.0.0.1", 0), made);
    EXPECT_TRUE(TestClient(listener.serverPort()).waitUntilConnected());
}

TEST(SslCertificate, damagedStoredFormIsNull)
{
    LogCapture log;
    const auto stored = [](const QByteArray& certificate, const QByteArray& key) {
        ArgList args;
        args.appendByteArray(certificate);
        args.appendByteArray(key);
        return args.data();
    };

    for (const QByteArray& bytes : {SslCertificate().toByteArray(), hex("0101"), stored("junk", "junk"),
                                    stored(TestCertificate().m_certificatePem, "junk")})
        EXPECT_TRUE(SslCertificate::fromByteArray(bytes).isNull());
    EXPECT_THAT(log.take(),
                ElementsAre(_, "QSslCertificate::fromData failed", "Cannot create QSslKey from QByteArray"));
}

TEST(SslCertificate, encryptedKeyNeedsItsPassPhraseAndNeverAsksForIt)
{
    const TestCertificate pem(TestCertificate::EllipticCurve, "sesame");
    QStringList errors;

    for (const char* wrong : {"", "open"}) {
        EXPECT_TRUE(createFromPemData(pem.m_certificatePem, pem.m_privateKeyPem, wrong, &errors).isNull());
        EXPECT_THAT(errors, Not(IsEmpty()));
    }
    EXPECT_TRUE(
        createFromPemData(pem.m_certificatePem, pem.m_privateKeyPem, "sesame", &errors).hasMatchingKey());
    EXPECT_THAT(errors, IsEmpty());
}

TEST(SslCertificate, knowsWhetherTheKeyIsItsOwn)
{
    for (const auto type : {TestCertificate::EllipticCurve, TestCertificate::Ed25519, TestCertificate::Rsa}) {
        const TestCertificate one(type), other(type);
        const SslCertificate mixed = createFromPemData(one.m_certificatePem, other.m_privateKeyPem, {});
        EXPECT_TRUE(one.toSslCertificate().hasMatchingKey()) << type;
        EXPECT_FALSE(mixed.isNull() || mixed.hasMatchingKey()) << type;
    }
    EXPECT_FALSE(SslCertificate().hasMatchingKey());
}

TEST(SslCertificate, isReadFromFilesOrSaysWhichIsAtFault)
{
    const LogCapture log;
    const QTemporaryDir dir;
    const TestCertificate pem;
    const QString certificate = dir.filePath("certificate"), key = dir.filePath("key");
    const QString missing = dir.filePath("missing"), unreadable = dir.path();
    ASSERT_TRUE(FileUtil::writeAll(certificate, pem.m_certificatePem)
                && FileUtil::writeAll(key, pem.m_privateKeyPem));

    const std::tuple<QString, QString, QString> cases[] = {
        {missing, missing, "SSL Certificate is not found by path: " + missing},
        {unreadable, missing, "SSL Private Key is not found by path: " + missing},
        {unreadable, key, "SSL Certificate file read error, path: " + unreadable},
        {certificate, unreadable, "SSL Private Key file read error, path: " + unreadable},
    };
    for (const auto& [certificatePath, keyPath, expected] : cases) {
        QStringList errors{"stale"};
        EXPECT_TRUE(createFromFile(certificatePath, keyPath, {}, &errors).isNull());
        EXPECT_THAT(errors, ElementsAre(expected));
        EXPECT_TRUE(log.contains(expected));
    }
    EXPECT_TRUE(createFromFile(certificate, key, {}) == pem.toSslCertificate());
}

TEST(CaCertificateLoader, readsPemAndDer)
{
    const QByteArray pem = TestCertificate().m_certificatePem;

    EXPECT_EQ(CaCertificateLoader::createCaCertificatesFromBundleData(pem + pem).size(), 2);
    EXPECT_EQ(CaCertificateLoader::createCaCertificatesFromBundleData(QSslCertificate(pem).toDer()).size(),
              1);
}

TEST(CaCertificateLoader, addsEveryAuthorityOnceBehindThoseAlreadyTrusted)
{
    LogCapture log;
    const QSslConfiguration before = QSslConfiguration::defaultConfiguration();
    const auto restore = qScopeGuard([&] { QSslConfiguration::setDefaultConfiguration(before); });
    const QSslCertificate own(TestCertificate().m_certificatePem);
    QSslConfiguration configuration = before;
    configuration.setCaCertificates({own});
    QSslConfiguration::setDefaultConfiguration(configuration);

    const std::future<void> loading = CaCertificateLoader::loadExtraCaCertificatesAside();
    QObject context;
    QList<QSslCertificate> trusted;
    CaCertificateLoader::afterLoading(
        &context, [&] { trusted = QSslConfiguration::defaultConfiguration().caCertificates(); });
    ASSERT_TRUE(waitUntil([&] { return !trusted.isEmpty(); }));

    EXPECT_EQ(trusted.first(), own);
    EXPECT_GT(trusted.size(), 50);
    EXPECT_EQ(QSet(trusted.begin(), trusted.end()).size(), trusted.size());
    EXPECT_TRUE(log.contains("duplicated ca-certificates ignored."));
    EXPECT_THAT(log.take(QtWarningMsg), IsEmpty());
}

} // namespace
