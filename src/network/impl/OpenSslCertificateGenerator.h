// The work on keys and certificates that Qt cannot do: making them, reading a key of whatever algorithm, and
// comparing a key with a certificate.
#pragma once

#include "network/tls/SslCertificate.h"

#include <QStringList>

namespace OpenSslCertificateGenerator {

// Both give null on failure, and getLastErrors says why.
SslCertificate generateSelfSigned();
SslCertificate readPem(const QByteArray& certificatePem, const QByteArray& keyPem,
                       const QByteArray& passPhrase);

bool belongTogether(const QSslCertificate& certificate, const QSslKey& privateKey);

// The same key in a form that all handshakes share, and that is good for nothing else. Of any other RSA key
// Qt gives each connection a copy, and preparing that for its one signature costs a third as much as the
// signature.
QSslKey sharedAmongHandshakes(const QSslKey& privateKey);

// Empties this thread's queue of OpenSSL errors.
QStringList getLastErrors();

} // namespace OpenSslCertificateGenerator
