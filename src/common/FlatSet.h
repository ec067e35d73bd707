// The set of the whole system: unique values, ascending, in one implicitly shared list. Lookup is a binary
// search, and a set that is built from ascending values only ever appends.
#pragma once

#include <QList>

#include <algorithm>
#include <iterator>

template<class T>
class FlatSet
{
public:
    using value_type = T;
    using const_iterator = typename QList<T>::const_iterator;

    FlatSet() = default;
    FlatSet(QList<T> values) : m_values(std::move(values)) { sortAndRemoveDuplicates(&m_values); }
    FlatSet(std::initializer_list<T> values) : FlatSet(QList<T>(values)) {}

    static void sortAndRemoveDuplicates(QList<T>* values)
    {
        const auto isOutOfOrder = [](const T& a, const T& b) { return !(a < b); };
        if (std::adjacent_find(values->cbegin(), values->cend(), isOutOfOrder) == values->cend())
            return;
        std::sort(values->begin(), values->end());
        values->erase(std::unique(values->begin(), values->end()), values->end());
    }

    static FlatSet symmetricDifference(const FlatSet& a, const FlatSet& b)
    {
        FlatSet result;
        result.m_values.reserve(std::max(a.size(), b.size()) / 2);
        std::set_symmetric_difference(a.begin(), a.end(), b.begin(), b.end(),
                                      std::back_inserter(result.m_values));
        return result;
    }

    void insert(const T& value)
    {
        if (isEmpty() || last() < value) {
            m_values.append(value);
            return;
        }
        const const_iterator place = lowerBound(value);
        if (value < *place)
            m_values.insert(place - begin(), value);
    }

    void remove(const T& value)
    {
        const const_iterator place = lowerBound(value);
        if (place != end() && *place == value)
            m_values.removeAt(place - begin());
    }

    FlatSet& unite(const FlatSet& other)
    {
        if (other.isEmpty())
            return *this;
        if (isEmpty())
            return *this = other;

        QList<T> values;
        values.reserve(size() + other.size());
        std::set_union(begin(), end(), other.begin(), other.end(), std::back_inserter(values));
        m_values = std::move(values);
        return *this;
    }

    FlatSet intersected(const FlatSet& other) const
    {
        FlatSet result;
        std::set_intersection(begin(), end(), other.begin(), other.end(),
                              std::back_inserter(result.m_values));
        return result;
    }

    FlatSet without(const FlatSet& other) const
    {
        FlatSet result;
        std::set_difference(begin(), end(), other.begin(), other.end(), std::back_inserter(result.m_values));
        return result;
    }

    void clear() { m_values.clear(); }

    bool contains(const T& value) const { return std::binary_search(begin(), end(), value); }
    qsizetype size() const { return m_values.size(); }
    bool isEmpty() const { return m_values.isEmpty(); }
    const T& first() const { return m_values.constFirst(); }
    const T& last() const { return m_values.constLast(); }
    const QList<T>& toList() const { return m_values; }

    const_iterator begin() const { return m_values.cbegin(); }
    const_iterator end() const { return m_values.cend(); }

    // The first value that is not less than the given one.
    const_iterator lowerBound(const T& value) const { return std::lower_bound(begin(), end(), value); }

    // QList's own comparison hands memcmp a null pointer when an emptied list meets one that was never
    // filled.
    bool operator==(const FlatSet& other) const
    {
        return std::equal(begin(), end(), other.begin(), other.end());
    }

private:
    QList<T> m_values;
};
