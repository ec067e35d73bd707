#include "support/storage/TemporaryStorage.h"

#include "storage/sqlite/SQLiteDatabase.h"
#include "storage/sqlite/SQLiteStatement.h"
#include "storage/sqlite/Schema.h"
#include "storage/sqlite/StorageImpl.h"

QString TemporaryDatabase::path() const
{
    return m_folder.filePath(Schema::DatabaseFileName);
}

std::unique_ptr<Storage> TemporaryDatabase::open() const
{
    return std::make_unique<StorageImpl>(path());
}

QStringList TemporaryDatabase::query(const QString& sql) const
{
    return queryDatabase(path(), sql);
}

bool TemporaryDatabase::isIntact() const
{
    return query("PRAGMA integrity_check") == QStringList{"ok"}
           && query("PRAGMA foreign_key_check").isEmpty();
}

void TemporaryStorage::reopen()
{
    m_storage.reset();
    m_storage = open();
}

QStringList queryDatabase(const QString& path, const QString& sql)
{
    SQLiteDatabase database(path);
    SQLiteStatement statement(sql, &database);
    QStringList rows;
    while (statement.nextRow()) {
        QStringList columns;
        for (int column = 0; column < statement.columnCount(); ++column)
            columns.append(QString::fromUtf8(statement.bytesAt(column)));
        rows.append(columns.join('|'));
    }
    return rows;
}
