/*
 * Times the paging and checksum of a million ids and times, first in full and then after one added
 * message, for several page sizes. The baseline is a plain SHA-1 over the bytes of such a map.
 */
#include "Figure.h"
#include "common/Sha1.h"
#include "model/sync/EntityIdToLastModifiedMap.h"
#include "model/sync/SummaryChecksum.h"

namespace {

// The first is what a client gets that names no size.
constexpr qint64 PageSizes[] = {10, 100, 1000};

EntityIdToLastModifiedMap largeRoom()
{
    // The ids run 1, 4, 7 up to 2,999,998, and the times lie 997 apart.
    EntityIdToLastModifiedMap map;
    for (qint64 i = 0; i < 1'000'000; ++i)
        map.insert(3 * i + 1, 1'700'000'000'000 + 997 * i);
    return map;
}

} // namespace

// The baseline hashes the ids and times of the room in one piece, with the same SHA-1.
FIGURE(model, pagesOfAMillionMessages)
{
    const EntityIdToLastModifiedMap map = largeRoom();
    for (const qint64 pageSize : PageSizes) {
        const Times times =
            timeBoth([&] { keep(EntityPageList(map.paginate(pageSize)).calculateChecksum()); },
                     [&] { keep(Sha1::digestOf(map.bytes())); });
        report(QString("pages of %1 and their summary, 1,000,000 messages").arg(pageSize), times, atMost(2));
    }
}

FIGURE(model, summaryAfterANewMessage)
{
    for (const qint64 pageSize : PageSizes) {
        EntityIdToLastModifiedMap map = largeRoom();
        SummaryChecksum summary(pageSize);
        summary.calculate(map);
        qint64 id = map.entityIds().last();
        // noteChange comes between insert and calculate, as it tells the summary which id is new.
        const auto addMessage = [&] {
            map.insert(++id, 0);
            summary.noteChange(id);
            keep(summary.calculate(map));
        };
        // addMessage makes its map longer with each run, so the baseline hashes a map of its own
        // that keeps its size.
        const EntityIdToLastModifiedMap unchanged = largeRoom();
        const Times times = timeBoth(addMessage, [&] { keep(Sha1::digestOf(unchanged.bytes())); });
        report(QString("summary after a new message, pages of %1").arg(pageSize), times);
    }
}
