// Takes ids out of a sorted list. Each single removal moves all that lies behind it, so for more than a few
// the list is made anew.
#pragma once

#include "model/sync/IdToTimeMap.h"

namespace storage_cache_impl {

inline constexpr qsizetype MaxSingleRemovals = 16;

// From a set of ids, or from a map with a time for each.
template<class SortedList>
void removeAll(SortedList* list, const FlatSet<qint64>& ids)
{
    if (ids.size() <= MaxSingleRemovals) {
        for (const qint64 id : ids)
            list->remove(id);
        return;
    }

    // Lists of a million entries come here for every few thousand deletions, so each stretch between two ids
    // is copied as a whole, into a list that need not grow.
    QList<std::iter_value_t<typename SortedList::const_iterator>> kept(list->size());
    auto end = kept.begin();
    auto next = list->begin();
    for (const qint64 id : ids) {
        end = std::copy(next, list->lowerBound(id), end);
        next = list->lowerBound(id + 1);
    }
    end = std::copy(next, list->end(), end);
    kept.erase(end, kept.end());
    *list = SortedList(std::move(kept));
}

} // namespace storage_cache_impl
