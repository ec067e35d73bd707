#include "serialization/ByteArrayCodec.h"

bool ByteArrayReader::seek(qint64 position)
{
    if (position < 0 || position > m_bytes->size())
        return false;
    m_position = position;
    return true;
}

bool ByteArrayReader::readByteArray(qint64 size, QByteArray* bytes)
{
    if (size < 0 || !isNextDataAvailable(size))
        return false;
    *bytes = m_bytes->sliced(m_position, size);
    m_position += size;
    return true;
}

QByteArray ByteArrayReader::readRemaining()
{
    return m_bytes->mid(std::exchange(m_position, m_bytes->size()));
}

bool ByteArrayReader::readInt64List(QList<qint64>* values, qint64 count)
{
    const qint64 available = bytesLeft() / qint64(sizeof(qint64));
    if (count < -1 || count > available)
        return false;
    *values = QList<qint64>(count == -1 ? available : count);
    if (!values->isEmpty())
        qFromLittleEndian<qint64>(m_bytes->constData() + m_position, values->size(), values->data());
    m_position += values->size() * sizeof(qint64);
    return true;
}

QList<qint64> ByteArrayReader::readInt64List(qint64 count)
{
    QList<qint64> values;
    readInt64List(&values, count);
    return values;
}

void ByteArrayWriter::writeRawData(const void* data, int length)
{
    const auto* begin = static_cast<const char*>(data);
    m_bytes.append(length < 0 ? QByteArrayView(begin) : QByteArrayView(begin, length));
}

void ByteArrayWriter::writeInt64List(const QList<qint64>& values)
{
    if (!values.isEmpty())
        qToLittleEndian<qint64>(values.constData(), values.size(), grow(values.size() * sizeof(qint64)));
}

char* ByteArrayWriter::grow(qsizetype size)
{
    m_bytes.resize(m_bytes.size() + size);
    return m_bytes.end() - size;
}
