// One use of a statement: values are bound and columns are read from left to right.
//
//     SQLiteStatementWrapper query("SELECT ROOM_ID, ROOM_NAME FROM ROOM WHERE ROOM_TYPE = ?", database);
//     query.bind(type);
//     while (query.nextRow()) {
//         const qint64 roomId = query.nextInt64();
//         names[roomId] = query.nextString();
//     }
#pragma once

#include "storage/sqlite/SQLiteStatement.h"

#include <optional>

class SQLiteStatementWrapper
{
public:
    // Borrows a statement, and leaves it ready for its next use whatever happens in this one.
    explicit SQLiteStatementWrapper(SQLiteStatement* statement) : m_statement(statement) {}

    // Compiles a statement for this use alone.
    SQLiteStatementWrapper(const QString& sql, SQLiteDatabase* database);

    ~SQLiteStatementWrapper() { m_statement->reset(); }

    template<class T>
    void bind(const T& value)
    {
        m_statement->bind(m_nextParameter++, value);
    }

    // Binds the next columns of the source's row as they are.
    void bindNextColumnsOf(SQLiteStatementWrapper& source, int count);

    void exec() { m_statement->exec(); }
    [[nodiscard]] bool nextRow();

    bool nextBool() { return nextInt64() != 0; }
    qint32 nextInt32() { return qint32(nextInt64()); }
    qint64 nextInt64() { return m_statement->int64At(m_nextColumn++); }
    QByteArray nextByteArray() { return nextBytesInPlace().toByteArray(); }
    QString nextString();

    // Spares the copy; valid until the next row.
    QByteArrayView nextBytesInPlace() { return m_statement->bytesAt(m_nextColumn++); }

private:
    std::optional<SQLiteStatement> m_ownStatement;
    SQLiteStatement* m_statement;
    int m_nextParameter = 1;
    int m_nextColumn = 0;
};
