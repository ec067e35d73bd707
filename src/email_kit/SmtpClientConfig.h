// Which mail server is used, and how.
#pragma once

#include "common/Secret.h"

struct SmtpClientConfig
{
    enum Protocol {
        Smtp,  // with STARTTLS
        Smtps, // TLS from the first byte
    };

    Protocol m_protocol = Smtp;
    QString m_serverHost;
    quint16 m_serverPort = 0;
    QString m_userName; // empty for no authentication
    Secret<QString> m_password;

    // For a server without STARTTLS. If it is offered, it is used and verified all the same.
    bool m_isUnencryptedConnectionAllowed = false;

    QString m_caBundlePath; // the authorities that may vouch for the server
};
