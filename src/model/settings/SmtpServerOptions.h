// The mail server through which test messages and verification codes are sent.
#pragma once

#include "serialization/Fields.h"

struct SmtpServerOptions : SettingsRecord<SmtpServerOptions>
{
    static constexpr bool isWrittenWhenNull = true;

    QString m_smtpServerHost;
    quint16 m_smtpServerPort = 0;
    QString m_userName;
    Secret<QString> m_password;
    QString m_senderEmail;
    QString m_senderDisplayName;
    bool m_useSmtpsProtocol = false; // TLS from the first byte
    bool m_isUnencryptedSmtpConnectionAllowed = false;

    FIELDS(m_smtpServerHost, m_smtpServerPort, m_userName, m_password, m_senderEmail, m_senderDisplayName,
           m_useSmtpsProtocol, m_isUnencryptedSmtpConnectionAllowed)

    static const SmtpServerOptions& defaultValue();

    // Whether host, port, account and sender address are well-formed.
    bool isValidForEmailing() const;
};
