// A map from a 16-bit key to one typed value: the form of the records that may gain fields. Its bytes are an
// ArgList of pairs, ascending by key: the key as an Int16, and a ByteArray that holds the value's item.
//
// Records with fixed keys use that form without building the map: see KeyedRecord.
#pragma once

#include "serialization/ArgList.h"

#include <QMap>

#include <span>

class ArgMap
{
public:
    // False, with the target untouched, for malformed bytes. Of two entries with one key the later counts.
    [[nodiscard]] static bool fromByteArray(const QByteArray& bytes, ArgMap* target);
    QByteArray toByteArray() const;

    // Finds the items of the keys from firstKey on where they lie in the bytes; a missing key's stays empty.
    [[nodiscard]] static bool findItems(QByteArrayView bytes, qint16 firstKey,
                                        std::span<QByteArrayView> items);

    template<ArgValue T>
    void insert(qint16 key, const T& value)
    {
        ArgList item;
        item.append(value);
        m_items.insert(key, item);
    }

    // False, with the value untouched, unless the key has a value of exactly this type.
    template<ArgValue T>
    bool get(qint16 key, T* value) const
    {
        return m_items.value(key).get(0, value);
    }

    // clang-format off
#define ARG_MAP_FUNCTIONS(Name, T)                                                                           \
    void insert##Name(qint16 key, const T& value) { insert(key, value); }                                    \
    bool get##Name(qint16 key, std::same_as<T> auto* value) const { return get(key, value); }                \
    T get##Name(qint16 key, T defaultValue) const { get(key, &defaultValue); return defaultValue; }
    ARG_VALUE_TYPES(ARG_MAP_FUNCTIONS)
#undef ARG_MAP_FUNCTIONS
    // clang-format on

    qsizetype size() const
    {
        return m_items.size();
    }
    void clear()
    {
        m_items.clear();
    }
    QString toString() const;

    bool operator==(const ArgMap& other) const
    {
        return m_items == other.m_items;
    }

private:
    QMap<qint16, ArgList> m_items;
};
