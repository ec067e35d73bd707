#pragma once

#include "common/EnumValue.h"
#include "common/Secret.h"
#include "serialization/ArgReader.h"

#include <tuple>

// How a value of type T lies in an ArgList: `write` appends it, `read` takes it from the reader.
// Nearly every type is one item. A class that takes several, or has a form of its own, brings its
// specialisation with it.
template<class T>
struct WireItem;

// One item, by the two functions that write and read its type.
template<auto append, auto next>
struct OneItem
{
    static void write(ArgList& args, const auto& value) { (args.*append)(value); }
    static auto read(ArgReader& reader) { return (reader.*next)(); }
};

template<> struct WireItem<bool> : OneItem<&ArgList::appendBool, &ArgReader::nextBool> {};
template<> struct WireItem<qint8> : OneItem<&ArgList::appendInt8, &ArgReader::nextInt8> {};
template<> struct WireItem<qint16> : OneItem<&ArgList::appendInt16, &ArgReader::nextInt16> {};
template<> struct WireItem<quint16> : OneItem<&ArgList::appendUInt16, &ArgReader::nextUInt16> {};
template<> struct WireItem<qint32> : OneItem<&ArgList::appendInt32, &ArgReader::nextInt32> {};
template<> struct WireItem<quint32> : OneItem<&ArgList::appendUInt32, &ArgReader::nextUInt32> {};
template<> struct WireItem<qint64> : OneItem<&ArgList::appendInt64, &ArgReader::nextInt64> {};
template<> struct WireItem<QString> : OneItem<&ArgList::appendString, &ArgReader::nextString> {};
template<> struct WireItem<QByteArray> : OneItem<&ArgList::appendByteArray, &ArgReader::nextByteArray> {};
template<> struct WireItem<QStringList> : OneItem<&ArgList::appendStringList, &ArgReader::nextStringList> {};
template<> struct WireItem<QList<qint16>> : OneItem<&ArgList::appendInt16List, &ArgReader::nextInt16List> {};
template<> struct WireItem<QList<qint64>> : OneItem<&ArgList::appendInt64List, &ArgReader::nextInt64List> {};

template<class T> struct WireItem<Secret<T>> : WireItem<T> {};

// A set is written in ascending order. What a peer sends unsorted or twice is put right on reading.
template<class T>
struct WireItem<FlatSet<T>>
{
    static void write(ArgList& args, const FlatSet<T>& set) { WireItem<QList<T>>::write(args, set.toList()); }
    static FlatSet<T> read(ArgReader& reader) { return WireItem<QList<T>>::read(reader); }
};

// An enumeration is sent as its number.
template<Enumeration E>
struct WireItem<E>
{
    using Number = typename E::NumberType;

    static void write(ArgList& args, const E& value) { WireItem<Number>::write(args, value.value()); }
    static E read(ArgReader& reader)
    {
        const Number number = WireItem<Number>::read(reader);
        return reader.hasError() ? E() : E::fromInt(number);
    }
};

// A record is one ByteArray with the record's own byte form. What cannot be read as one either makes the
// reader fail, or gives what the record falls back to: its fromByteArray decides by its signature.
template<class T>
concept HasByteForm = requires(const T& record) { { record.toByteArray() } -> std::same_as<QByteArray>; };

template<HasByteForm R>
struct WireItem<R>
{
    static void write(ArgList& args, const R& record) { args.appendByteArray(record.toByteArray()); }
    static R read(ArgReader& reader)
    {
        R record;
        const QByteArray bytes = reader.nextByteArray();
        if (reader.hasError())
            return record;
        if constexpr (requires { R::fromByteArray(bytes, &record); }) {
            if (!R::fromByteArray(bytes, &record))
                reader.fail("Cannot read a record");
        } else {
            record = R::fromByteArray(bytes);
        }
        return record;
    }
};

// A list or set of records is one ByteArray that holds a list in its turn, with an item for each of them.
template<class C>
concept RecordContainer = HasByteForm<typename C::value_type> && !HasByteForm<C>;

template<RecordContainer C>
struct WireItem<C>
{
    using Record = typename C::value_type;

    static void write(ArgList& args, const C& records)
    {
        ArgList items;
        for (const Record& record : records)
            WireItem<Record>::write(items, record);
        args.appendByteArray(items.data());
    }
    static C read(ArgReader& reader)
    {
        ArgReader items(reader.nextByteArray());
        QList<Record> records;
        while (items.hasNext())
            records.append(WireItem<Record>::read(items));
        if (items.hasError())
            reader.fail(items.errorText());
        return C(records);
    }
};

template<class Fields, class Function>
void forEachField(const Fields& fields, const Function& function)
{
    std::apply([&](auto&... field) { (function(field), ...); }, fields);
}

// The fields of a record, one after the other in the same list.
template<class R>
void writeFields(ArgList& args, const R& record)
{
    forEachField(record.fields(), [&]<class T>(const T& field) { WireItem<T>::write(args, field); });
}

template<class R>
void readFields(ArgReader& reader, R& record)
{
    forEachField(record.fields(), [&]<class T>(T& field) { field = WireItem<T>::read(reader); });
}

// For a small record that has no byte form of its own, but lies open in the list that it is sent in.
template<class R>
struct OpenRecordItem
{
    static void write(ArgList& args, const R& record) { writeFields(args, record); }
    static R read(ArgReader& reader)
    {
        R record;
        if constexpr (requires { record.m_isNull; })
            record.m_isNull = false;
        readFields(reader, record);
        return record;
    }
};
