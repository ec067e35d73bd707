// Bare little-endian numbers and runs of bytes, without types or lengths: for the byte forms that are no
// ArgList. What stands where is the caller's business; the reader only keeps it from reading past the end.
#pragma once

#include <QByteArray>
#include <QList>
#include <QtEndian>

// clang-format off
#define BYTE_ARRAY_SCALARS(X)                                                                                \
    X(Int8, qint8)   X(UInt8, quint8)   X(Int16, qint16) X(UInt16, quint16) X(Int32, qint32)                 \
    X(UInt32, quint32) X(Int64, qint64) X(UInt64, quint64) X(Float, float)  X(Double, double)
// clang-format on

// A failed read gives false, or 0 or nothing in the form that returns the value, and moves nowhere.
class ByteArrayReader
{
public:
    // The bytes must outlive the reader.
    explicit ByteArrayReader(const QByteArray* bytes) : m_bytes(bytes) {}

    bool seek(qint64 position);
    qint64 pos() const { return m_position; }
    qint64 bytesLeft() const { return std::max<qint64>(m_bytes->size() - m_position, 0); }
    bool atEnd() const { return bytesLeft() == 0; }
    bool isNextDataAvailable(qint64 size) const { return size <= m_bytes->size() - m_position; }

    bool readByteArray(qint64 size, QByteArray* bytes);
    QByteArray readRemaining();

    // A count of -1 takes all whole values that are left.
    bool readInt64List(QList<qint64>* values, qint64 count);
    QList<qint64> readInt64List(qint64 count);

    // clang-format off
#define BYTE_ARRAY_READ(Name, T)                                                                             \
    bool read##Name(T* value) { return read(value); }                                                        \
    T read##Name() { T value = 0; read(&value); return value; }
    BYTE_ARRAY_SCALARS(BYTE_ARRAY_READ)
#undef BYTE_ARRAY_READ
    // clang-format on

private:
    template<class T>
    bool read(T* value)
    {
        if (!isNextDataAvailable(sizeof(T)))
            return false;
        *value = qFromLittleEndian<T>(m_bytes->constData() + m_position);
        m_position += sizeof(T);
        return true;
    }

    const QByteArray* m_bytes;
    qint64 m_position = 0;
};

class ByteArrayWriter
{
public:
    const QByteArray& bytes() const { return m_bytes; }

    void writeByteArray(const QByteArray& bytes) { m_bytes += bytes; }

    // With a negative length, the data is a text that ends with a zero.
    void writeRawData(const void* data, int length);
    void writeInt64List(const QList<qint64>& values);

    // clang-format off
#define BYTE_ARRAY_WRITE(Name, T) void write##Name(T value) { qToLittleEndian(value, grow(sizeof(T))); }
    BYTE_ARRAY_SCALARS(BYTE_ARRAY_WRITE)
#undef BYTE_ARRAY_WRITE
    // clang-format on

private:
    char* grow(qsizetype size);

    QByteArray m_bytes;
};
