// One compiled statement. Parameters count from 1 and columns from 0; SQLiteStatementWrapper does the
// counting for everybody else.
#pragma once

#include <QString>

class SQLiteDatabase;
struct sqlite3_stmt;

class SQLiteStatement
{
public:
    SQLiteStatement(const QString& sql, SQLiteDatabase* database);
    ~SQLiteStatement();
    Q_DISABLE_COPY_MOVE(SQLiteStatement)

    // For a statement without rows; one that yields a row throws.
    void exec();
    [[nodiscard]] bool nextRow();

    // Releases the statement's hold on the file. The bound values stay.
    void reset() noexcept;

    // The value is copied. Null texts and bytes are bound as empty ones, never as NULL.
    void bind(int index, bool value);
    void bind(int index, qint32 value);
    void bind(int index, qint64 value);
    void bind(int index, const QString& value);
    void bind(int index, const QByteArray& value);
    void bind(int index, const char* value) = delete; // it would be taken for a bool

    // Binds what another statement's row holds, with its type: here a NULL stays NULL.
    void bindColumnOf(int index, const SQLiteStatement& source, int column);

    int columnCount() const;

    // A NULL, and any column without a row, reads as 0 or as empty. A text gives its UTF-8 bytes.
    qint64 int64At(int column) const;
    QByteArrayView bytesAt(int column) const; // valid until the next step or reset

private:
    sqlite3_stmt* m_statement;
};
