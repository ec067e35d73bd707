#include "network/impl/OpenSslCertificateGenerator.h"

#include "network/impl/OpenSslPointer.h"

#include <openssl/err.h>
#include <openssl/pem.h>

namespace {

constexpr size_t KeyBits = 4096;
constexpr long SerialNumber = 1;
constexpr long ValiditySeconds = 1095L * 24 * 60 * 60;

OpenSslPointer<BIO> readerOf(const QByteArray& bytes)
{
    return OpenSslPointer<BIO>(BIO_new_mem_buf(bytes.constData(), int(bytes.size())));
}

template<class Write>
QByteArray writtenBy(const Write& write)
{
    const OpenSslPointer<BIO> bio(BIO_new(BIO_s_mem()));
    if (!bio)
        return {};
    write(bio.get());
    char* data = nullptr;
    const long size = BIO_get_mem_data(bio.get(), &data);
    return QByteArray(data, size);
}

// Without a callback OpenSSL would ask for a missing pass phrase on the console, and wait.
int supplyPassPhrase(char* buffer, int capacity, int, void* passPhrase)
{
    const QByteArrayView phrase = passPhrase ? *static_cast<QByteArrayView*>(passPhrase) : QByteArrayView();
    if (phrase.isEmpty() || phrase.size() > capacity)
        return -1;
    std::copy(phrase.begin(), phrase.end(), buffer);
    return int(phrase.size());
}

OpenSslPointer<X509> readCertificate(const QByteArray& pem)
{
    return OpenSslPointer<X509>(PEM_read_bio_X509(readerOf(pem).get(), nullptr, supplyPassPhrase, nullptr));
}

OpenSslPointer<EVP_PKEY> readKey(const QByteArray& pem, QByteArrayView passPhrase = {})
{
    return OpenSslPointer<EVP_PKEY>(
        PEM_read_bio_PrivateKey(readerOf(pem).get(), nullptr, supplyPassPhrase, &passPhrase));
}

QSsl::KeyAlgorithm algorithmOf(const EVP_PKEY* key)
{
    switch (EVP_PKEY_get_base_id(key)) {
    case EVP_PKEY_RSA:
        return QSsl::Rsa;
    case EVP_PKEY_DSA:
        return QSsl::Dsa;
    case EVP_PKEY_EC:
        return QSsl::Ec;
    case EVP_PKEY_DH:
        return QSsl::Dh;
    default:
        return QSsl::Opaque;
    }
}

QSslKey toQt(OpenSslPointer<EVP_PKEY> key)
{
    // Qt cannot read the PEM of an algorithm that it does not know, but it can use the key itself.
    const QSsl::KeyAlgorithm algorithm = algorithmOf(key.get());
    if (algorithm == QSsl::Opaque)
        return QSslKey(Qt::HANDLE(key.release()));

    const auto write = [&](BIO* bio) {
        PEM_write_bio_PrivateKey(bio, key.get(), nullptr, nullptr, 0, nullptr, nullptr);
    };
    return QSslKey(writtenBy(write), algorithm);
}

QSslCertificate toQt(const X509* certificate)
{
    return QSslCertificate(writtenBy([&](BIO* bio) { PEM_write_bio_X509(bio, certificate); }));
}

} // namespace

SslCertificate OpenSslCertificateGenerator::generateSelfSigned()
{
    OpenSslPointer<EVP_PKEY> key(EVP_PKEY_Q_keygen(nullptr, nullptr, "RSA", KeyBits));
    const OpenSslPointer<X509> certificate(X509_new());
    if (!key || !certificate)
        return {};

    X509* x509 = certificate.get();
    time_t now = time(nullptr);
    const bool isSigned = ASN1_INTEGER_set(X509_get_serialNumber(x509), SerialNumber)
                          && X509_time_adj(X509_getm_notBefore(x509), 0, &now)
                          && X509_time_adj(X509_getm_notAfter(x509), ValiditySeconds, &now)
                          && X509_set_pubkey(x509, key.get())
                          && X509_set_issuer_name(x509, X509_get_subject_name(x509))
                          && X509_sign(x509, key.get(), EVP_sha384());
    if (!isSigned)
        return {};
    return SslCertificate(toQt(x509), toQt(std::move(key)));
}

SslCertificate OpenSslCertificateGenerator::readPem(const QByteArray& certificatePem,
                                                    const QByteArray& keyPem, const QByteArray& passPhrase)
{
    const OpenSslPointer<X509> certificate = readCertificate(certificatePem);
    if (!certificate)
        return {};
    OpenSslPointer<EVP_PKEY> key = readKey(keyPem, passPhrase);
    if (!key)
        return {};
    const QList<QSslCertificate> intermediates = QSslCertificate::fromData(certificatePem, QSsl::Pem).mid(1);
    return SslCertificate(toQt(certificate.get()), toQt(std::move(key)), intermediates);
}

bool OpenSslCertificateGenerator::belongTogether(const QSslCertificate& certificate,
                                                 const QSslKey& privateKey)
{
    if (certificate.isNull() || privateKey.isNull())
        return false;

    const bool isOpaque = privateKey.algorithm() == QSsl::Opaque;
    const OpenSslPointer<EVP_PKEY> readBack = isOpaque ? nullptr : readKey(privateKey.toPem());
    const auto* key = isOpaque ? static_cast<const EVP_PKEY*>(privateKey.handle()) : readBack.get();
    const OpenSslPointer<X509> x509 = readCertificate(certificate.toPem());
    const bool isPair = x509 && key && X509_check_private_key(x509.get(), key) == 1;
    ERR_clear_error();
    return isPair;
}

QSslKey OpenSslCertificateGenerator::sharedAmongHandshakes(const QSslKey& privateKey)
{
    if (privateKey.isNull() || privateKey.algorithm() != QSsl::Rsa)
        return privateKey;

    // Qt leaves a key as it is only if it does not know the algorithm, so it gets an empty one, filled
    // afterwards.
    const QSslKey shared(static_cast<Qt::HANDLE>(EVP_PKEY_new()));
    auto* target = static_cast<EVP_PKEY*>(shared.handle());
    const OpenSslPointer<EVP_PKEY> source = readKey(privateKey.toPem());
    const OpenSslPointer<EVP_PKEY_CTX> context(EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr));
    OSSL_PARAM* numbers = nullptr;
    const bool isFilled = target && source && context
                          && EVP_PKEY_todata(source.get(), EVP_PKEY_KEYPAIR, &numbers) == 1
                          && EVP_PKEY_fromdata_init(context.get()) == 1
                          && EVP_PKEY_fromdata(context.get(), &target, EVP_PKEY_KEYPAIR, numbers) == 1;
    OSSL_PARAM_free(numbers);
    ERR_clear_error();
    return isFilled ? shared : privateKey;
}

QStringList OpenSslCertificateGenerator::getLastErrors()
{
    return QString::fromUtf8(writtenBy(ERR_print_errors)).split('\n', Qt::SkipEmptyParts);
}
