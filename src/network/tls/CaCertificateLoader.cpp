#include "network/tls/CaCertificateLoader.h"

#include "common/files/FileUtil.h"
#include "network/tls/OpenSslUtil.h"

#include <QDebug>
#include <QFileInfo>
#include <QFutureWatcher>
#include <QPromise>
#include <QSet>
#include <QSslConfiguration>

namespace {

constexpr char SystemBundlePath[] = "/etc/ssl/certs/ca-certificates.crt";
constexpr char BuiltInBundlePath[] = ":/network_kit_impl/root_store_certs.pem";

// One for the process, like the configuration that it changes. Counts as finished until it is begun.
QFuture<void>& loadingAside()
{
    static QFuture<void> future;
    return future;
}

qsizetype removeDuplicates(QList<QSslCertificate>* certificates)
{
    QList<QSslCertificate> unique;
    QSet<QSslCertificate> seen;
    for (const QSslCertificate& certificate : std::as_const(*certificates)) {
        if (!seen.contains(certificate))
            unique.append(certificate);
        seen.insert(certificate);
    }
    return std::exchange(*certificates, unique).size() - unique.size();
}

} // namespace

QList<QSslCertificate> CaCertificateLoader::createCaCertificatesFromBundleData(const QByteArray& data)
{
    return QSslCertificate::fromData(data, QSsl::Pem) + QSslCertificate::fromData(data, QSsl::Der);
}

QList<QSslCertificate> CaCertificateLoader::createCaCertificatesFromBundleFile(const QString& path)
{
    QByteArray data;
    if (!FileUtil::readAll(path, &data)) {
        qWarning() << "Cannot read file:" << path;
        return {};
    }
    const QList<QSslCertificate> certificates = createCaCertificatesFromBundleData(data);
    if (certificates.isEmpty())
        qCritical() << "No ca-certificates created from bundle file:" << path;
    else
        qDebug() << certificates.size() << "ca-certificates created from bundle bundle file:" << path;
    return certificates;
}

QList<QSslCertificate> CaCertificateLoader::createCaCertificatesFromSystemBundle()
{
    if (!QFileInfo(SystemBundlePath).isFile())
        return {};
    return createCaCertificatesFromBundleFile(SystemBundlePath);
}

QList<QSslCertificate> CaCertificateLoader::createCaCertificatesFromAppResources()
{
    QByteArray data;
    if (!FileUtil::readAll(BuiltInBundlePath, &data))
        qCritical() << "Cannot read file:" << QString(BuiltInBundlePath) << ", SSL may not work properly.";

    const QList<QSslCertificate> certificates = createCaCertificatesFromBundleData(data);
    if (certificates.isEmpty())
        qCritical()
            << "No ca-certificates created from app resources. SSL connections may not work properly.";
    else
        qDebug() << certificates.size() << "created from app resources.";
    return certificates;
}

void CaCertificateLoader::loadExtraCaCertificates()
{
    OpenSslUtil::loadDefaultProvider();

    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    QList<QSslCertificate> certificates = configuration.caCertificates();
    certificates += createCaCertificatesFromAppResources();
    certificates += createCaCertificatesFromSystemBundle();
    if (const qsizetype duplicateCount = removeDuplicates(&certificates))
        qDebug() << duplicateCount << "duplicated ca-certificates ignored.";

    configuration.setCaCertificates(certificates);
    QSslConfiguration::setDefaultConfiguration(configuration);
    qDebug() << QSslConfiguration::defaultConfiguration().caCertificates().size()
             << "ca-certificates are currently in the default SSL configuration.";
}

std::future<void> CaCertificateLoader::loadExtraCaCertificatesAside()
{
    QPromise<void> promise;
    promise.start();
    loadingAside() = promise.future();
    std::future<void> loading = std::async(std::launch::async, [promise = std::move(promise)]() mutable {
        loadExtraCaCertificates();
        promise.finish();
    });
    if (!QFileInfo(SystemBundlePath).isFile())
        loading.wait();
    return loading;
}

void CaCertificateLoader::afterLoading(QObject* context, const std::function<void()>& task)
{
    if (loadingAside().isFinished())
        return task();

    auto* watcher = new QFutureWatcher<void>(context);
    QObject::connect(watcher, &QFutureWatcherBase::finished, context, [watcher, task] {
        watcher->deleteLater();
        task();
    });
    watcher->setFuture(loadingAside());
}
