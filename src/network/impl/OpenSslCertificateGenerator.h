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

// Empties this thread's queue of OpenSSL errors.
QStringList getLastErrors();

} // namespace OpenSslCertificateGenerator
