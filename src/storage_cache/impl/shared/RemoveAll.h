// Takes ids out of a sorted list. Each single removal moves all that lies behind it, so for more than a few
// the list is made anew.
#pragma once

#include "model/sync/IdToTimeMap.h"

namespace storage_cache_impl {

inline constexpr qsizetype MaxSingleRemovals = 16;

inline void removeAll(FlatSet<qint64>* set, const FlatSet<qint64>& ids)
{
    if (ids.size() > MaxSingleRemovals) {
        *set = set->without(ids);
        return;
    }
    for (const qint64 id : ids)
        set->remove(id);
}

inline void removeAll(IdToTimeMap* map, const FlatSet<qint64>& ids)
{
    if (ids.size() > MaxSingleRemovals) {
        QList<IdAndTime> kept;
        std::ranges::copy_if(*map, std::back_inserter(kept),
                             [&](const IdAndTime& entry) { return !ids.contains(entry.id); });
        *map = IdToTimeMap(std::move(kept));
        return;
    }
    for (const qint64 id : ids)
        map->remove(id);
}

} // namespace storage_cache_impl
