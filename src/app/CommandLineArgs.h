// What the command line asks for, checked. Paths are as they were typed.
#pragma once

#include "common/HostPort.h"
#include "common/SslArgs.h"

#include <QStringList>

struct CommandLineArgs : Record<CommandLineArgs>
{
    bool m_isCloudModeEnabled = false;
    HostPort m_listenHostPort;
    QString m_storageDir;
    SslArgs m_sslArgs;
    bool m_createAdmin = false;
    bool m_changePassword = false;
    QString m_userName;
    Secret<QString> m_userPassword;
    HostPort m_controlServerHostPort; // in cloud mode only
    int m_idleTimeoutInSeconds = 0;   // likewise; 0 for none
    int m_webApiUserSessionTimeoutInSeconds = 0;
    int m_mobileUserSessionTimeoutInSeconds = 0;
    QString m_testDataFillerConfigPathName;
    QString m_webRootDir;
    QString m_logDir;

    // The program's path comes first. Returns only if there is a server to start: help and version end the
    // process with the exit code 0, every error with 1.
    static CommandLineArgs parseOrExit(QStringList arguments);

    FIELDS(m_isCloudModeEnabled, m_listenHostPort, m_storageDir, m_sslArgs, m_createAdmin, m_changePassword,
           m_userName, m_userPassword, m_controlServerHostPort, m_idleTimeoutInSeconds,
           m_webApiUserSessionTimeoutInSeconds, m_mobileUserSessionTimeoutInSeconds,
           m_testDataFillerConfigPathName, m_webRootDir, m_logDir)
};
