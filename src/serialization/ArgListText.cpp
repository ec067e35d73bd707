// The log texts of an ArgList.
#include "serialization/ArgList.h"

namespace {

constexpr qsizetype MaxElementsShownWhole = 7;
constexpr qsizetype ElementsShownAtEachEnd = 3;

template<class List>
QString numbersText(const List& numbers, qsizetype from, qsizetype count)
{
    QStringList texts;
    for (qsizetype i = from; i < from + count; ++i) {
        if constexpr (std::same_as<List, QByteArray>)
            texts.append(QString::number(qint8(numbers[i])));
        else
            texts.append(QString::number(numbers[i]));
    }
    return texts.join(", ");
}

template<class List>
QString previewText(const List& numbers)
{
    const qsizetype size = numbers.size();
    if (size <= MaxElementsShownWhole)
        return numbersText(numbers, 0, size);
    return numbersText(numbers, 0, ElementsShownAtEachEnd) + " .. "
           + numbersText(numbers, size - ElementsShownAtEachEnd, ElementsShownAtEachEnd);
}

// What stands behind the name of an item's type.
template<class T>
QString valueText(const T& value)
{
    if constexpr (std::same_as<T, bool>)
        return value ? ":true" : ":false";
    else if constexpr (std::is_arithmetic_v<T>)
        return ':' + QString::number(value);
    else if constexpr (std::same_as<T, QPoint>)
        return QString("[%1, %2]").arg(value.x()).arg(value.y());
    else if constexpr (std::same_as<T, QSize>)
        return QString("[%1, %2]").arg(value.width()).arg(value.height());
    else
        return QString("(%1)[%2]").arg(value.size()).arg(previewText(value));
}

// Walks the bytes themselves, so that no more is decoded than the text has room for.
class TextBuilder
{
public:
    enum Values { WithValues, WithoutValues };

    TextBuilder(Values values, qsizetype maxLength) : m_values(values), m_maxLength(maxLength) {}

    QString build(QByteArrayView list)
    {
        m_text = "ArgList";
        appendItems(list);
        return m_text.left(m_maxLength);
    }

private:
    bool hasRoom() const { return m_text.size() < m_maxLength; }

    void appendItems(QByteArrayView list)
    {
        m_text += '[';
        for (const char* item = list.begin(); item != list.end() && hasRoom();) {
            if (item != list.begin())
                m_text += ", ";
            const ArgType type = ArgType::fromInt(*item);
            m_text += type.name();
            if (m_values == WithValues)
                appendValue(type, item + 1);
            else if (type == ArgType::String || type == ArgType::ByteArray)
                m_text += QString("(%1)").arg(qFromLittleEndian<qint32>(item + 1));
            item = arg_item::checkedEnd(item, list.end());
        }
        m_text += ']';
    }

    void appendValue(ArgType type, const char* payload)
    {
        switch (type.value()) {
#define ARG_TEXT_CASE(Name, T)                                                                               \
    case ArgType::Name:                                                                                      \
        return appendValueOf<T>(payload);
            ARG_VALUE_TYPES(ARG_TEXT_CASE)
#undef ARG_TEXT_CASE
        default:
            Q_UNREACHABLE();
        }
    }

    template<class T>
    void appendValueOf(const char* at)
    {
        if constexpr (std::same_as<T, ArgList>) {
            appendItems(arg_item::readCountedBytes(at));
        } else if constexpr (std::same_as<T, QStringList>) {
            appendStrings(at);
        } else if constexpr (std::same_as<T, QString>) {
            m_text += '[' + nextText(at) + ']';
        } else if constexpr (std::same_as<T, QRect>) {
            QString text = "[%1, %2, %3x%4]";
            for (int i = 0; i < 4; ++i)
                text = text.arg(arg_item::readInt32(at));
            m_text += text;
        } else {
            T value{};
            arg_item::read(at, &value);
            m_text += valueText(value);
        }
    }

    // Of a long text, only what may still be shown: a QChar takes at most three bytes.
    QString nextText(const char*& at) const
    {
        if (qFromLittleEndian<qint32>(at) / 3 > m_maxLength)
            return QString::fromUtf8(arg_item::readCountedBytes(at).first(3 * m_maxLength));
        QString text;
        arg_item::read(at, &text);
        return text;
    }

    void appendStrings(const char* at)
    {
        m_text += '[';
        const qint32 count = arg_item::readInt32(at);
        for (qint32 i = 0; i < count && hasRoom(); ++i)
            m_text += (i > 0 ? ", " : "") + nextText(at);
        m_text += ']';
    }

    Values m_values;
    qsizetype m_maxLength;
    QString m_text;
};

} // namespace

QString ArgList::toString(qsizetype maxLength) const
{
    return TextBuilder(TextBuilder::WithValues, maxLength).build(m_bytes);
}

QString ArgList::toStringWithoutValues(qsizetype maxLength) const
{
    return TextBuilder(TextBuilder::WithoutValues, maxLength).build(m_bytes);
}
