// Whether an account may be used.
#pragma once

#include "common/EnumValue.h"

class UserStatus : public EnumValue<UserStatus>
{
public:
    enum Value : qint8 { Active, Suspended, DeletionInProgress };
    static constexpr EnumRow rows[] = {
        {Active, "Active"},
        {Suspended, "Suspended"},
        {DeletionInProgress, "DeletionInProgress"},
    };
    static constexpr const char* unknownNumberText = "Unexpected intValue:";

    // A damaged number must not let anybody in.
    static constexpr Value fallback = Suspended;

    constexpr UserStatus(Value value = Active) : EnumValue(value) {}

    // Never to the same status, and out of a deletion only into suspension.
    bool isTransitionAllowed(UserStatus newStatus) const;
};
