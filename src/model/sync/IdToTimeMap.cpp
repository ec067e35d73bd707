/*
 * Implements a map as a list of entries with strictly ascending ids. The constructor establishes
 * that order, and insert and remove preserve it. Lookups are binary searches that depend on it,
 * and bytes() exposes the same memory without conversion.
 */
#include "model/sync/IdToTimeMap.h"

#include "common/LogText.h"

#include <QStringList>

#include <bit>
#include <cstring>

// bytes() and entriesOf() copy or view memory directly, so padding or another byte order would
// change the stored form.
static_assert(std::endian::native == std::endian::little && sizeof(IdAndTime) == 16,
              "The entries in memory are their own byte form");

IdToTimeMap::IdToTimeMap(QList<Entry> entries, Repeated repeated) : m_entries(std::move(entries))
{
    // Using >= catches repeated ids as well as descending ones, so a list that passes needs no
    // further work.
    const auto isOutOfOrder = [](const Entry& a, const Entry& b) { return a.id >= b.id; };
    if (std::adjacent_find(begin(), end(), isOutOfOrder) == end())
        return;

    // The erasure below keeps the first of equal ids, so reversing makes the last one win. From
    // 5:10, 3:7, 5:20 come 5:20, 3:7, 5:10, then sorted 3:7, 5:20, 5:10, and 5:20 stays. The sort
    // has to be stable for this.
    if (repeated == Repeated::LastStays)
        std::reverse(m_entries.begin(), m_entries.end());
    std::stable_sort(m_entries.begin(), m_entries.end(),
                     [](const Entry& a, const Entry& b) { return a.id < b.id; });
    const auto haveSameId = [](const Entry& a, const Entry& b) { return a.id == b.id; };
    m_entries.erase(std::unique(m_entries.begin(), m_entries.end(), haveSameId), m_entries.end());
}

void IdToTimeMap::insert(qint64 id, qint64 utcMillis)
{
    if (isEmpty() || m_entries.constLast().id < id) {
        m_entries.append({id, utcMillis});
        return;
    }
    // The last id is not less than the given one here, so the index always points at an entry. An
    // index also survives the list detaching from shared memory, which an iterator would not.
    const qsizetype index = lowerBound(id) - begin();
    if (m_entries.at(index).id == id)
        m_entries[index].utcMillis = utcMillis;
    else
        m_entries.insert(index, {id, utcMillis});
}

void IdToTimeMap::remove(qint64 id)
{
    if (const const_iterator entry = find(id); entry != end())
        m_entries.removeAt(entry - begin());
}

qint64 IdToTimeMap::value(qint64 id, qint64 defaultValue) const
{
    const const_iterator entry = find(id);
    return entry != end() ? entry->utcMillis : defaultValue;
}

IdToTimeMap::const_iterator IdToTimeMap::find(qint64 id) const
{
    // Gives the next larger id when the wanted one is absent: with ids 3 and 8, a search for 5
    // lands on 8, hence the comparison.
    const const_iterator entry = lowerBound(id);
    return entry != end() && entry->id == id ? entry : end();
}

IdToTimeMap::const_iterator IdToTimeMap::lowerBound(qint64 id) const
{
    return std::partition_point(begin(), end(), [id](const Entry& entry) { return entry.id < id; });
}

IdToTimeMap::const_iterator IdToTimeMap::upperBound(qint64 id) const
{
    return std::partition_point(begin(), end(), [id](const Entry& entry) { return entry.id <= id; });
}

QByteArrayView IdToTimeMap::bytes() const
{
    // A view of the list's own memory, which copies nothing.
    return {reinterpret_cast<const char*>(m_entries.constData()), size() * qsizetype(sizeof(Entry))};
}

QList<IdToTimeMap::Entry> IdToTimeMap::entriesOf(QByteArrayView bytes)
{
    QList<Entry> entries(bytes.size() / qsizetype(sizeof(Entry)));
    // An empty view may have a null pointer, which memcpy must not be given even for zero bytes.
    if (!entries.isEmpty())
        std::memcpy(entries.data(), bytes.data(), entries.size() * sizeof(Entry));
    return entries;
}

QList<qint64> IdToTimeMap::idsOf(const_iterator first, const_iterator last)
{
    QList<qint64> ids(last - first);
    std::transform(first, last, ids.begin(), [](const Entry& entry) { return entry.id; });
    return ids;
}

QString IdToTimeMap::entriesText() const
{
    return logTextOfEach(begin(), end(), [](const Entry& entry) {
        return QString("%1:%2").arg(entry.id).arg(entry.utcMillis);
    });
}
