#include "network/tls/SslCertificate.h"

#include "network/impl/OpenSslCertificateGenerator.h"
#include "serialization/ArgReader.h"

#include <QDebug>

SslCertificate::SslCertificate(const QSslCertificate& certificate, const QSslKey& privateKey,
                               const QList<QSslCertificate>& intermediates)
    : m_isNull(false),
      m_certificate(certificate),
      m_privateKey(privateKey),
      m_intermediates(intermediates)
{
}

SslCertificate SslCertificate::fromByteArray(const QByteArray& bytes)
{
    if (bytes.isEmpty())
        return {};

    ArgReader reader(bytes);
    const QByteArray certificatePem = reader.nextByteArray();
    const QByteArray keyPem = reader.nextByteArray();
    if (reader.hasError()) {
        qCritical() << reader.errorText();
        return {};
    }
    const QList<QSslCertificate> certificates = QSslCertificate::fromData(certificatePem, QSsl::Pem);
    if (certificates.isEmpty()) {
        qCritical() << "QSslCertificate::fromData failed";
        return {};
    }
    const QSslKey key(keyPem, QSsl::Rsa);
    if (key.isNull()) {
        qCritical() << "Cannot create QSslKey from QByteArray";
        return {};
    }
    return SslCertificate(certificates.first(), key);
}

QByteArray SslCertificate::toByteArray() const
{
    if (m_isNull)
        return {};
    ArgList args;
    args.appendByteArray(m_certificate.toPem());
    args.appendByteArray(m_privateKey.toPem());
    return args.data();
}

bool SslCertificate::hasMatchingKey() const
{
    return OpenSslCertificateGenerator::belongTogether(m_certificate, m_privateKey);
}
