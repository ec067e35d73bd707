#include "serialization/ArgList.h"

#include <QStringEncoder>

namespace {

// Most lists are written in one allocation of this size.
constexpr qsizetype InitialCapacity = 512;

// A longer text is encoded apart, so that the list is not left with room for three bytes a character.
constexpr qsizetype MaxLengthEncodedInPlace = 1024;

} // namespace

bool ArgList::fromByteArray(const QByteArray& bytes, ArgList* target)
{
    const qint64 size = arg_item::checkedCount(bytes);
    if (size < 0)
        return false;
    target->m_bytes = bytes;
    target->m_size = size;
    target->m_offsets = {};
    return true;
}

ArgType ArgList::argTypeAt(qint64 index) const
{
    const char* item = itemAt(index);
    return item ? ArgType::fromInt(*item) : ArgType();
}

bool ArgList::removeAt(qint64 index)
{
    const char* item = itemAt(index);
    if (!item)
        return false;
    m_bytes.remove(m_offsets.at(index), arg_item::checkedEnd(item, m_bytes.cend()) - item);
    m_offsets.resize(index);
    --m_size;
    return true;
}

const char* ArgList::itemAt(qint64 index) const
{
    if (index < 0 || index >= m_size)
        return nullptr;
    const char* begin = m_bytes.cbegin();
    if (m_offsets.isEmpty())
        m_offsets.append(0);
    while (m_offsets.size() <= index)
        m_offsets.append(arg_item::checkedEnd(begin + m_offsets.constLast(), m_bytes.cend()) - begin);
    return begin + m_offsets.at(index);
}

char* ArgList::grow(qsizetype size)
{
    const qsizetype oldSize = m_bytes.size();
    if (m_bytes.capacity() < oldSize + size)
        m_bytes.reserve(std::max({InitialCapacity, 2 * oldSize, oldSize + size}));
    m_bytes.resize(oldSize + size);
    return m_bytes.data() + oldSize;
}

char* ArgList::writeHeader(ArgType::Value type, qsizetype count, qsizetype payloadSize)
{
    char* at = grow(arg_item::CountedHeaderSize + payloadSize);
    *at = type;
    qToLittleEndian(qint32(count), at + 1);
    return at + arg_item::CountedHeaderSize;
}

void ArgList::write(ArgType::Value type, const QByteArray& bytes)
{
    std::copy(bytes.begin(), bytes.end(), writeHeader(type, bytes.size(), bytes.size()));
}

void ArgList::write(ArgType::Value type, const QString& text)
{
    if (text.isEmpty() || text.size() > MaxLengthEncodedInPlace) {
        write(type, text.toUtf8());
        return;
    }
    const qsizetype sizeBefore = m_bytes.size();
    QStringEncoder encoder(QStringEncoder::Utf8, QStringEncoder::Flag::Stateless);
    char* begin = writeHeader(type, 0, encoder.requiredSpace(text.size()));
    const char* end = encoder.appendToBuffer(begin, text);
    if (encoder.hasError()) {
        // The encoder replaces half a surrogate pair by other bytes than toUtf8, by which sizes are foretold.
        m_bytes.resize(sizeBefore);
        write(type, text.toUtf8());
        return;
    }
    qToLittleEndian(qint32(end - begin), begin - sizeof(qint32));
    m_bytes.resize(end - m_bytes.constData());
}

void ArgList::write(ArgType::Value type, const QStringList& texts)
{
    writeHeader(type, texts.size(), 0);
    for (const QString& text : texts) {
        const QByteArray bytes = text.toUtf8();
        qToLittleEndian(qint32(bytes.size()), grow(sizeof(qint32)));
        m_bytes += bytes;
    }
}

void ArgList::write(ArgType::Value type, const ArgList& list)
{
    // A copy, since the list may be this one.
    write(type, QByteArray(list.data()));
}

void ArgList::write(ArgType::Value type, const QPoint& point)
{
    writeInt32s(type, {point.x(), point.y()});
}

void ArgList::write(ArgType::Value type, const QSize& size)
{
    writeInt32s(type, {size.width(), size.height()});
}

void ArgList::write(ArgType::Value type, const QRect& rect)
{
    const auto lengthOf = [](qint64 first, qint64 last) { return qint32(last - first + 1); };
    writeInt32s(
        type, {rect.x(), rect.y(), lengthOf(rect.left(), rect.right()), lengthOf(rect.top(), rect.bottom())});
}

void ArgList::writeInt32s(ArgType::Value type, std::initializer_list<qint32> numbers)
{
    char* at = grow(1 + numbers.size() * sizeof(qint32));
    *at = type;
    qToLittleEndian<qint32>(numbers.begin(), numbers.size(), at + 1);
}
