// Makes the server's certificate or reads it. A failure gives a null certificate and replaces the content of
// the list of errors, if there is one, with the reasons.
#pragma once

#include "network/tls/SslCertificate.h"

#include <QStringList>

namespace SslCertificateFactory {

// RSA with 4096 bits, valid for three years, without a name. Finding the key can take seconds.
SslCertificate createSelfSignedCertificate(QStringList* errors = nullptr);

// Certificates behind the first are its intermediates. Whether the key is the certificate's own is left for
// the caller to ask: see SslCertificate::hasMatchingKey.
SslCertificate createFromPemData(const QByteArray& certificatePem, const QByteArray& privateKeyPem,
                                 const QByteArray& passPhrase, QStringList* errors = nullptr);

// Files that are missing or unreadable are logged as well.
SslCertificate createFromFile(const QString& certificatePath, const QString& privateKeyPath,
                              const QByteArray& passPhrase, QStringList* errors = nullptr);

} // namespace SslCertificateFactory
