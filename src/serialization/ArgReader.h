// Reads an ArgList from front to back. The first failed read is remembered and every later one gives the
// default of its type, so a caller reads all its fields and asks once:
//
//     ArgReader reader(bytes);
//     const qint64 roomId = reader.nextInt64();
//     const QString text = reader.nextString();
//     if (reader.hasError())
//         return invalid(reader.errorText());
#pragma once

#include "serialization/ArgList.h"

class ArgReader
{
public:
    explicit ArgReader(const ArgList& args);

    // Bytes that are no list make a reader that has failed already.
    explicit ArgReader(const QByteArray& bytes);

    // The same without a copy: the bytes must outlive the reader.
    explicit ArgReader(QByteArrayView bytes);

    // For bytes that have passed arg_item::checkedEnd already, and only for those.
    static ArgReader ofCheckedItems(QByteArrayView items)
    {
        ArgReader reader;
        reader.m_bytes = items;
        reader.m_next = items.begin();
        return reader;
    }

    bool hasError() const { return !m_errorText.isEmpty(); }
    const QString& errorText() const { return m_errorText; }
    bool hasNext() const { return m_next != m_bytes.end() && !hasError(); }

    // After a failure, the type of the item that could not be read.
    ArgType argTypeOfNext() const;

    // clang-format off
#define ARG_READER_FUNCTION(Name, T) T next##Name() { return next<T>(); }
    ARG_VALUE_TYPES(ARG_READER_FUNCTION)
#undef ARG_READER_FUNCTION
    // clang-format on

    template<ArgValue T>
    T next()
    {
        T value{};
        if (enter(argTypeOf<T>))
            arg_item::read(m_next, &value);
        return value;
    }

    // The bytes of a ByteArray item where they lie: valid as long as the reader.
    QByteArrayView nextByteArrayView()
    {
        return enter(ArgType::ByteArray) ? arg_item::readCountedBytes(m_next) : QByteArrayView();
    }

    // Steps over an item of any type.
    void skip();

    // The item was there, but what it holds is of no use. An earlier error stays.
    void fail(const QString& errorText);

    // Asked before elements of a list or map are made. Fails if the ReadBudget has no such memory left.
    bool afford(qint64 memorySize);

    // Goes on as if the last read had not failed.
    void forgive()
    {
        m_errorText.clear();
    }

    QString toString() const;

private:
    ArgReader() = default;

    // Steps behind the type byte of the next item, or fails.
    bool enter(ArgType::Value type)
    {
        if (!hasNext() || *m_next != type) {
            failToRead(type);
            return false;
        }
        ++m_next;
        ++m_nextIndex;
        return true;
    }

    void failToRead(ArgType::Value type);

    QByteArray m_keptAlive;
    QByteArrayView m_bytes;
    const char* m_next = nullptr;
    qint32 m_nextIndex = 0;
    bool m_isMadeFromBytes = true;
    QString m_errorText;
};
