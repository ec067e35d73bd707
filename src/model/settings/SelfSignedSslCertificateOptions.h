// The certificate that the server makes for itself when it is given none, with its key.
#pragma once

#include "serialization/Fields.h"

struct SelfSignedSslCertificateOptions : SettingsRecord<SelfSignedSslCertificateOptions>
{
    QByteArray m_caCertificateInPem;
    Secret<QByteArray> m_privateKeyInPem;

    FIELDS(m_caCertificateInPem, m_privateKeyInPem)

    QString toString() const
    {
        return ToStringHelper::forMethod(Q_FUNC_INFO)
            .append(LOG_PAIR(m_isNull))
            .append(LOG_PAIR(m_caCertificateInPem.size()))
            .append(LOG_PAIR(m_privateKeyInPem.size()))
            .toString();
    }
};
