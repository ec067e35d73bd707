// The LDAP directory that users log in against and are synchronised from.
#pragma once

#include "model/settings/DirectoryFieldMapping.h"
#include "serialization/Fields.h"
#include "serialization/HostPortItem.h"

struct DirectoryServerOptions : SettingsRecord<DirectoryServerOptions>
{
    bool m_isDirectoryServerEnabled = false;
    HostPort m_hostPort;
    bool m_isSslEnabled = false;
    QString m_adminDn; // the account that the server binds as
    Secret<QString> m_adminPassword;
    QString m_baseDnForUserAuth;
    QString m_attrNameForUserAuth; // the attribute that holds the user name
    bool m_isUserSyncEnabled = false;
    qint64 m_userSyncIntervalInMillis = 0; // as an administrator sent it: it may be 0 or negative
    DirectoryFieldMapping m_fieldMapping;

    FIELDS(m_isDirectoryServerEnabled, m_hostPort, m_isSslEnabled, m_adminDn, m_adminPassword,
           m_baseDnForUserAuth, m_attrNameForUserAuth, m_isUserSyncEnabled, m_userSyncIntervalInMillis,
           m_fieldMapping)

    static const DirectoryServerOptions& defaultValue();
};
