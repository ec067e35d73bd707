#include "storage/migration/V8ToV9DatabaseConvertor.h"

#include "common/DataLayerException.h"
#include "storage/migration/V8Tables.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "storage/sqlite/SQLiteResultCode.h"
#include "storage/sqlite/SQLiteStatementWrapper.h"
#include "storage/sqlite/Schema.h"

#include <QCoreApplication>
#include <QDebug>
#include <QDir>
#include <QElapsedTimer>
#include <QScopeGuard>

namespace {

constexpr char V8FileName[] = "tarnel_server_database_v8.db";
constexpr char UnfinishedSuffix[] = ".unfinished-";
constexpr char JournalSuffix[] = "-journal";

// A log line names its function, and the name of a template's instance would fill the line.
void logProgress(const QString& text)
{
    qDebug().noquote() << text;
}

template<class Function>
void runLogged(const QString& startText, const QString& doneText, const Function& run)
{
    logProgress(startText);
    QElapsedTimer timer;
    timer.start();
    run();
    logProgress(QString("%1 (%2 ms)").arg(doneText).arg(timer.elapsed()));
}

// As the operator would name it to SQLite.
QString keyOfRow(const V8Table& table, const SQLiteStatement& row)
{
    QStringList key = QString(table.columns).split(", ").first(table.keyColumnCount);
    for (int column = 0; column < table.keyColumnCount; ++column)
        key[column] += " = " + QString::fromUtf8(row.bytesAt(column));
    return key.join(" AND ");
}

void convertTable(const V8Table& table, SQLiteDatabase* v8, SQLiteDatabase* v9, QString* badRow)
{
    const int columnCount = SQLiteStatement(QString("SELECT * FROM ") + table.name, v9).columnCount();
    const QString placeholders = QStringList(columnCount, "?").join(", ");
    SQLiteStatement insert(QString("INSERT INTO %1 VALUES (%2)").arg(table.name, placeholders), v9);

    SQLiteStatement select(
        QString("SELECT %1 FROM %2 WHERE %3").arg(table.columns, table.name, table.condition), v8);
    SQLiteStatementWrapper from(&select);
    while (from.nextRow()) {
        try {
            SQLiteStatementWrapper to(&insert);
            if (table.convertRow)
                table.convertRow(from, to);
            else
                to.bindNextColumnsOf(from, columnCount);
            to.exec();
        } catch (const DataLayerException&) {
            *badRow = keyOfRow(table, select);
            throw;
        }
    }
}

// The server will not start, and "constraint failed" would not tell its operator what to repair.
void convertTableOrSayWhy(const V8Table& table, SQLiteDatabase* v8, SQLiteDatabase* v9)
{
    QString badRow;
    try {
        convertTable(table, v8, v9, &badRow);
    } catch (const DataLayerException&) {
        const QString message = v8->lastErrorMessage() + v9->lastErrorMessage();
        if (message.isEmpty())
            throw;
        const QString place = badRow.isEmpty() ? QString() : ", row " + badRow;
        throwDataLayerException(message + "; table " + table.name + place);
    }
}

void writeV9File(const QString& v8Path, const QString& path)
{
    // Not opened read-only: SQLite could then not recover a file whose server was killed in a commit.
    SQLiteDatabase v8(v8Path);
    v8.exec("PRAGMA query_only = ON; BEGIN TRANSACTION");

    SQLiteDatabase v9(path);
    v9.exec("PRAGMA foreign_keys = ON; BEGIN TRANSACTION");
    runLogged("  Creating tables...", "  Done creating tables.", [&] {
        for (const V8Table& table : v8Tables())
            Schema::createTable(&v9, table.name);
    });
    runLogged("  Converting tables...", "  Done converting tables.", [&] {
        for (const V8Table& table : v8Tables()) {
            runLogged(QString("    Converting %1 table...").arg(table.name),
                      QString("    Done converting %1 table.").arg(table.name),
                      [&] { convertTableOrSayWhy(table, &v8, &v9); });
        }
    });
    v9.exec("COMMIT");
}

// What killed conversions have left: each as large as the database, and with its password hashes.
void removeUnfinishedFiles(QDir dir)
{
    const QString pattern = QString(Schema::DatabaseFileName) + UnfinishedSuffix + '*';
    for (const QString& name : dir.entryList({pattern}, QDir::Files))
        dir.remove(name);
}

void convert(const QString& v8Path, const QString& v9Path)
{
    const QString unfinishedPath =
        v9Path + UnfinishedSuffix + QString::number(QCoreApplication::applicationPid());
    const auto cleanUp = qScopeGuard([&] {
        QFile::remove(unfinishedPath);
        QFile::remove(unfinishedPath + JournalSuffix);
    });
    writeV9File(v8Path, unfinishedPath);

    // Renaming never overwrites. If another process has finished first, its file is as good as this one.
    if (!QFile::rename(unfinishedPath, v9Path) && !QFile::exists(v9Path))
        throwDataLayerException("Cannot rename the converted database to " + v9Path);
}

} // namespace

bool V8ToV9DatabaseConvertor::tryToConvertIfNotExists(const QString& storageDirPath)
{
    const QDir dir(storageDirPath);
    const QString v8Path = dir.absoluteFilePath(V8FileName);
    const QString v9Path = dir.absoluteFilePath(Schema::DatabaseFileName);
    removeUnfinishedFiles(dir);
    if (!QFile::exists(v8Path) || QFile::exists(v9Path))
        return true;

    try {
        // That of a v9 file that somebody has deleted in order to convert again. SQLite would play it back
        // into the new one.
        QFile::remove(v9Path + JournalSuffix);
        runLogged("Start converting database from v8 to v9...", "Done converting database.",
                  [&] { convert(v8Path, v9Path); });
        return true;
    } catch (const std::exception& exception) {
        qCritical() << "Database conversion failed:" << QString::fromUtf8(exception.what());
        return false;
    }
}
