// The base of the DAOs over SQLite. With it an operation is its SQL and its values:
//
//     return first<Room>("SELECT * FROM ROOM WHERE ROOM_ID = ?", roomId);
//     return all<Room>({"SELECT * FROM ROOM WHERE ROOM_ID IN (%1)", roomIds});
//
// Every value is bound. Only such a list of ids is ever written into a text.
#pragma once

#include "storage/sqlite/dao/Columns.h"
#include "storage/sqlite/dao/DaoImplNeeds.h"

namespace storage_impl {

// The text of a query. A fixed one is compiled once; one with a list of ids for each use.
struct Query
{
    consteval Query(const char* text) : m_text(text) {}
    Query(SqlLiteral text, const FlatSet<qint64>& ids) : m_text(text), m_ids(&ids) {}

    SqlLiteral m_text;
    const FlatSet<qint64>* m_ids = nullptr; // they take the place of "%1"
};

class SqlDao
{
public:
    // A table of which some writes are put off needs them before any statement.
    enum class LateWritesOfTable { None, Some };

    explicit SqlDao(DaoImplNeeds* needs, LateWritesOfTable late = LateWritesOfTable::None)
        : m_needs(needs),
          m_late(late)
    {
    }

protected:
    // A write. It joins the open transaction, or opens one.
    template<class... Values>
    void exec(SqlLiteral sql, const Values&... values) const
    {
        if (m_late == LateWritesOfTable::Some)
            m_needs->m_transaction.writeWhatIsLate();
        m_needs->m_transaction.ensureTransaction();
        SQLiteStatementWrapper statement(m_needs->m_pool.preparedStatement(sql));
        (bindColumn(statement, values), ...);
        statement.exec();
        m_needs->m_transaction.commitQueue()->onWritten((longSizeOf(values) + ... + 0));
    }

    // A write whose values are the fields of the entity.
    template<class Entity>
    void store(SqlLiteral sql, const Entity& entity) const
    {
        std::apply([&](const auto&... field) { exec(sql, field...); }, entity.fields());
    }

    // The first row. Without one: the null entity, 0, or an empty optional.
    template<class T, class... Values>
    T first(Query sql, const Values&... values) const
    {
        SQLiteStatementWrapper query = open(sql);
        (bindColumn(query, values), ...);
        return query.nextRow() ? fromRow<T>(query) : T();
    }

    // Shows the function each row. It must not run the same statement.
    template<class Function, class... Values>
    void each(const Function& takeRow, Query sql, const Values&... values) const
    {
        SQLiteStatementWrapper query = open(sql);
        (bindColumn(query, values), ...);
        while (query.nextRow())
            takeRow(query);
    }

    template<class T, class... Values>
    QList<T> all(Query sql, const Values&... values) const
    {
        QList<T> rows;
        each([&](SQLiteStatementWrapper& row) { rows.append(fromRow<T>(row)); }, sql, values...);
        return rows;
    }

    // Only what clients can make as long as they like: texts, files and pictures.
    template<class T>
    static qint64 longSizeOf(const T& value)
    {
        if constexpr (std::is_same_v<T, QByteArray>)
            return value.size();
        else
            return 0;
    }

    SQLiteStatementWrapper open(Query sql) const;

    DaoImplNeeds* m_needs;

private:
    LateWritesOfTable m_late;
};

} // namespace storage_impl
