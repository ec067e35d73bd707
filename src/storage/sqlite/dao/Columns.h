// How values lie in columns, and entities in rows: an enumeration as its number, a record of properties as
// its bytes, an entity as one column for each of its fields.
#pragma once

#include "common/EnumValue.h"
#include "common/Record.h"
#include "model/sync/IdToTimeMap.h"
#include "storage/sqlite/SQLiteStatementWrapper.h"

namespace storage_impl {

template<class T>
void bindColumn(SQLiteStatementWrapper& statement, const T& value)
{
    if constexpr (Enumeration<T>)
        statement.bind(qint32(value.value()));
    else if constexpr (requires { value.toByteArray(); })
        statement.bind(value.toByteArray());
    else
        statement.bind(value);
}

// Never fails: an unknown number and unreadable properties give the defaults of their types.
template<class T>
T readColumn(SQLiteStatementWrapper& row)
{
    if constexpr (std::same_as<T, bool>)
        return row.nextBool();
    else if constexpr (std::same_as<T, qint64> || std::same_as<T, std::optional<qint64>>)
        return row.nextInt64();
    else if constexpr (std::derived_from<T, QString>)
        return row.nextString();
    else if constexpr (std::derived_from<T, QByteArray>)
        return row.nextByteArray();
    else if constexpr (Enumeration<T>)
        return T::fromInt(row.nextInt32());
    else if constexpr (requires { T::fromByteArray(QByteArrayView()); })
        return T::fromByteArray(row.nextBytesInPlace());
    else
        return T::fromByteArray(row.nextByteArray());
}

template<class T>
T fromRow(SQLiteStatementWrapper& row)
{
    if constexpr (std::same_as<T, IdAndTime>) {
        return {row.nextInt64(), row.nextInt64()}; // braces are evaluated from left to right
    } else if constexpr (Nullable<T>) {
        T entity;
        entity.m_isNull = false;
        forEachField(entity.fields(), [&]<class Field>(Field& field) { field = readColumn<Field>(row); });
        return entity;
    } else {
        return readColumn<T>(row);
    }
}

} // namespace storage_impl
