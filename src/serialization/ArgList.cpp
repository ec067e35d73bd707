#include "serialization/ArgList.h"

#include <QStringEncoder>

namespace {

// Most lists are written in one allocation of this size.
constexpr qsizetype InitialCapacity = 512;

// Most texts are shorter, and cost no allocation of their own.
constexpr qsizetype MaxLengthEncodedOnStack = 1024;
constexpr qsizetype MaxUtf8BytesPerQChar = 3;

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

void ArgList::makeRoomFor(qsizetype size)
{
    m_bytes.reserve(std::max({InitialCapacity, 2 * m_bytes.size(), m_bytes.size() + size}));
}

void ArgList::write(ArgType::Value type, const QString& text)
{
    if (!text.isEmpty() && text.size() <= MaxLengthEncodedOnStack) {
        char buffer[MaxLengthEncodedOnStack * MaxUtf8BytesPerQChar];
        QStringEncoder encoder(QStringEncoder::Utf8, QStringEncoder::Flag::Stateless);
        const qsizetype size = encoder.appendToBuffer(buffer, text) - buffer;

        // The encoder replaces half a surrogate pair by other bytes than toUtf8, by which sizes are foretold.
        if (!encoder.hasError()) {
            std::copy_n(buffer, size, writeHeader(type, size, size));
            return;
        }
    }
    write(type, text.toUtf8());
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
    write(type, list.data());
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
