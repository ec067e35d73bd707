// Decides which certificate the server presents: the one in the administrator's files, which may be replaced
// while it runs, or else a self-signed one that it makes once and keeps in the database.
#pragma once

#include "common/GreenTimer.h"
#include "common/SslArgs.h"
#include "network/tls/SslCertificate.h"

#include <QObject>

class Engine;

class SslCertificateManager : public QObject
{
    Q_OBJECT

public:
    // Ends the process with the exit code 1 if a self-signed certificate is needed and cannot be made.
    SslCertificateManager(const SslArgs& sslArgs, int checkIntervalMs, Engine* engine,
                          QObject* parent = nullptr);

    const SslCertificate& sslCertificate() const { return m_sslCertificate; }

signals:
    // After the files were read again, even if they hold the same.
    void changed();

private:
    bool canReadFiles() const;
    void reloadSslCertificateFromFile();
    SslCertificate createSslCertificateFromFile() const;
    SslCertificate getOrCreateSelfSignedSslCertificate();
    SslCertificate recreateSelfSignedSslCertificate();

    const SslArgs m_sslArgs;
    Engine* const m_engine;
    SslCertificate m_sslCertificate;
    GreenTimer m_retryTimer; // while the files cannot be read
};
