// Whether one session wants push notifications, and in which presence statuses of its user.
#pragma once

#include "common/Record.h"
#include "model/sessions/PresenceStatus.h"

struct UserPushNotificationOptions : Record<UserPushNotificationOptions>
{
    bool m_isPushNotificationsEnabled = true;

    // The numbers as the client sent them, unknown ones included.
    FlatSet<qint8> m_presenceStatusesWithPushEnabled = defaultStatuses();

    FIELDS(m_isPushNotificationsEnabled, m_presenceStatusesWithPushEnabled)

    QByteArray toByteArray() const;

    // Empty bytes give the defaults. So do unreadable ones, which are logged.
    static UserPushNotificationOptions fromByteArray(const QByteArray& bytes);

private:
    static FlatSet<qint8> defaultStatuses();
};
