/*
 * Builds push notification options from defaults or from bytes in either of two forms, and derives
 * from them what Android clients get. The defaults and the older byte form share one helper, which
 * leaves the custom accounts switched off.
 */
#include "model/settings/ServerPushNotificationOptions.h"

namespace {

ServerPushNotificationOptions forBothPlatforms(bool isEnabled)
{
    ServerPushNotificationOptions options;
    options.m_isNull = false;
    options.m_isPushNotificationsEnabledForAndroid = isEnabled;
    options.m_isPushNotificationsEnabledForIOS = isEnabled;
    return options;
}

} // namespace

const ServerPushNotificationOptions& ServerPushNotificationOptions::defaultValue()
{
    static const ServerPushNotificationOptions defaults = forBothPlatforms(true);
    return defaults;
}

ServerPushNotificationOptions ServerPushNotificationOptions::fromByteArray(const QByteArray& bytes)
{
    ArgReader olderForm(bytes);
    const bool isEnabled = olderForm.nextBool();
    // The older form is a single bool with nothing behind it. Bytes that go on after the bool, or
    // do not start with one, are read as the full record.
    if (!olderForm.hasError() && !olderForm.hasNext())
        return forBothPlatforms(isEnabled);
    return SettingsRecord::fromByteArray(bytes);
}

FirebaseOptions ServerPushNotificationOptions::toFirebaseOptions() const
{
    if (!m_isUseCustomPushOptionsForAndroid)
        return {};
    const CustomPushOptionsForAndroid& android = m_customPushOptionsForAndroid;
    return FirebaseOptions::of(android.m_projectId, android.m_applicationId, android.m_apiKey);
}

void ServerPushNotificationOptions::setPrivateKeyInCustomPushOptionsForAndroid(
    const QString& privateKey, ServerPushNotificationOptions* options)
{
    // The record counts as present from here on, even when the key passed in is empty.
    options->m_customPushOptionsForAndroid.m_isNull = false;
    options->m_customPushOptionsForAndroid.m_privateKey = privateKey;
}
