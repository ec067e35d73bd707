// What the server is started with. All other settings are server properties, which clients can change.
#pragma once

#include "common/HostPort.h"
#include "common/SslArgs.h"
#include "push_notification_sender/PushConfig.h"

// The same on every real server; tests shorten them.
struct ServerDelays
{
    int endOfSessionsMs = 1000; // after a change of the account: time for its answer to reach the client
    int unboundSessionMs = 60'000;
    int dataSyncMs = 100;
    int longestDataSyncMs = 5000;
    int sessionSaveMs = 60'000;
    int udpCryptKeyMs = 3'600'000;
    int certificateCheckMs = 5000;
    int mailMs = 15'000; // until a mail is given up
    int verificationCodeMs = 300'000;
    int directoryLoginMs = 15'000;
};

struct TarnelServerConfig
{
    HostPort m_listenHostPort;
    SslArgs m_sslArgs;
    bool m_isCloudModeEnabled = false;
    QString m_attachmentsDir;
    QString m_caBundlePath = "/etc/ssl/certs/ca-certificates.crt"; // for the mail server and the directory
    QString m_webRootDir;                                          // empty for the built-in web client
    int m_webApiUserSessionTimeoutInSeconds = 0;
    int m_mobileUserSessionTimeoutInSeconds = 0;
    PushConfig m_push;
    ServerDelays m_delays;
};
