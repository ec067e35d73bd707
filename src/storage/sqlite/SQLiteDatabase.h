// One connection to a database file. Every failure is a DataLayerException, after which the connection is
// still usable. Its statements must be destroyed before it.
#pragma once

#include <QString>

#include <functional>
#include <memory>

struct sqlite3;
struct sqlite3_stmt;

class SQLiteDatabase
{
public:
    // A missing file is created, readable by its owner only. While another program holds a lock on the file,
    // every call waits for it, and says so in the log.
    explicit SQLiteDatabase(const QString& databaseFilePathName);

    // Runs all statements of the text and discards their rows.
    void exec(const QString& sql);

    // Compiles the first statement of the text. The caller finalizes it.
    [[nodiscard]] sqlite3_stmt* prepareStmt(const QString& sql);

    // SQLite, as most systems build it, overwrites the pages that a deletion frees. During the call it does
    // not.
    void withoutWiping(const std::function<void()>& deleteRows);

    // Of the last INSERT, UPDATE or DELETE.
    qint64 changedRowCount() const;

    // Which table, column or constraint the last call failed on. Empty if it succeeded.
    QString lastErrorMessage() const;

    // Whether the file's rights forbid to write, which is no failure to open it.
    bool isReadOnly() const;

    // SQLite ends a transaction by itself after some failures, so only SQLite can say.
    bool isInTransaction() const;

private:
    struct Close
    {
        void operator()(sqlite3* connection) const;
    };

    std::unique_ptr<sqlite3, Close> m_sqliteConnection;
};
