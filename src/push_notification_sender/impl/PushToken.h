// What lets this server send through a push service.
#pragma once

#include "common/Secret.h"

enum class PushPlatform { Android, iOS };

struct PushToken
{
    Secret<QByteArray> m_accessToken;
    QByteArray m_audience; // the project for FCM, the topic for APNs
    int m_lifetimeInSeconds = 0;
};
