// Ids with a time each, ascending by id, in one implicitly shared list. The list's memory is the form in
// which such maps are stored, sent and hashed: 16 bytes an entry, little-endian. Ids rise with time, so
// nearly every insertion appends.
//
//     for (const auto& [id, utcMillis] : map)
#pragma once

#include "common/FlatSet.h"

#include <QByteArray>
#include <QString>

struct IdAndTime
{
    qint64 id = 0;
    qint64 utcMillis = 0;

    bool operator==(const IdAndTime&) const = default;
};

Q_DECLARE_TYPEINFO(IdAndTime, Q_RELOCATABLE_TYPE);

class IdToTimeMap
{
public:
    using Entry = IdAndTime;
    using const_iterator = QList<Entry>::const_iterator;

    enum class Repeated { LastStays, FirstStays };

    IdToTimeMap() = default;

    // The entries may come in any order, and an id more than once.
    explicit IdToTimeMap(QList<Entry> entries, Repeated repeated = Repeated::LastStays);
    IdToTimeMap(std::initializer_list<Entry> entries) : IdToTimeMap(QList<Entry>(entries)) {}

    // Replaces the time of an id that is there already.
    void insert(qint64 id, qint64 utcMillis);
    void remove(qint64 id);
    void clear() { m_entries.clear(); }
    void reserve(qsizetype size) { m_entries.reserve(size); }

    bool contains(qint64 id) const { return find(id) != end(); }
    qint64 value(qint64 id, qint64 defaultValue = 0) const;
    QList<qint64> keys() const { return idsOf(begin(), end()); }
    qsizetype size() const { return m_entries.size(); }
    bool isEmpty() const { return m_entries.isEmpty(); }

    const_iterator begin() const { return m_entries.cbegin(); }
    const_iterator end() const { return m_entries.cend(); }
    const_iterator find(qint64 id) const;

    // The first entry whose id is not less, and the first whose id is greater.
    const_iterator lowerBound(qint64 id) const;
    const_iterator upperBound(qint64 id) const;

    // The byte form where it lies: valid until the map changes.
    QByteArrayView bytes() const;
    QByteArray toByteArray() const { return bytes().toByteArray(); }

    bool operator==(const IdToTimeMap&) const = default;

protected:
    // Bytes behind the last whole entry are ignored.
    static QList<Entry> entriesOf(QByteArrayView bytes);
    static QList<qint64> idsOf(const_iterator first, const_iterator last);

    // "5:1000, 9:1500"
    QString entriesText() const;

private:
    QList<Entry> m_entries;
};
