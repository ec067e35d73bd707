// How a value of type T lies in an ArgList: `write` appends it, `read` takes it from the reader.
// Nearly every type is one item. A class that takes several, or has a form of its own, brings its
// specialisation with it.
#pragma once

#include "common/Record.h"
#include "serialization/ArgReader.h"

template<class T>
struct WireItem;

template<ArgValue T>
struct WireItem<T>
{
    static void write(ArgList& args, const T& value) { args.append(value); }
    static T read(ArgReader& reader) { return reader.next<T>(); }
};

template<class T>
struct WireItem<Secret<T>> : WireItem<T>
{
};

// A set is written in ascending order. What a peer sends unsorted or twice is put right on reading.
template<ArgValue T>
struct WireItem<FlatSet<T>>
{
    static void write(ArgList& args, const FlatSet<T>& set) { args.append(set.toList()); }
    static FlatSet<T> read(ArgReader& reader) { return reader.next<QList<T>>(); }
};

// An enumeration is sent as its number.
template<Enumeration E>
struct WireItem<E>
{
    using Number = typename E::NumberType;

    static void write(ArgList& args, const E& value) { args.append(Number(value.value())); }
    static E read(ArgReader& reader)
    {
        const Number number = reader.next<Number>();
        return reader.hasError() ? E() : E::fromInt(number);
    }
};

// clang-format off
template<class T>
concept HasByteForm = requires(const T& record) { { record.toByteArray() } -> std::same_as<QByteArray>; };

// A record that keeps the toByteArray of its base in Fields.h is written straight into the list around it.
template<class R>
concept WrittenInPlace = std::same_as<decltype(&R::toByteArray), QByteArray (R::ByteFormBase::*)() const>;

// One that lies in memory as it is sent is copied from there.
template<class R>
concept IsItsOwnByteForm = requires(const R& record) { { record.bytes() } -> std::same_as<QByteArrayView>; };

// One that keeps the fromByteArray of its base is filled where it is to stay.
template<auto function>
struct FunctionTag;
template<class R>
concept FilledInPlace = std::same_as<decltype(&R::fromByteArray), decltype(&R::ByteFormBase::fromByteArray)>
                        && std::same_as<FunctionTag<&R::fromByteArray>, FunctionTag<&R::ByteFormBase::fromByteArray>>;

// One whose fromByteArray takes a view is read where it lies.
template<class R>
concept ReadInPlace = requires(QByteArrayView bytes) { R::fromByteArray(bytes); }
                      || requires(QByteArrayView bytes, R* record) { R::fromByteArray(bytes, record); };
// clang-format on

// What a reader fails with when a record has refused its bytes. The record itself logs why.
inline constexpr char UnreadableRecordText[] = "Cannot read a record";

// A record is one ByteArray with the record's own byte form. What cannot be read as one either makes the
// reader fail, or gives what the record falls back to: its fromByteArray decides by its signature.
template<HasByteForm R>
struct WireItem<R>
{
    static void write(ArgList& args, const R& record)
    {
        if constexpr (WrittenInPlace<R>)
            args.appendByteArrayOf([&] { record.appendItems(args); });
        else if constexpr (IsItsOwnByteForm<R>)
            args.appendByteArrayView(record.bytes());
        else
            args.appendByteArray(record.toByteArray());
    }
    static R read(ArgReader& reader)
    {
        if constexpr (ReadInPlace<R>)
            return decode(reader.nextByteArrayView(), reader);
        else
            return decode(reader.nextByteArray(), reader);
    }

    static void fill(ArgReader& reader, R& record) requires FilledInPlace<R>
    {
        const QByteArrayView bytes = reader.nextByteArrayView();
        if (!reader.hasError() && !R::fill(bytes, record))
            reader.fail(UnreadableRecordText);
    }

private:
    template<class Bytes>
    static R decode(const Bytes& bytes, ArgReader& reader)
    {
        if constexpr (requires(R * record) { R::fromByteArray(bytes, record); }) {
            R record;
            if (!reader.hasError() && !R::fromByteArray(bytes, &record))
                reader.fail(UnreadableRecordText);
            return record;
        } else {
            return reader.hasError() ? R() : R::fromByteArray(bytes);
        }
    }
};

// Reads into a value that has just been made, which spares moving a large record. If the reader fails, the
// value is of no use.
template<class T>
void readItem(ArgReader& reader, T& value)
{
    if constexpr (requires { WireItem<T>::fill(reader, value); })
        WireItem<T>::fill(reader, value);
    else
        value = WireItem<T>::read(reader);
}

template<class C>
concept RecordContainer = HasByteForm<typename C::value_type> && !HasByteForm<C>;

// A list or set of records is one ByteArray that holds a list in its turn, with an item for each of them.
template<RecordContainer C>
struct WireItem<C>
{
    using Element = typename C::value_type;

    static void write(ArgList& args, const C& records)
    {
        args.appendByteArrayOf([&] {
            for (const Element& record : records)
                WireItem<Element>::write(args, record);
        });
    }
    static C read(ArgReader& reader)
    {
        const QByteArrayView bytes = reader.nextByteArrayView();
        ArgReader items(bytes);
        QList<Element> records;
        const qint64 count = std::max<qint64>(arg_item::checkedCount(bytes), 0);
        if (items.afford(count * qint64(sizeof(Element))))
            records.reserve(count);
        while (items.hasNext())
            readItem(items, records.emplaceBack());
        if (items.hasError()) {
            if constexpr (requires { Element::logUnreadableList(bytes, items); })
                Element::logUnreadableList(bytes, items);
            reader.fail(items.errorText());
        }
        return C(std::move(records));
    }
};

// The fields of a record, one after the other in the same list. Flattened: in a source with many
// records the compiler stops inlining, and a call costs more than most items do.
template<class R>
[[gnu::flatten]] void writeFields(ArgList& args, const R& record)
{
    forEachField(record.fields(), [&]<class T>(const T& field) { WireItem<T>::write(args, field); });
}

template<class R>
[[gnu::flatten]] void readFields(ArgReader& reader, R& record)
{
    forEachField(record.fields(), [&](auto& field) { readItem(reader, field); });
}

// For a small record that has no byte form of its own, but lies open in the list that it is sent in.
template<class R>
struct OpenRecordItem
{
    static void write(ArgList& args, const R& record) { writeFields(args, record); }
    static R read(ArgReader& reader)
    {
        R record;
        if constexpr (Nullable<R>)
            record.m_isNull = false;
        readFields(reader, record);
        return record;
    }
};
