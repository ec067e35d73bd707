// What the levels say about a permission, and what that comes to.
#pragma once

#include "common/EnumValue.h"

#include <QVarLengthArray>

// What one level (the server, a room, a user) says about one permission.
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

// One permission across its levels, from the basic level up. A later level overrides the earlier ones unless
// it is Inherited. A restricting level can deny but never grant, and the level after it cannot grant what was
// denied before it.
class PermissionStateChain
{
public:
    // The server, the room and the member. A chain of so many levels allocates nothing.
    static constexpr qsizetype UsualLevelCount = 3;

    // A state that the level may not select is kept as Inherited, or as Denied where that is ruled out too.
    // The first level is taken as it is.
    void append(PermissionState state, bool isRestricting);

    // What all the levels together come to.
    PermissionState derivativeState() const { return resolvedUpTo(m_levels.size()); }

    // The rest is about the last level. A lone level inherits its own state.
    PermissionState selectedState() const;
    PermissionState inheritedState() const;
    bool hasInheritedState() const { return m_levels.size() > 1; }
    QList<PermissionState> validSelectedStates() const;

    // Unchecked. The chain must have a level.
    void setSelectedState(PermissionState state) { m_levels.last().state = state; }

    // Compares the states only.
    bool operator==(const PermissionStateChain& other) const;

private:
    struct Level
    {
        PermissionState state;
        bool isRestricting = false;
    };

    PermissionState resolvedUpTo(qsizetype levelCount) const;
    PermissionState inheritedBy(qsizetype levelIndex) const;
    bool isSelectable(PermissionState state) const;

    QVarLengthArray<Level, UsualLevelCount> m_levels;
};
