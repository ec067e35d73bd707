// The two settings that hold a secret which not even an administrator gets back, as they go to a client.
#pragma once

#include "model/settings/DirectoryServerOptions.h"
#include "model/settings/ServerPushNotificationOptions.h"

inline DirectoryServerOptions withoutSecret(DirectoryServerOptions options)
{
    options.m_adminPassword.clear();
    return options;
}

inline ServerPushNotificationOptions withoutSecret(ServerPushNotificationOptions options)
{
    ServerPushNotificationOptions::setPrivateKeyInCustomPushOptionsForAndroid(QString(), &options);
    return options;
}
