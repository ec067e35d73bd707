#pragma once

#include "common/TypeName.h"
#include "common/FlatSet.h"
#include "common/Tr.h"

#include <QDebug>
#include <QHash>

struct EnumRow
{
    int number;         // as stored and sent; it never changes
    const char* name;
};

struct TranslatedEnumRow : EnumRow
{
    Tr displayName;
};

// The base of all enumeration classes. A class lists its values with their names, in ascending order,
// and inherits the rest:
//
//     class RoomType : public EnumValue<RoomType>
//     {
//     public:
//         enum Value : qint8 { Private, Public };
//         static constexpr EnumRow rows[] = {{Private, "Private"}, {Public, "Public"}};
//
//         RoomType(Value value = Private) : EnumValue(value) {}
//     };
//
// Number is the type in which the value is stored and sent: qint8 or qint16.
template<class Enum, class Number = qint8>
class EnumValue
{
public:
    using NumberType = Number;

    // A class may replace these two by constants of its own. They begin the log lines that tell of a number
    // without a value, and of a value without a name, which only a faulty cast can make.
    static constexpr const char* unknownNumberText = "Unexpected value:";
    static constexpr const char* unnamedValueText = "Unexpected m_value:";

    // An unknown number is logged. It gives the default value, or the one that the class calls `fallback`.
    static Enum fromInt(int number)
    {
        Enum value = fallbackValue();
        fromInt(number, &value);
        return value;
    }

    // An unknown number is logged and leaves the value as it was.
    static bool fromInt(int number, Enum* value)
    {
        if (findRow(number)) {
            *value = typename Enum::Value(number);
            return true;
        }
        static const QByteArray name = typeName<Enum>();
        static const QByteArray function = "static " + name + " " + name + "::fromInt(int)";
        QMessageLogger(__FILE__, __LINE__, function).critical() << Enum::unknownNumberText << number;
        return false;
    }

    static const FlatSet<Enum>& all()
    {
        static const FlatSet<Enum> values = [] {
            QList<Enum> list;
            for (const EnumRow& row : Enum::rows)
                list.append(typename Enum::Value(row.number));
            return FlatSet<Enum>(list);
        }();
        return values;
    }

    auto value() const { return typename Enum::Value(m_number); }

    QString name() const
    {
        if (const EnumRow* row = findRow(m_number))
            return row->name;
        const QString number = QString::number(m_number);
        static const QByteArray function = "QString " + typeName<Enum>() + "::name() const";
        QMessageLogger(__FILE__, __LINE__, function).critical() << Enum::unnamedValueText << number;
        return number;
    }

    // For classes with translated rows. A value without a text shows its name.
    QString displayName() const
    {
        const TranslatedEnumRow* row = findRow(m_number);
        const QString text = row ? row->displayName.text() : QString();
        return text.isEmpty() ? name() : text;
    }

    friend bool operator==(const Enum& a, const Enum& b) { return a.value() == b.value(); }
    friend bool operator<(const Enum& a, const Enum& b) { return a.value() < b.value(); }
    friend size_t qHash(const Enum& value, size_t seed = 0) { return ::qHash(int(value.value()), seed); }

protected:
    EnumValue(Number number) : m_number(number) {}

private:
    static Enum fallbackValue()
    {
        if constexpr (requires { Enum::fallback; })
            return Enum::fallback;
        else
            return Enum();
    }

    static const auto* findRow(int number)
    {
        const auto isBefore = [](const EnumRow& row, int number) { return row.number < number; };
        const auto* row = std::lower_bound(std::begin(Enum::rows), std::end(Enum::rows), number, isBefore);
        return row != std::end(Enum::rows) && row->number == number ? row : nullptr;
    }

    Number m_number;
};

template<class T>
concept Enumeration = std::derived_from<T, EnumValue<T, typename T::NumberType>>;
