// The PEM files of the TLS certificate that the administrator has named. Null if he has named none.
#pragma once

#include "common/Record.h"

struct SslArgs : Record<SslArgs>
{
    bool m_isNull = true;
    QString m_sslCertificatePath;
    QString m_sslPrivateKeyPath;
    Secret<QString> m_sslPrivateKeyPassword;

    FIELDS(m_sslCertificatePath, m_sslPrivateKeyPath, m_sslPrivateKeyPassword)
};
