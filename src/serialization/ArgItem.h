// The byte form of a single item of an ArgList: one type byte, then a little-endian payload.
//
// `checkedEnd` is the one place where bytes from outside are doubted. Everything else here believes what it
// reads, and may only be given items that have passed it.
#pragma once

#include "serialization/ArgType.h"

#include <QRect>
#include <QStringList>
#include <QtEndian>

#include <array>

namespace arg_item {

// The type byte and the int32 that tells the length of what follows.
inline constexpr qsizetype CountedHeaderSize = 5;

// The Int16 item that begins an entry of an ArgMap.
inline constexpr qsizetype KeySize = 3;

// Nothing that we write nests at all. The limit keeps hostile input from exhausting the stack.
inline constexpr int MaxNestingDepth = 64;

// Both are 0 for a type that cannot stand in a list, and for the two that have a structure of their own.
struct Layout
{
    quint8 fixedSize = 0;   // of the whole item
    quint8 elementSize = 0; // of each of the counted elements
};

extern const std::array<Layout, 256> layouts; // by the type byte

inline const char* endOfCounted(const char* at, const char* limit, qsizetype elementSize)
{
    if (limit - at < qsizetype(sizeof(qint32)))
        return nullptr;
    const qsizetype size = qFromLittleEndian<qint32>(at) * elementSize;
    at += sizeof(qint32);
    return size >= 0 && size <= limit - at ? at + size : nullptr;
}

const char* endOfStructured(const char* item, const char* limit, int depth);

// Where the item that begins at `item` ends; nullptr if it is malformed or does not end by `limit`.
inline const char* checkedEnd(const char* item, const char* limit, int depth = 0)
{
    if (item >= limit)
        return nullptr;
    const Layout layout = layouts[quint8(*item)];
    if (layout.fixedSize > 0)
        return layout.fixedSize <= limit - item ? item + layout.fixedSize : nullptr;
    if (layout.elementSize > 0)
        return endOfCounted(item + 1, limit, layout.elementSize);
    return endOfStructured(item, limit, depth);
}

// The number of items in the bytes; -1 if they are not a complete, well-formed list.
qint64 checkedCount(QByteArrayView bytes);

// Each `read` takes the payload at `at` and moves `at` behind it.

template<class T>
requires std::is_arithmetic_v<T>
void read(const char*& at, T* value)
{
    if constexpr (std::same_as<T, bool>)
        *value = *at != 0;
    else
        *value = qFromLittleEndian<T>(at);
    at += sizeof(T);
}

inline qint32 readInt32(const char*& at)
{
    qint32 value = 0;
    read(at, &value);
    return value;
}

inline QByteArrayView readCountedBytes(const char*& at)
{
    const qint32 size = readInt32(at);
    return QByteArrayView(std::exchange(at, at + size), size);
}

template<class T>
requires std::is_arithmetic_v<T>
void read(const char*& at, QList<T>* values)
{
    *values = QList<T>(readInt32(at));
    if (!values->isEmpty())
        qFromLittleEndian<T>(at, values->size(), values->data());
    at += values->size() * sizeof(T);
}

void read(const char*& at, QByteArray* bytes);
void read(const char*& at, QString* text);
void read(const char*& at, QStringList* texts);
void read(const char*& at, ArgList* list);
void read(const char*& at, QPoint* point);
void read(const char*& at, QSize* size);
void read(const char*& at, QRect* rect);

} // namespace arg_item
