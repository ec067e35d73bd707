#include "model/permissions/PermissionStateChain.h"

void PermissionStateChain::append(PermissionState state, bool isRestricting)
{
    m_levels.append({state, isRestricting});
    if (!hasInheritedState() || isSelectable(state))
        return;
    setSelectedState(isSelectable(PermissionState::Inherited) ? PermissionState::Inherited
                                                              : PermissionState::Denied);
}

PermissionState PermissionStateChain::selectedState() const
{
    return m_levels.isEmpty() ? PermissionState() : m_levels.last().state;
}

PermissionState PermissionStateChain::inheritedState() const
{
    return m_levels.isEmpty() ? PermissionState() : inheritedBy(m_levels.size() - 1);
}

QList<PermissionState> PermissionStateChain::validSelectedStates() const
{
    QList<PermissionState> states;
    if (m_levels.isEmpty())
        return states;
    for (const PermissionState state : PermissionState::all()) {
        if (isSelectable(state))
            states.append(state);
    }
    return states;
}

bool PermissionStateChain::operator==(const PermissionStateChain& other) const
{
    const auto hasSameState = [](const Level& a, const Level& b) { return a.state == b.state; };
    return std::equal(m_levels.begin(), m_levels.end(), other.m_levels.begin(), other.m_levels.end(),
                      hasSameState);
}

PermissionState PermissionStateChain::resolvedUpTo(qsizetype levelCount) const
{
    PermissionState state = PermissionState::Inherited;
    for (qsizetype index = 0; index < levelCount; ++index)
        state = state.overriddenBy(m_levels[index].state);
    return state;
}

PermissionState PermissionStateChain::inheritedBy(qsizetype levelIndex) const
{
    return resolvedUpTo(std::max<qsizetype>(levelIndex, 1));
}

bool PermissionStateChain::isSelectable(PermissionState state) const
{
    const qsizetype last = m_levels.size() - 1;
    const bool isRestricting = m_levels[last].isRestricting;
    const auto followsDenial = [&] {
        return last > 0 && m_levels[last - 1].isRestricting
               && inheritedBy(last - 1) == PermissionState::Denied;
    };
    if (state == PermissionState::Granted)
        return !isRestricting && !followsDenial();
    if (state == PermissionState::Inherited)
        return last > 0 && !(isRestricting && followsDenial());
    return true;
}
