// Which directory is asked, and by whom.
#pragma once

#include "common/HostPort.h"
#include "common/Secret.h"

struct LdapClientConfig
{
    HostPort m_hostPort;
    bool m_isTlsEnabled = true; // from the first byte
    QString m_caBundlePath;     // the authorities that may vouch for the directory

    // Mind that many directories take an empty password for any name, as an anonymous bind.
    QString m_bindDn;
    Secret<QString> m_password;

    int m_bindTimeoutMs = 10'000; // from the start, so for look-up, connection and handshake too
    int m_pageTimeoutMs = 60'000;
};
