// Whether people may create their own accounts, and whether they must confirm an e-mail address for it.
#pragma once

#include "serialization/Fields.h"

struct UserSelfRegistrationOptions : SettingsRecord<UserSelfRegistrationOptions>
{
    static constexpr bool isWrittenWhenNull = true;

    bool m_isUserSelfRegistrationEnabled = false;
    bool m_isEmailVerificationRequired = false;

    FIELDS(m_isUserSelfRegistrationEnabled, m_isEmailVerificationRequired)

    static const UserSelfRegistrationOptions& defaultValue()
    {
        static const UserSelfRegistrationOptions bothOff = of(false, false);
        return bothOff;
    }
};
