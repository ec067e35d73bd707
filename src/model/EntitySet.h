// Entities in one implicitly shared list, ascending by their primary key, with no key twice. An entity names
// its key in a free function, and its set adds the queries that are its own:
//
//     inline qint64 primaryKey(const Room& room) { return room.m_roomId; }
//
//     class RoomSet : public EntitySet<Room>
//     {
//     public:
//         using EntitySet::EntitySet;
//         RoomSet roomsByRoomIds(const FlatSet<qint64>& roomIds) const { return selectByIds(roomIds); }
//     };
#pragma once

#include "common/FlatSet.h"

#include <functional>

template<class T>
class EntitySet
{
public:
    using Key = decltype(primaryKey(std::declval<const T&>()));
    using value_type = T;
    using const_iterator = typename QList<T>::const_iterator;

    EntitySet() = default;

    // Of several entities with one key the last stays, as if they had been inserted one by one.
    EntitySet(QList<T> entities) : m_entities(std::move(entities)) { sortByPrimaryKeyAndRemoveDuplicates(); }
    EntitySet(std::initializer_list<T> entities) : EntitySet(QList<T>(entities)) {}

    // Replaces the entity with the same key, if there is one.
    void insert(const T& entity)
    {
        const Key key = primaryKey(entity);
        if (isEmpty() || primaryKey(last()) < key) {
            m_entities.append(entity);
            return;
        }
        const qsizetype index = lowerBound(key) - begin();
        if (primaryKey(at(index)) == key)
            m_entities.replace(index, entity);
        else
            m_entities.insert(index, entity);
    }

    void remove(const Key& key)
    {
        if (const T* entity = lookUp(key))
            m_entities.removeAt(entity - m_entities.constData());
    }

    template<class Predicate>
    void removeIf(const Predicate& isUnwanted)
    {
        m_entities.removeIf(isUnwanted);
    }

    void clear() { m_entities.clear(); }

    // The entity where it lies, or nullptr. Valid until the set is changed or goes.
    const T* lookUp(const Key& key) const
    {
        const const_iterator place = lowerBound(key);
        return place != end() && primaryKey(*place) == key ? &*place : nullptr;
    }

    // A copy of the entity, or the null entity.
    T find(const Key& key) const
    {
        const T* entity = lookUp(key);
        return entity ? *entity : T();
    }

    bool contains(const Key& key) const { return lookUp(key) != nullptr; }

    FlatSet<Key> ids() const
    {
        QList<Key> keys;
        keys.reserve(size());
        for (const T& entity : m_entities)
            keys.append(primaryKey(entity));
        return keys;
    }

    // The selections are in order, so that making a set of one sorts nothing.
    template<class Predicate>
    QList<T> select(const Predicate& isWanted) const
    {
        QList<T> selection;
        std::copy_if(begin(), end(), std::back_inserter(selection), isWanted);
        return selection;
    }

    // One search for each key: asking for a few is cheap however large the set is.
    QList<T> selectByIds(const FlatSet<Key>& keys) const
    {
        QList<T> selection;
        selection.reserve(std::min(size(), keys.size()));
        for (const Key& key : keys) {
            if (const T* entity = lookUp(key))
                selection.append(*entity);
        }
        return selection;
    }

    qsizetype size() const { return m_entities.size(); }
    bool isEmpty() const { return m_entities.isEmpty(); }
    const T& at(qsizetype index) const { return m_entities.at(index); }
    const T& first() const { return m_entities.constFirst(); }
    const T& last() const { return m_entities.constLast(); }
    const QList<T>& toList() const { return m_entities; }

    const_iterator begin() const { return m_entities.cbegin(); }
    const_iterator end() const { return m_entities.cend(); }

    // The first entity whose key is not less than the given one.
    const_iterator lowerBound(const Key& key) const
    {
        return std::partition_point(begin(), end(),
                                    [&](const T& entity) { return primaryKey(entity) < key; });
    }

    bool operator==(const EntitySet& other) const { return m_entities == other.m_entities; }

private:
    void sortByPrimaryKeyAndRemoveDuplicates()
    {
        const auto isBefore = [](const T& a, const T& b) { return primaryKey(a) < primaryKey(b); };
        if (std::adjacent_find(begin(), end(), std::not_fn(isBefore)) == end())
            return;
        std::stable_sort(m_entities.begin(), m_entities.end(), isBefore);

        // From the back, so that the last of each run is the one that stays.
        const auto hasSameKey = [](const T& a, const T& b) { return primaryKey(a) == primaryKey(b); };
        const auto firstKept = std::unique(m_entities.rbegin(), m_entities.rend(), hasSameKey).base();
        m_entities.erase(m_entities.begin(), firstKept);
    }

    QList<T> m_entities;
};
