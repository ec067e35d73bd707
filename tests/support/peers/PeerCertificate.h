// The files of a peer's certificate. It is its own authority, so the certificate serves as a CA bundle too.
#pragma once

#include <QTemporaryDir>

class PeerCertificate
{
public:
    explicit PeerCertificate(const QString& host = "127.0.0.1");

    QString certificatePath() const { return m_folder.filePath("certificate.pem"); }
    QString keyPath() const { return m_folder.filePath("key.pem"); }

private:
    QTemporaryDir m_folder;
};
