/*
 * Cuts a map of modification times into the pieces that synchronisation compares: id ranges, the
 * latest ids, and pages with checksums. It relies on the ascending order that IdToTimeMap keeps,
 * so each piece is one contiguous run of entries.
 */
#include "model/sync/EntityIdToLastModifiedMap.h"

#include "model/sync/PageHashing.h"

#include <QDebug>

EntityIdToLastModifiedMap EntityIdToLastModifiedMap::submap(const EntityIdRange& range) const
{
    // With the bounds reversed, first could lie behind last and form no valid range.
    if (range.m_minEntityId > range.m_maxEntityId)
        return {};
    const const_iterator first = lowerBound(range.m_minEntityId);
    const const_iterator last = upperBound(range.m_maxEntityId);
    if (last - first == size())
        return *this; // shares the memory
    return EntityIdToLastModifiedMap(QList<Entry>(first, last));
}

FlatSet<qint64> EntityIdToLastModifiedMap::latestEntityIds(qint64 afterEntityId, qint64 maxCount) const
{
    const qint64 available = end() - upperBound(afterEntityId);
    // With ids 3, 5, 8, 9, an afterEntityId of 4 and a maxCount of 2, three are available and the
    // last two, 8 and 9, are returned.
    const qint64 count = maxCount < 0 ? available : std::min(available, maxCount);
    return idsOf(end() - count, end());
}

QList<EntityPage> EntityIdToLastModifiedMap::paginate(qint64 pageSize) const
{
    // Also keeps the division below from dividing by zero.
    pageSize = std::max<qint64>(pageSize, 1);
    QList<EntityPage> pages;
    pages.reserve(size() / pageSize + 1);
    hashPages({begin(), end()}, pageSize, [&](std::span<const Entry> page, const Sha1::Digest& digest) {
        pages.append(EntityPage::of(page.front().id, page.back().id, digest));
    });
    return pages;
}

bool EntityIdToLastModifiedMap::fromByteArray(const QByteArray& bytes, EntityIdToLastModifiedMap* map)
{
    // An entry takes 16 bytes, so 40 bytes are refused, and the target map stays as it was.
    if (bytes.size() % sizeof(Entry) != 0) {
        qCritical() << "Invalid byteArray.length():" << bytes.size();
        return false;
    }
    *map = EntityIdToLastModifiedMap(entriesOf(bytes), Repeated::FirstStays);
    return true;
}

QString EntityIdToLastModifiedMap::toString() const
{
    return "EntityIdToLastModifiedMap[" + entriesText() + "]";
}
