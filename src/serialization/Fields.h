// Records with a byte form. The base class that a record chooses makes that form of its FIELDS:
//
//     struct RoomProperties : KeyedRecord<RoomProperties>
//     {
//         RoomPermissions m_specificRoomPermissions;
//         bool m_autoAddNewUsersToThisRoom = false;
//
//         FIELDS(m_specificRoomPermissions, m_autoAddNewUsersToThisRoom)
//     };
//
// The order of the fields is the byte form, which stored files and clients rely on: new ones go to the end.
#pragma once

#include "serialization/ArgMap.h"
#include "serialization/WireItem.h"

#include <array>

// Properties that may grow: an ArgMap with the keys 1, 2, 3 and so on for the fields in their order.
// A key that is missing or of another type leaves its field at the default. Unknown keys are ignored.
template<class R>
struct KeyedRecord : Record<R>
{
    // Set by records that count from another number.
    static constexpr qint16 firstKey = 1;

    using ByteFormBase = KeyedRecord;

    QByteArray toByteArray() const
    {
        ArgList args;
        appendItems(args);
        return std::move(args).takeData();
    }

    void appendItems(ArgList& args) const
    {
        qint16 key = R::firstKey;
        forEachField(this->self().fields(), [&]<class T>(const T& field) {
            args.appendEntry(key++, [&] { WireItem<T>::write(args, field); });
        });
    }

    // Bytes that are no map give the defaults.
    static R fromByteArray(QByteArrayView bytes)
    {
        R record;
        readKeys(bytes, record);
        return record;
    }

    // For readItem.
    static bool fill(QByteArrayView bytes, R& record)
    {
        readKeys(bytes, record);
        return true;
    }

protected:
    // For records with a fromByteArray of their own. False, with the record untouched, for bytes that are no
    // map.
    static bool readKeys(QByteArrayView bytes, R& record)
    {
        std::array<QByteArrayView, std::tuple_size_v<decltype(record.fields())>> items;
        if (!ArgMap::findItems(bytes, R::firstKey, items))
            return false;
        auto nextItem = items.begin();
        forEachField(record.fields(), [&]<class T>(T& field) {
            ArgReader reader = ArgReader::ofCheckedItems(*nextItem++);
            if (!reader.hasNext())
                return;
            T value = WireItem<T>::read(reader);
            if (!reader.hasError())
                field = std::move(value);
        });
        return true;
    }
};

// What a ListRecord logs of bytes that it cannot read.
enum class Unreadable { LogsError, LogsList, LogsNothing };

namespace list_record_impl {
void logError(const QByteArray& className, const ArgReader& reader);
void logList(const QByteArray& className, const QByteArray& bytes, bool mayHoldSecret);

} // namespace list_record_impl

// An entity: an ArgList of the fields in their order. A null record is no bytes, and no bytes are a null
// record. What cannot be read is logged and refused.
template<class R>
struct ListRecord : NullableRecord<R>
{
    // A record may replace these two by constants of its own.
    static constexpr bool isWrittenWhenNull = false;
    static constexpr Unreadable unreadable = Unreadable::LogsError;

    using ByteFormBase = ListRecord;

    QByteArray toByteArray() const
    {
        ArgList args;
        appendItems(args);
        return std::move(args).takeData();
    }

    void appendItems(ArgList& args) const
    {
        if (!this->m_isNull || R::isWrittenWhenNull)
            writeFields(args, this->self());
    }

    static bool fromByteArray(QByteArrayView bytes, R* record)
    {
        R result;
        if (!fill(bytes, result))
            return false;
        *record = std::move(result);
        return true;
    }

    // The same into a null record, of which a failure leaves nothing usable.
    static bool fill(QByteArrayView bytes, R& record)
    {
        if (bytes.isEmpty() && !R::isWrittenWhenNull)
            return true;

        record.m_isNull = false;
        ArgReader reader(bytes);
        readFields(reader, record);
        if (reader.hasError())
            logUnreadable(bytes, reader);
        return !reader.hasError();
    }

    // For a list or set of these records. Where one of them has logged its error, there is none to add.
    static void logUnreadableList(QByteArrayView bytes, const ArgReader& items)
    {
        if (R::unreadable == Unreadable::LogsList || items.errorText() != UnreadableRecordText)
            logUnreadable(bytes, items);
    }

private:
    static void logUnreadable(QByteArrayView bytes, const ArgReader& reader)
    {
        if constexpr (R::unreadable == Unreadable::LogsError)
            list_record_impl::logError(typeName<R>(), reader);
        else if constexpr (R::unreadable == Unreadable::LogsList)
            list_record_impl::logList(typeName<R>(), bytes.toByteArray(), holdsSecret<R>);
    }
};

// Settings: like an entity, but what cannot be read gives the null record.
template<class R>
struct SettingsRecord : ListRecord<R>
{
    static R fromByteArray(QByteArrayView bytes)
    {
        R record;
        ListRecord<R>::fromByteArray(bytes, &record);
        return record;
    }
};
