// A list of typed values that is its own byte form: the body of every message and of most stored blobs.
//
//     ArgList args;
//     args.appendInt64(roomId);
//     args.appendString(text);
//     send(args.data());
//
// ArgReader reads a list from front to back. The bytes are always a complete, well-formed list.
#pragma once

#include "serialization/ArgItem.h"

#include <limits>

class ArgList
{
public:
    // Anybody can send an unreadable list. So much of its text is worth a place in the log.
    static constexpr qsizetype MaxLoggedLength = 4000;

    // False, with the target untouched, for bytes that are no list. Shares the bytes and allocates nothing.
    [[nodiscard]] static bool fromByteArray(const QByteArray& bytes, ArgList* target);

    const QByteArray& data() const { return m_bytes; }
    QByteArray takeData() && { return std::move(m_bytes); }
    qint64 size() const { return m_size; }

    // Invalid for an index outside the list.
    ArgType argTypeAt(qint64 index) const;

    template<ArgValue T>
    void append(const T& value)
    {
        ++m_size;
        write(argTypeOf<T>, value);
    }

    // False, with the value untouched, unless there is an item of exactly this type at the index.
    template<ArgValue T>
    bool get(qint64 index, T* value) const
    {
        const char* at = itemAt(index);
        if (!at || *at != argTypeOf<T>)
            return false;
        arg_item::read(++at, value);
        return true;
    }

    // clang-format off
#define ARG_LIST_FUNCTIONS(Name, T)                                                                          \
    void append##Name(const T& value) { append(value); }                                                     \
    bool get##Name(qint64 index, T* value) const { return get(index, value); }
    ARG_VALUE_TYPES(ARG_LIST_FUNCTIONS)
#undef ARG_LIST_FUNCTIONS

    template<std::same_as<qint64> T>
    void appendInt64List(const FlatSet<T>& values) { append(values.toList()); }
    // clang-format on

    // Appends one ByteArray that holds, as a list of their own, the items which the function appends.
    // It spares building that list and copying it.
    template<class Function>
    void appendByteArrayOf(const Function& appendItems)
    {
        writeHeader(ArgType::ByteArray, 0, 0);
        fillByteArray(appendItems);
    }

    // An entry of an ArgMap: the key, then such a ByteArray.
    template<class Function>
    void appendEntry(qint16 key, const Function& appendItem)
    {
        char* at = grow(arg_item::KeySize + arg_item::CountedHeaderSize);
        at[0] = ArgType::Int16;
        qToLittleEndian(key, at + 1);
        at[arg_item::KeySize] = ArgType::ByteArray;
        ++m_size;
        fillByteArray(appendItem);
    }

    void appendByteArrayView(QByteArrayView bytes)
    {
        ++m_size;
        write(ArgType::ByteArray, bytes);
    }

    bool removeAt(qint64 index);
    bool removeLast()
    {
        return removeAt(m_size - 1);
    }
    void clear()
    {
        *this = ArgList();
    }

    // The log text. With a limit, it is cut there and the rest is never built: for lists that anybody can
    // send.
    QString toString(qsizetype maxLength = std::numeric_limits<qsizetype>::max()) const;

    // For a list that may hold a secret anywhere: the types of its items, and the lengths of texts and bytes.
    QString toStringWithoutValues(qsizetype maxLength = std::numeric_limits<qsizetype>::max()) const;

    bool operator==(const ArgList& other) const
    {
        return m_bytes == other.m_bytes;
    }

private:
    const char* itemAt(qint64 index) const;

    // These two give the place for the bytes that they have added.
    Q_ALWAYS_INLINE char* grow(qsizetype size)
    {
        // As QByteArray::resize does it, whose call would cost more than writing most items.
        QByteArray::DataPointer& bytes = m_bytes.data_ptr();
        if (bytes.needsDetach() || bytes.freeSpaceAtEnd() < size)
            makeRoomFor(size);
        char* place = bytes.end();
        bytes.size += size;
        place[size] = '\0';
        return place;
    }

    Q_ALWAYS_INLINE char* writeHeader(ArgType::Value type, qsizetype count, qsizetype payloadSize)
    {
        char* at = grow(arg_item::CountedHeaderSize + payloadSize);
        *at = type;
        qToLittleEndian(qint32(count), at + 1);
        return at + arg_item::CountedHeaderSize;
    }

    // Behind the header of a ByteArray whose length is still open.
    template<class Function>
    void fillByteArray(const Function& appendItems)
    {
        const qint64 sizeBefore = m_size;
        const qsizetype begin = m_bytes.size();
        appendItems();
        qToLittleEndian(qint32(m_bytes.size() - begin), m_bytes.data_ptr().data() + begin - sizeof(qint32));
        m_size = sizeBefore + 1;
    }

    void makeRoomFor(qsizetype size);

    template<class T>
    requires std::is_arithmetic_v<T>
    void write(ArgType::Value type, T value)
    {
        char* at = grow(1 + sizeof(T));
        *at = type;
        if constexpr (std::same_as<T, bool>)
            at[1] = value;
        else
            qToLittleEndian(value, at + 1);
    }

    template<class T>
    requires std::is_arithmetic_v<T>
    void write(ArgType::Value type, const QList<T>& values)
    {
        char* at = writeHeader(type, values.size(), values.size() * sizeof(T));
        if (!values.isEmpty())
            qToLittleEndian<T>(values.constData(), values.size(), at);
    }

    void write(ArgType::Value type, QByteArrayView bytes)
    {
        // They may be this list's own, which making room would free.
        const bool areOwn = quintptr(bytes.data()) - quintptr(m_bytes.constData()) < quintptr(m_bytes.size());
        const QByteArray keptAlive = areOwn ? m_bytes : QByteArray();
        std::copy(bytes.begin(), bytes.end(), writeHeader(type, bytes.size(), bytes.size()));
    }

    void write(ArgType::Value type, const QByteArray& bytes)
    {
        write(type, QByteArrayView(bytes));
    }
    void write(ArgType::Value type, const QString& text);
    void write(ArgType::Value type, const QStringList& texts);
    void write(ArgType::Value type, const ArgList& list);
    void write(ArgType::Value type, const QPoint& point);
    void write(ArgType::Value type, const QSize& size);
    void write(ArgType::Value type, const QRect& rect);
    void writeInt32s(ArgType::Value type, std::initializer_list<qint32> numbers);

    QByteArray m_bytes;
    qint64 m_size = 0;

    // Where the items begin, as far as somebody has asked by index. Few do, and for a list of Bools the whole
    // table would take four times the memory of the list.
    mutable QList<qsizetype> m_offsets;
};
