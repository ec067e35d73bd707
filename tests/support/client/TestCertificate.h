// A self-signed certificate for "localhost" that is made in a millisecond, where the server's own takes
// seconds.
#pragma once

#include "network/tls/SslCertificate.h"

struct TestCertificate
{
    enum KeyType { EllipticCurve, Ed25519, Rsa };

    // A new key every time. With a pass phrase its PEM is encrypted.
    explicit TestCertificate(KeyType keyType = EllipticCurve, const QByteArray& passPhrase = {});

    // For a peer that is verified: it holds for these names and IP addresses, and for no other.
    static TestCertificate forHosts(const QStringList& hosts);

    SslCertificate toSslCertificate() const;

    // From now on Qt's connections accept it.
    void trustInThisProcess() const;

    QByteArray m_certificatePem;
    QByteArray m_privateKeyPem;
    QByteArray m_passPhrase;

private:
    TestCertificate(KeyType keyType, const QByteArray& passPhrase, const QStringList& hosts);
};
