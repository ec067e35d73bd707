/*
 * Looks up missing picture times in slices and hashes them into a checksum.
 */
#include "engine/PictureTimes.h"

#include "common/Sha1.h"
#include "model/sync/IdToTimeMap.h"

bool PictureTimes::load(const FlatSet<qint64>& ids, QDeadlineTimer end)
{
    for (const qint64 id : ids) {
        if (m_timeById.contains(id))
            continue;
        // Asked only for a missing id, so an expired deadline still gives true if all are kept.
        if (end.hasExpired())
            return false;
        m_timeById.insert(id, m_lookUp(id));
    }
    return true;
}

QByteArray PictureTimes::checksum(const FlatSet<qint64>& ids)
{
    load(ids, QDeadlineTimer::Forever);
    QList<IdAndTime> pictures;
    pictures.reserve(ids.size());
    for (const qint64 id : ids) {
        const qint64 utcMillis = m_timeById.value(id);
        // The -1 is kept too, which spares another lookup, but stays out of the checksum.
        if (utcMillis != -1)
            pictures.append({id, utcMillis});
    }
    return Sha1::hash(IdToTimeMap(std::move(pictures)).bytes());
}
