#include "network/tls/SslCertificateFactory.h"

#include "common/files/FileUtil.h"
#include "network/impl/OpenSslCertificateGenerator.h"

#include <QDebug>
#include <QFileInfo>

namespace {

SslCertificate withErrors(const SslCertificate& result, QStringList* errors)
{
    // Taken in any case: errors left in the queue would be laid to the next TLS operation of this thread.
    const QStringList lines = OpenSslCertificateGenerator::getLastErrors();
    if (errors)
        *errors = result.isNull() ? lines : QStringList();
    return result;
}

} // namespace

SslCertificate SslCertificateFactory::createSelfSignedCertificate(QStringList* errors)
{
    return withErrors(OpenSslCertificateGenerator::generateSelfSigned(), errors);
}

SslCertificate SslCertificateFactory::createFromPemData(const QByteArray& certificatePem,
                                                        const QByteArray& privateKeyPem,
                                                        const QByteArray& passPhrase, QStringList* errors)
{
    return withErrors(OpenSslCertificateGenerator::readPem(certificatePem, privateKeyPem, passPhrase),
                      errors);
}

SslCertificate SslCertificateFactory::createFromFile(const QString& certificatePath,
                                                     const QString& privateKeyPath,
                                                     const QByteArray& passPhrase, QStringList* errors)
{
    QByteArray certificatePem;
    QByteArray privateKeyPem;
    QString error;
    if (!QFileInfo::exists(certificatePath))
        error = "SSL Certificate is not found by path: " + certificatePath;
    else if (!QFileInfo::exists(privateKeyPath))
        error = "SSL Private Key is not found by path: " + privateKeyPath;
    else if (!FileUtil::readAll(certificatePath, &certificatePem))
        error = "SSL Certificate file read error, path: " + certificatePath;
    else if (!FileUtil::readAll(privateKeyPath, &privateKeyPem))
        error = "SSL Private Key file read error, path: " + privateKeyPath;
    else
        return createFromPemData(certificatePem, privateKeyPem, passPhrase, errors);

    qCritical() << error;
    if (errors)
        *errors = {error};
    return {};
}
