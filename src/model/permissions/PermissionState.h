// What one level (the server, a room, a user) says about one permission.
#pragma once

#include "common/EnumValue.h"

class PermissionState : public EnumValue<PermissionState>
{
public:
    enum Value : qint8 { Denied, Granted, Inherited };
    static constexpr EnumRow rows[] = {{Denied, "Denied"}, {Granted, "Granted"}, {Inherited, "Inherited"}};
    static constexpr const char* unknownNumberText = "Unexpected intValue:";

    constexpr PermissionState(Value value = Inherited) : EnumValue(value) {}

    constexpr bool isGranted() const { return value() == Granted; }

    // A later level decides, unless it leaves the decision to the earlier ones.
    constexpr PermissionState overriddenBy(PermissionState later) const
    {
        return later.value() == Inherited ? *this : later;
    }
};
