// The one place that says what a page is and what its checksum covers. Clients compute the same.
#pragma once

#include "common/Sha1.h"
#include "model/sync/IdToTimeMap.h"

#include <span>

// Shows `take` the entries and the digest of each page in turn. The page size is positive.
template<class Function>
void hashPages(std::span<const IdAndTime> entries, qint64 pageSize, const Function& take)
{
    while (!entries.empty()) {
        const std::span page = entries.first(std::min<size_t>(pageSize, entries.size()));
        take(page, Sha1::digestOf(std::as_bytes(page)));
        entries = entries.subspan(page.size());
    }
}
