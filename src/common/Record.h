// A record names its fields once, in their order, and has its equality and its log text from them:
//
//     struct PingScore : Record<PingScore>
//     {
//         qint16 m_latencyInMillis = 0;
//         qint16 m_jitterInMillis = 0;
//
//         FIELDS(m_latencyInMillis, m_jitterInMillis)
//     };
//
// A NullableRecord has a null state besides, which is not among the fields. Records with a byte form derive
// from one of the classes in serialization/Fields.h.
#pragma once

#include "common/ToStringHelper.h"

#include <tuple>

// clang-format off
#define FIELDS(...)                                                                                          \
    auto fields() { return std::tie(__VA_ARGS__); }                                                          \
    auto fields() const { return std::tie(__VA_ARGS__); }                                                    \
    static constexpr const char* fieldNames = #__VA_ARGS__;

template<class T>
concept RecordWithFields = requires(const T& record) { record.fields(); };

template<class T>
concept Nullable = requires(const T& record) { record.m_isNull; };
// clang-format on

template<class... T>
inline constexpr bool holdsSecret<std::tuple<const T&...>> = (holdsSecret<T> || ...);

template<RecordWithFields R>
inline constexpr bool holdsSecret<R> = holdsSecret<decltype(std::declval<const R&>().fields())>;

template<class Fields, class Function>
void forEachField(const Fields& fields, const Function& function)
{
    std::apply([&](auto&... field) { (function(field), ...); }, fields);
}

template<class R>
struct Record
{
    // A record that is not null, with one value for each field.
    template<class... Values>
    static R of(Values&&... values)
    {
        R record;
        if constexpr (Nullable<R>)
            record.m_isNull = false;
        record.fields() = std::forward_as_tuple(std::forward<Values>(values)...);
        return record;
    }

    QString toString() const
    {
        ToStringHelper text = ToStringHelper::forMethod("QString " + typeName<R>() + "::toString() const");
        if constexpr (Nullable<R>)
            text.append("m_isNull", self().m_isNull);
        QStringList names = QString(R::fieldNames).split(", ");
        forEachField(self().fields(), [&]<class T>(const T& field) {
            text.append(names.takeFirst() + logSuffix<T>, logText(field));
        });
        return text.toString();
    }

    friend bool operator==(const R& a, const R& b)
    {
        if constexpr (Nullable<R>)
            return a.m_isNull == b.m_isNull && a.fields() == b.fields();
        else
            return a.fields() == b.fields();
    }

protected:
    const R& self() const { return static_cast<const R&>(*this); }
};

// A record that is null until it is given its values.
template<class R>
struct NullableRecord : Record<R>
{
    bool m_isNull = true;

    bool isNull() const { return m_isNull; }
};
