// One permission across its levels, from the basic level up. A later level overrides the earlier ones unless
// it is Inherited. A restricting level can deny but never grant, and the level after it cannot grant what was
// denied before it.
#pragma once

#include "model/permissions/PermissionState.h"

#include <QVarLengthArray>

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
