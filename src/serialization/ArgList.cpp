#include "serialization/ArgList.h"

#include <QMap>

namespace {

struct ItemType
{
    const char* name;
    int size;           // bytes of the value, or of one element of a list
    bool hasCount;      // a 32-bit number of elements stands in front
};

const ItemType* itemType(char type)
{
    static const QMap<char, ItemType> types = {
        {1, {"Bool", 1, false}}, {2, {"Int8", 1, false}}, {4, {"Int16", 2, false}}, {5, {"UInt16", 2, false}},
        {6, {"Int32", 4, false}}, {7, {"UInt32", 4, false}}, {8, {"Int64", 8, false}},
        {14, {"Int16List", 2, true}}, {18, {"Int64List", 8, true}}, {24, {"ByteArray", 1, true}},
        {26, {"String", 1, true}}, {27, {"StringList", 0, true}},
    };
    const auto found = types.constFind(type);
    return found == types.constEnd() ? nullptr : &*found;
}

qint32 countAt(const QByteArray& bytes, qsizetype position)
{
    qint32 count = -1;
    if (position + 4 <= bytes.size())
        std::memcpy(&count, bytes.constData() + position, 4);
    return count;
}

// The length of the item that begins at the position, -1 when it is malformed.
qsizetype itemLength(const QByteArray& bytes, qsizetype position)
{
    const ItemType* type = itemType(bytes[position]);
    if (!type)
        return -1;
    if (!type->hasCount)
        return 1 + type->size;

    const qint32 count = countAt(bytes, position + 1);
    if (count < 0)
        return -1;
    qsizetype length = 5 + qsizetype(count) * type->size;
    for (int i = 0; type->size == 0 && i < count; ++i) {
        const qint32 textLength = countAt(bytes, position + length);
        if (textLength < 0)
            return -1;
        length += 4 + textLength;
    }
    return length;
}

} // namespace

bool ArgList::fromByteArray(const QByteArray& bytes, ArgList* args)
{
    ArgList result;
    for (qsizetype position = 0; position < bytes.size();) {
        const qsizetype length = itemLength(bytes, position);
        if (length < 0 || position + length > bytes.size())
            return false;
        result.m_items.append(bytes.mid(position, length));
        position += length;
    }
    *args = result;
    return true;
}

QString ArgList::argTypeName(qint64 index) const
{
    const ItemType* type = itemType(typeAt(index));
    return type ? type->name : "";
}

bool ArgList::getBytes(qint64 index, char type, QByteArray* bytes) const
{
    if (typeAt(index) != type)
        return false;
    *bytes = m_items[index].mid(5);
    return true;
}

bool ArgList::getString(qint64 index, QString* text) const
{
    QByteArray utf8;
    if (!getBytes(index, 26, &utf8))
        return false;
    *text = QString::fromUtf8(utf8);
    return true;
}

void ArgList::appendStringList(const QStringList& texts)
{
    QByteArray item = char(27) + raw(qint32(texts.size()));
    for (const QString& text : texts)
        item += raw(qint32(text.toUtf8().size())) + text.toUtf8();
    m_items.append(item);
}

bool ArgList::getStringList(qint64 index, QStringList* texts) const
{
    QByteArray bytes;
    if (!getBytes(index, 27, &bytes))
        return false;
    texts->clear();
    for (qsizetype position = 0; position < bytes.size(); position += 4 + countAt(bytes, position))
        texts->append(QString::fromUtf8(bytes.mid(position + 4, countAt(bytes, position))));
    return true;
}

QString ArgList::toString() const
{
    QStringList items;
    for (qint64 i = 0; i < size(); ++i) {
        qint64 number = 0;
        QString text;
        if (getString(i, &text)) {
            items.append("String[" + text + "]");
        } else if (!itemType(typeAt(i))->hasCount) {
            std::memcpy(&number, m_items[i].constData() + 1, m_items[i].size() - 1);
            items.append(argTypeName(i) + ":" + QString::number(number));
        } else {
            items.append(argTypeName(i) + "(" + QString::number(countAt(m_items[i], 1)) + ")");
        }
    }
    return "ArgList[" + items.join(", ") + "]";
}
