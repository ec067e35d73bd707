// The authorities that the server trusts when it connects to others over TLS: push services, directory and
// mail servers. A source that cannot be read is logged and gives an empty list.
#pragma once

#include <QList>
#include <QSslCertificate>

namespace CaCertificateLoader {

// PEM or DER.
QList<QSslCertificate> createCaCertificatesFromBundleData(const QByteArray& data);
QList<QSslCertificate> createCaCertificatesFromBundleFile(const QString& path);

QList<QSslCertificate> createCaCertificatesFromSystemBundle();
QList<QSslCertificate> createCaCertificatesFromAppResources();

// Adds those two to the default TLS configuration of the process.
void loadExtraCaCertificates();

} // namespace CaCertificateLoader
