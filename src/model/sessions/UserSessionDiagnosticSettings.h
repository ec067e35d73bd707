// Which of its own media a session gets sent back, so that a user can try his devices.
#pragma once

#include "serialization/Fields.h"

struct UserSessionDiagnosticSettings : SettingsRecord<UserSessionDiagnosticSettings>
{
    static constexpr bool isWrittenWhenNull = true;

    bool m_isVoiceEchoEnabled = false;
    bool m_isScreenSharingEchoEnabled = false;
    bool m_isVideoEchoEnabled = false;

    FIELDS(m_isVoiceEchoEnabled, m_isScreenSharingEchoEnabled, m_isVideoEchoEnabled)

    // Also reads the older form, which has no video echo.
    static UserSessionDiagnosticSettings fromByteArray(const QByteArray& bytes);
};
