// What a server needs for TLS: its certificate, the private key, and the certificates of the authorities that
// stand between it and a root.
#pragma once

#include <QList>
#include <QSslCertificate>
#include <QSslKey>

class SslCertificate
{
public:
    SslCertificate() = default;
    SslCertificate(const QSslCertificate& certificate, const QSslKey& privateKey,
                   const QList<QSslCertificate>& intermediates = {});

    // The stored form holds the certificate and the unencrypted key; only RSA keys are read back.
    static SslCertificate fromByteArray(const QByteArray& bytes);
    QByteArray toByteArray() const;

    bool isNull() const { return m_isNull; }
    const QSslCertificate& certificate() const { return m_certificate; }
    const QSslKey& privateKey() const { return m_privateKey; }

    // What is sent to clients: the certificate, then the intermediates.
    QList<QSslCertificate> chain() const { return QList{m_certificate} + m_intermediates; }

    // False while only one of two files has been replaced. No handshake succeeds with such a pair.
    bool hasMatchingKey() const;

    bool operator==(const SslCertificate&) const = default;

private:
    bool m_isNull = true;
    QSslCertificate m_certificate;
    QSslKey m_privateKey;
    QList<QSslCertificate> m_intermediates;
};
