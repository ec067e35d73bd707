#pragma once

#include "common/LogText.h"
#include "serialization/WireItem.h"
#include "serialization/ArgMap.h"
#include "common/ToStringHelper.h"

// Names the fields of a record, once and in their order. The base class that the record chooses turns
// them into its equality, its log text and its byte form:
//
//     struct RoomProperties : KeyedRecord<RoomProperties>
//     {
//         RoomPermissions m_specificRoomPermissions;
//         bool m_autoAddNewUsersToThisRoom = false;
//
//         FIELDS(m_specificRoomPermissions, m_autoAddNewUsersToThisRoom)
//     };
#define FIELDS(...)                                                                                       \
    auto fields() { return std::tie(__VA_ARGS__); }                                                       \
    auto fields() const { return std::tie(__VA_ARGS__); }                                                 \
    static QStringList fieldNames() { return QString(#__VA_ARGS__).split(", "); }

template<class T>
concept RecordWithFields = requires(const T& record) { record.fields(); };

template<class... T>
inline constexpr bool holdsSecret<std::tuple<const T&...>> = (holdsSecret<T> || ...);

template<RecordWithFields R>
inline constexpr bool holdsSecret<R> = holdsSecret<decltype(std::declval<const R&>().fields())>;

// What every record has. In log texts, a class at global scope is called "QString Room".
template<class R>
struct Record
{
    QString toString() const
    {
        const QString className = typeName<R>();
        ToStringHelper text(className.contains("::") ? className.section("::", -1) : "QString " + className);
        if constexpr (requires(R record) { record.m_isNull; })
            text.append("m_isNull", logText(self().m_isNull));
        QStringList names = R::fieldNames();
        forEachField(self().fields(), [&]<class T>(const T& field) {
            text.append(names.takeFirst() + logSuffix<T>, logText(field));
        });
        return text.toString();
    }

    friend bool operator==(const R& a, const R& b)
    {
        if constexpr (requires { a.m_isNull; })
            return a.m_isNull == b.m_isNull && a.fields() == b.fields();
        else
            return a.fields() == b.fields();
    }

protected:
    const R& self() const { return static_cast<const R&>(*this); }
};

// Properties that may grow: an ArgMap with the keys 1, 2, 3 and so on for the fields in their order.
// A key that is missing or of another type leaves its field at the default. Unknown keys are ignored.
template<class R>
struct KeyedRecord : Record<R>
{
    // Set by records that count from another number.
    static constexpr qint16 firstKey = 1;

    QByteArray toByteArray() const
    {
        ArgMap map;
        qint16 key = R::firstKey;
        forEachField(this->self().fields(), [&]<class T>(const T& field) {
            ArgList item;
            WireItem<T>::write(item, field);
            map.insertItem(key++, item);
        });
        return map.toByteArray();
    }

    static R fromByteArray(const QByteArray& bytes)
    {
        R record;
        ArgMap map;
        if (!ArgMap::fromByteArray(bytes, &map))
            return record;
        qint16 key = R::firstKey;
        forEachField(record.fields(), [&]<class T>(T& field) {
            ArgReader reader(map.item(key++));
            const T value = WireItem<T>::read(reader);
            if (!reader.hasError())
                field = value;
        });
        return record;
    }
};

// An entity: an ArgList of the fields in their order. A null record is no bytes, and no bytes are a null
// record. What cannot be read is logged and refused.
template<class R>
struct ListRecord : Record<R>
{
    // Set by records that write their fields even when they are null.
    static constexpr bool isWrittenWhenNull = false;

    bool m_isNull = true;
    bool isNull() const { return m_isNull; }

    // A record that is not null, with one value for each field.
    template<class... Values>
    static R of(const Values&... values)
    {
        R record;
        record.m_isNull = false;
        record.fields() = std::tie(values...);
        return record;
    }

    QByteArray toByteArray() const
    {
        ArgList args;
        if (!m_isNull || R::isWrittenWhenNull)
            writeFields(args, this->self());
        return args.data();
    }

    static bool fromByteArray(const QByteArray& bytes, R* record)
    {
        if (bytes.isEmpty() && !R::isWrittenWhenNull) {
            *record = R();
            return true;
        }
        R result;
        result.m_isNull = false;
        ArgReader reader(bytes);
        readFields(reader, result);
        if (reader.hasError()) {
            static const QByteArray function = typeName<R>() + "::fromByteArray(const QByteArray&)";
            QMessageLogger(__FILE__, __LINE__, function).critical() << reader.errorText();
            return false;
        }
        *record = result;
        return true;
    }
};

// Settings: like an entity, but what cannot be read gives the null record.
template<class R>
struct SettingsRecord : ListRecord<R>
{
    static R fromByteArray(const QByteArray& bytes)
    {
        R record;
        ListRecord<R>::fromByteArray(bytes, &record);
        return record;
    }
};
