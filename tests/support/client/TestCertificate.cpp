/*
 * Builds a self-signed X.509 certificate and its private key with OpenSSL and keeps both as PEM
 * text. The public constructor and forHosts both end in the private constructor, which generates
 * the key, fills in and signs the certificate, and writes first one, then the other through the
 * same memory BIO. The remaining methods work from the stored PEM: one hands it to the certificate
 * factory, the other adds the certificate to Qt's default TLS configuration.
 */
#include "support/client/TestCertificate.h"

#include "network/impl/OpenSslPointer.h"
#include "network/tls/SslCertificateFactory.h"

#include <QHostAddress>
#include <QSslConfiguration>
#include <QUuid>

#include <openssl/pem.h>
#include <openssl/x509v3.h>

namespace {

// One day, 86,400 seconds, counted from the moment the certificate is made.
constexpr long ValiditySeconds = 24 * 60 * 60;

// The caller owns the key. Whatever is neither Rsa nor Ed25519 gets a P-256 key.
EVP_PKEY* generateKey(TestCertificate::KeyType type)
{
    // The function is variadic and reads the bit count as a size_t, so a plain int could be
    // misread.
    if (type == TestCertificate::Rsa)
        return EVP_PKEY_Q_keygen(nullptr, nullptr, "RSA", size_t(2048));
    if (type == TestCertificate::Ed25519)
        return EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519");
    return EVP_PKEY_Q_keygen(nullptr, nullptr, "EC", "P-256");
}

// Has to run before the certificate is signed, since the signature covers the extensions.
void addHosts(X509* certificate, const QStringList& hosts)
{
    QStringList names;
    for (const QString& host : hosts)
        names += (QHostAddress(host).isNull() ? "DNS:" : "IP:") + host;
    X509_EXTENSION* extension =
        X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, qPrintable(names.join(u',')));
    // Only version 3 certificates may carry extensions.
    X509_set_version(certificate, X509_VERSION_3);
    // The certificate takes a copy, so the extension made here is still ours to free.
    X509_add_ext(certificate, extension, -1);
    X509_EXTENSION_free(extension);
}

QByteArray takeContent(BIO* bio)
{
    QByteArray content(BIO_pending(bio), Qt::Uninitialized);
    // Reading from a memory BIO consumes its bytes, which leaves it empty for the next PEM.
    BIO_read(bio, content.data(), int(content.size()));
    return content;
}

} // namespace

TestCertificate::TestCertificate(KeyType keyType, const QByteArray& passPhrase)
    : TestCertificate(keyType, passPhrase, {})
{
}

TestCertificate TestCertificate::forHosts(const QStringList& hosts)
{
    return {EllipticCurve, {}, hosts};
}

TestCertificate::TestCertificate(KeyType keyType, const QByteArray& passPhrase, const QStringList& hosts)
    : m_passPhrase(passPhrase)
{
    // Trusted certificates are looked up by their names, so no two may have the same.
    const QByteArray commonName =
        hosts.isEmpty() ? "localhost" : QUuid::createUuid().toByteArray(QUuid::Id128);
    const OpenSslPointer<EVP_PKEY> key(generateKey(keyType));
    const OpenSslPointer<X509> certificate(X509_new());
    X509* x509 = certificate.get();
    X509_NAME* name = X509_get_subject_name(x509);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC,
                               reinterpret_cast<const uchar*>(commonName.constData()), -1, -1, 0);
    // Issuer and subject are the same name, as a self-signed certificate needs.
    X509_set_issuer_name(x509, name);
    X509_gmtime_adj(X509_getm_notBefore(x509), 0);
    X509_gmtime_adj(X509_getm_notAfter(x509), ValiditySeconds);
    X509_set_pubkey(x509, key.get());
    if (!hosts.isEmpty())
        addHosts(x509, hosts);
    // Signing comes last, because later changes would not be covered. Ed25519 does its own
    // hashing, and OpenSSL wants no digest for it.
    X509_sign(x509, key.get(), keyType == Ed25519 ? nullptr : EVP_sha256());

    const OpenSslPointer<BIO> bio(BIO_new(BIO_s_mem()));
    PEM_write_bio_X509(bio.get(), x509);
    m_certificatePem = takeContent(bio.get());
    // Without a cipher the key is written as plain PEM and the pass phrase plays no part.
    PEM_write_bio_PrivateKey(bio.get(), key.get(), passPhrase.isEmpty() ? nullptr : EVP_aes_256_cbc(),
                             reinterpret_cast<const uchar*>(passPhrase.data()), int(passPhrase.size()),
                             nullptr, nullptr);
    m_privateKeyPem = takeContent(bio.get());
}

SslCertificate TestCertificate::toSslCertificate() const
{
    return SslCertificateFactory::createFromPemData(m_certificatePem, m_privateKeyPem, m_passPhrase);
}

void TestCertificate::trustInThisProcess() const
{
    // This is a copy, so the added certificate counts only once the configuration is set again.
    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    configuration.addCaCertificate(QSslCertificate(m_certificatePem));
    QSslConfiguration::setDefaultConfiguration(configuration);
}
