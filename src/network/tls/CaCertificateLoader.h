// The authorities that the server trusts when it connects to others over TLS: push services, directory and
// mail servers. A source that cannot be read is logged and gives an empty list.
#pragma once

#include <QList>
#include <QSslCertificate>

#include <functional>
#include <future>

class QObject;

namespace CaCertificateLoader {

// PEM or DER.
QList<QSslCertificate> createCaCertificatesFromBundleData(const QByteArray& data);
QList<QSslCertificate> createCaCertificatesFromBundleFile(const QString& path);

QList<QSslCertificate> createCaCertificatesFromSystemBundle();
QList<QSslCertificate> createCaCertificatesFromAppResources();

// Adds those two to the default TLS configuration of the process.
void loadExtraCaCertificates();

// The same without the wait, which is most of a start. Until the future is ready Qt looks authorities up in
// the system's store; where there is none, this call waits after all. So does the future's destructor, and
// the process must not call exit() before.
[[nodiscard]] std::future<void> loadExtraCaCertificatesAside();

// For whoever connects to others through Qt. Runs the task at once, or if that loading is under way, when it
// has ended and the context still lives. For the thread that began the loading.
void afterLoading(QObject* context, const std::function<void()>& task);

} // namespace CaCertificateLoader
