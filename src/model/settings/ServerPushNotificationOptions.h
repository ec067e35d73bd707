// To which platforms push notifications go, and through whose account.
#pragma once

#include "serialization/Fields.h"

// What Android clients need to register with a Firebase project. Every client may know it.
struct FirebaseOptions : Record<FirebaseOptions>
{
    QString m_projectId;
    QString m_applicationId;
    Secret<QString> m_apiKey;

    FIELDS(m_projectId, m_applicationId, m_apiKey)
};

// The service account of the operator's own Firebase project.
struct CustomPushOptionsForAndroid : SettingsRecord<CustomPushOptionsForAndroid>
{
    QString m_projectId;
    QString m_applicationId;
    Secret<QString> m_apiKey;
    QString m_privateKeyId;
    Secret<QString> m_privateKey;
    QString m_clientEmail;
    QString m_tokenUri;

    FIELDS(m_projectId, m_applicationId, m_apiKey, m_privateKeyId, m_privateKey, m_clientEmail, m_tokenUri)
};

// It holds nothing, but has its place in the byte form.
struct CustomPushOptionsForIOS : KeyedRecord<CustomPushOptionsForIOS>
{
    FIELDS()
};

struct ServerPushNotificationOptions : SettingsRecord<ServerPushNotificationOptions>
{
    static constexpr bool isWrittenWhenNull = true;

    bool m_isPushNotificationsEnabledForAndroid = false;
    bool m_isPushNotificationsEnabledForIOS = false;
    bool m_isUseCustomPushOptionsForAndroid = false;
    bool m_isUseCustomPushOptionsForIOS = false;
    CustomPushOptionsForAndroid m_customPushOptionsForAndroid;
    CustomPushOptionsForIOS m_customPushOptionsForIOS;

    FIELDS(m_isPushNotificationsEnabledForAndroid, m_isPushNotificationsEnabledForIOS,
           m_isUseCustomPushOptionsForAndroid, m_isUseCustomPushOptionsForIOS, m_customPushOptionsForAndroid,
           m_customPushOptionsForIOS)

    static const ServerPushNotificationOptions& defaultValue();

    // Also reads the older form: one switch for both platforms.
    static ServerPushNotificationOptions fromByteArray(const QByteArray& bytes);

    bool isPushNotificationsEnabledForAndroidOrIOS() const
    {
        return m_isPushNotificationsEnabledForAndroid || m_isPushNotificationsEnabledForIOS;
    }

    // Empty texts unless the operator's own project is in use.
    FirebaseOptions toFirebaseOptions() const;

    // The key never leaves the server: this takes it out of options that are sent, and puts it back into
    // those that return. The Android record is not null afterwards.
    static void setPrivateKeyInCustomPushOptionsForAndroid(const QString& privateKey,
                                                           ServerPushNotificationOptions* options);
};
