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
#pragma once

#include "common/FlatSet.h"
#include "common/Tr.h"

#include <QHashFunctions>

#include <concepts>

struct EnumRow
{
    int number; // as stored and sent; it never changes
    const char* name;
};

struct TranslatedEnumRow : EnumRow
{
    Tr displayName;
};

// The name of a type as the compiler writes it, such as "client_server_protocol::CallEndReason".
// Log lines name the class that they come from. Code that a class inherits from a template asks here.
template<class T>
QByteArray typeName()
{
    const QByteArray signature = Q_FUNC_INFO; // "QByteArray typeName() [with T = CallEndReason]"
    const qsizetype begin = signature.indexOf("T = ") + 4;
    return signature.mid(begin, signature.lastIndexOf(']') - begin);
}

// What need not be compiled once for each enumeration.
namespace enum_value_impl {

void logUnknownNumber(const QByteArray& className, const char* complaint, int number);
void logUnnamedValue(const QByteArray& className, const char* complaint, int number);
QString displayName(const EnumRow& row);
QString displayName(const TranslatedEnumRow& row);

} // namespace enum_value_impl

// Number is the type in which the value is stored and sent: qint8 or qint16.
template<class Enum, class Number = qint8>
class EnumValue
{
public:
    using NumberType = Number;

    // A class may replace these two by constants of its own. They begin the log lines that tell of a number
    // without a value (nullptr for no line), and of a value without a name, which only a faulty cast can
    // make.
    static constexpr const char* unknownNumberText = "Unexpected value:";
    static constexpr const char* unnamedValueText = "Unexpected m_value:";

    // An unknown number is logged. It gives the default value, or the one that the class calls `fallback`.
    static Enum fromInt(int number)
    {
        if (isKnown(number))
            return typename Enum::Value(number);
        enum_value_impl::logUnknownNumber(typeName<Enum>(), Enum::unknownNumberText, number);
        if constexpr (requires { Enum::fallback; })
            return Enum::fallback;
        else
            return Enum();
    }

    // An unknown number leaves the value as it was, and is always logged by the text above.
    static bool fromInt(int number, Enum* value)
    {
        if (!isKnown(number)) {
            enum_value_impl::logUnknownNumber(typeName<Enum>(), unknownNumberText, number);
            return false;
        }
        *value = typename Enum::Value(number);
        return true;
    }

    static bool isKnown(int number) { return findRow(number) != nullptr; }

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

    constexpr auto value() const { return typename Enum::Value(m_number); }

    QString name() const
    {
        if (const EnumRow* row = findRow(m_number))
            return row->name;
        enum_value_impl::logUnnamedValue(typeName<Enum>(), Enum::unnamedValueText, m_number);
        return QString::number(m_number);
    }

    // The text of a translated row; of a plain one, the words of the name: "Date Of Birth".
    QString displayName() const
    {
        const auto* row = findRow(m_number);
        return row ? enum_value_impl::displayName(*row) : name();
    }

    friend constexpr bool operator==(const Enum& a, const Enum& b) { return a.m_number == b.m_number; }
    friend constexpr bool operator<(const Enum& a, const Enum& b) { return a.m_number < b.m_number; }
    friend size_t qHash(const Enum& value, size_t seed = 0) { return qHash(int(value.m_number), seed); }

protected:
    constexpr EnumValue(Number number) : m_number(number) {}

private:
    static const auto* findRow(int number)
    {
        constexpr const auto* begin = std::begin(Enum::rows);
        constexpr const auto* end = std::end(Enum::rows);
        constexpr auto isBefore = [](const EnumRow& a, const EnumRow& b) { return a.number < b.number; };
        static_assert(std::is_sorted(begin, end, isBefore), "The rows of an enumeration ascend by number");

        // Most enumerations count without gaps.
        const qint64 index = qint64(number) - begin->number;
        if (index >= 0 && index < end - begin && begin[index].number == number)
            return begin + index;

        const auto* row = std::lower_bound(begin, end, EnumRow{number, nullptr}, isBefore);
        return row != end && row->number == number ? row : nullptr;
    }

    Number m_number;
};

template<class T>
concept Enumeration = std::derived_from<T, EnumValue<T, typename T::NumberType>>;
