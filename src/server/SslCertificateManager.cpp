#include "server/SslCertificateManager.h"

#include "common/files/FileWatcher.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "network/tls/SslCertificateFactory.h"

#include <QFileInfo>

#include <cstdlib>

SslCertificateManager::SslCertificateManager(const SslArgs& sslArgs, int checkIntervalMs, Engine* engine,
                                             QObject* parent)
    : QObject(parent),
      m_sslArgs(sslArgs),
      m_engine(engine)
{
    if (sslArgs.m_isNull) {
        m_sslCertificate = getOrCreateSelfSignedSslCertificate();
        return;
    }
    for (const QString& path : {sslArgs.m_sslCertificatePath, sslArgs.m_sslPrivateKeyPath}) {
        auto* watcher = new FileWatcher(path, this);
        watcher->setCheckIntervalInMillis(checkIntervalMs);
        connect(watcher, &FileWatcher::fileEitherCreatedOrDeletedOrTouched, this,
                &SslCertificateManager::reloadSslCertificateFromFile);
    }
    // The watchers go by the time of a file, which a change of its rights leaves as it is.
    m_retryTimer.setInterval(checkIntervalMs);
    connect(&m_retryTimer, &GreenTimer::timeout, this, [this] {
        if (canReadFiles())
            reloadSslCertificateFromFile();
    });
    reloadSslCertificateFromFile();
}

bool SslCertificateManager::canReadFiles() const
{
    const auto canRead = [](const QString& path) {
        return QFileInfo(path).isFile() // to open a pipe could take for ever
               && QFile(path).open(QIODevice::ReadOnly);
    };
    return canRead(m_sslArgs.m_sslCertificatePath) && canRead(m_sslArgs.m_sslPrivateKeyPath);
}

void SslCertificateManager::reloadSslCertificateFromFile()
{
    m_retryTimer.stop();
    SslCertificate certificate = createSslCertificateFromFile();

    // While the administrator has replaced only one of the two files, they do not match, and no client could
    // connect with them.
    if (!certificate.isNull() && !certificate.hasMatchingKey()) {
        qCritical() << "The SSL private key does not belong to the certificate:"
                    << m_sslArgs.m_sslCertificatePath;
        if (!m_sslCertificate.isNull())
            return;
        certificate = SslCertificate();
    }

    if (certificate.isNull()) {
        qCritical() << "Cannot create SSL Certificate from file; using self signed SSL Certificate instead.";
        certificate = getOrCreateSelfSignedSslCertificate();
        if (!canReadFiles())
            m_retryTimer.start();
    } else {
        qInfo() << "SSL certificate loaded successfully from file:" << m_sslArgs.m_sslCertificatePath;
    }
    m_sslCertificate = certificate;
    emit changed();
}

SslCertificate SslCertificateManager::createSslCertificateFromFile() const
{
    if (m_sslArgs.m_sslCertificatePath.isEmpty()) {
        qCritical() << "m_sslArgs.sslCertificatePath().isEmpty()";
        return {};
    }
    const SslCertificate certificate =
        SslCertificateFactory::createFromFile(m_sslArgs.m_sslCertificatePath, m_sslArgs.m_sslPrivateKeyPath,
                                              m_sslArgs.m_sslPrivateKeyPassword.toUtf8());
    if (certificate.isNull())
        qCritical() << "Cannot create SSL certificate from file:" << m_sslArgs.m_sslCertificatePath;
    return certificate;
}

// One that has run out is used all the same: clients know the server by it.
SslCertificate SslCertificateManager::getOrCreateSelfSignedSslCertificate()
{
    const SelfSignedSslCertificateOptions saved =
        m_engine->serverPropertyEngine()->selfSignedSslCertificateOptions();
    if (saved.m_isNull)
        return recreateSelfSignedSslCertificate();

    qDebug() << "Reading the saved self-signed SSL certificate from local storage...";
    const QList<QSslCertificate> certificates = QSslCertificate::fromData(saved.m_caCertificateInPem);
    const QSslKey key(saved.m_privateKeyInPem, QSsl::Rsa);
    if (certificates.isEmpty() || key.isNull()) {
        qCritical() << "Invalid self-signed SSL certificate from local storage. Creating new one.";
        return recreateSelfSignedSslCertificate();
    }
    qInfo() << "The saved self-signed SSL certificate successfully read from local storage.";
    return SslCertificate(certificates.first(), key);
}

SslCertificate SslCertificateManager::recreateSelfSignedSslCertificate()
{
    qDebug() << "Creating a new self-signed SSL certificate...";
    QStringList errors;
    const SslCertificate certificate = SslCertificateFactory::createSelfSignedCertificate(&errors);
    if (certificate.isNull()) {
        qCritical() << "Cannot create self-signed SSL certificate. Errors:" << errors.join("; ");
        std::exit(EXIT_FAILURE);
    }
    m_engine->serverPropertyEngine()->setSelfSignedSslCertificateOptions(SelfSignedSslCertificateOptions::of(
        certificate.certificate().toPem(), certificate.privateKey().toPem()));
    qDebug() << "A new self-signed SSL certificate created successfully.";
    return certificate;
}
