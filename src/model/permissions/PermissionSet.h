// What GlobalPermissions and RoomPermissions have in common: a record whose fields are all permission states,
// one byte each, and the chain that resolves the levels of such a record permission by permission.
#pragma once

#include "common/ReadBudget.h"
#include "model/permissions/PermissionStateChain.h"
#include "serialization/Fields.h"

template<class Set>
struct PermissionSet : KeyedRecord<Set>
{
    static const Set& allGranted() { return filledWith<PermissionState::Granted>(); }
    static const Set& allDenied() { return filledWith<PermissionState::Denied>(); }

    // The states in the order of the fields.
    auto states() const
    {
        return std::apply([](auto... state) { return std::array{state...}; }, this->self().fields());
    }

protected:
    // A permission that the bytes do not name is Inherited.
    static bool readStates(const QByteArray& bytes, Set* permissions)
    {
        Set result;
        if (!KeyedRecord<Set>::readKeys(bytes, result)) {
            if (ReadBudget::mayComplain())
                qCritical() << "ArgMap::fromByteArray failed";
            return false;
        }
        *permissions = result;
        return true;
    }

private:
    template<PermissionState::Value state>
    static const Set& filledWith()
    {
        static const Set filled = [] {
            Set permissions;
            forEachField(permissions.fields(), [](PermissionState& field) { field = state; });
            return permissions;
        }();
        return filled;
    }
};

template<class Set>
class PermissionSetChain
{
public:
    // One permission across the levels: chainOf(&RoomPermissions::m_canSendNudge).
    PermissionStateChain chainOf(PermissionState Set::*permission) const
    {
        PermissionStateChain chain;
        for (const Level& level : m_levels)
            chain.append(level.permissions.*permission, level.isRestricting);
        return chain;
    }

    Set derivative() const
    {
        std::array<PermissionStateChain, std::tuple_size_v<decltype(Set().states())>> chains;
        for (const Level& level : m_levels) {
            auto chain = chains.begin();
            for (const PermissionState state : level.permissions.states())
                (chain++)->append(state, level.isRestricting);
        }
        Set result;
        auto chain = chains.cbegin();
        forEachField(result.fields(), [&](PermissionState& field) { field = (chain++)->derivativeState(); });
        return result;
    }

protected:
    struct Level
    {
        Set permissions;
        bool isRestricting = false;
    };

    QVarLengthArray<Level, PermissionStateChain::UsualLevelCount> m_levels;
};
