#include "serialization/ArgMap.h"

namespace {

// Hands each key and the bytes of its item to a function. False when it meets something that is no entry.
// Every stored entity passes through here, so the bytes are checked and read in one walk.
template<class Function>
bool forEachEntry(QByteArrayView bytes, const Function& take)
{
    using arg_item::KeySize;
    constexpr qsizetype headerSize = KeySize + arg_item::CountedHeaderSize;

    for (const char* at = bytes.begin(); at != bytes.end();) {
        if (bytes.end() - at < headerSize || at[0] != ArgType::Int16 || at[KeySize] != ArgType::ByteArray)
            return false;
        const qint16 key = qFromLittleEndian<qint16>(at + 1);
        const qint32 itemSize = qFromLittleEndian<qint32>(at + KeySize + 1);
        at += headerSize;
        if (itemSize < 0 || itemSize > bytes.end() - at
            || arg_item::checkedEnd(at, at + itemSize) != at + itemSize)
            return false;
        take(key, QByteArrayView(at, itemSize));
        at += itemSize;
    }
    return true;
}

} // namespace

bool ArgMap::fromByteArray(const QByteArray& bytes, ArgMap* target)
{
    ArgMap map;
    const auto insert = [&map](qint16 key, QByteArrayView item) {
        [[maybe_unused]] const bool isList = ArgList::fromByteArray(item.toByteArray(), &map.m_items[key]);
        Q_ASSERT(isList);
    };
    if (!forEachEntry(bytes, insert))
        return false;
    *target = std::move(map);
    return true;
}

bool ArgMap::findItems(QByteArrayView bytes, qint16 firstKey, std::span<QByteArrayView> items)
{
    return forEachEntry(bytes, [&](qint16 key, QByteArrayView item) {
        if (key >= firstKey && size_t(key - firstKey) < items.size())
            items[key - firstKey] = item;
    });
}

QByteArray ArgMap::toByteArray() const
{
    ArgList args;
    for (auto entry = m_items.begin(); entry != m_items.end(); ++entry) {
        args.appendInt16(entry.key());
        args.appendByteArray(entry->data());
    }
    return args.data();
}

QString ArgMap::toString() const
{
    QStringList entries;
    for (auto entry = m_items.begin(); entry != m_items.end(); ++entry)
        entries.append(QString::number(entry.key()) + '=' + entry->toString());
    return "ArgMap[" + entries.join(", ") + ']';
}
