#include "model/sessions/UserSessionDiagnosticSettings.h"

UserSessionDiagnosticSettings UserSessionDiagnosticSettings::fromByteArray(const QByteArray& bytes)
{
    ArgReader olderForm(bytes);
    const bool isVoiceEchoEnabled = olderForm.nextBool();
    const bool isScreenSharingEchoEnabled = olderForm.nextBool();
    if (!olderForm.hasError() && !olderForm.hasNext())
        return of(isVoiceEchoEnabled, isScreenSharingEchoEnabled, false);
    return SettingsRecord::fromByteArray(bytes);
}
