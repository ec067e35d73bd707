// A database of a chosen size in a temporary folder, and SQLite's own interface for the baselines.
#pragma once

#include "model/messages/TextMessage.h"
#include "storage_cache/StorageCache.h"

#include <QTemporaryDir>

#include <sqlite3.h>

class BareSqlite
{
public:
    explicit BareSqlite(const QString& path);
    ~BareSqlite();
    Q_DISABLE_COPY_MOVE(BareSqlite)

    void exec(const QString& sql);

    // The statement lives as long as this object.
    sqlite3_stmt* prepare(const QString& sql);

    // Steps through the table and fetches every column. Gives the bytes of all values, 8 for a number.
    qint64 readTable(const QString& table);

private:
    sqlite3* m_connection = nullptr;
};

// Ids count from 1. Each user is in 20 rooms. User 1 has written all messages, and room 1 has them all.
class Organisation
{
public:
    static constexpr qint64 RoomsPerUser = 20;

    Organisation(qint64 userCount, qint64 roomCount, qint64 messageCount);

    // 10,000 users, 20,000 rooms, 200,000 memberships, 1,000,000 messages. It is made once.
    static const Organisation& large();

    static TextMessage message(qint64 textMessageId, qint64 userId, qint64 roomId);

    QString path() const { return m_folder.filePath("benchmark.db"); }

    // A cache that starts empty.
    std::unique_ptr<StorageCache> open() const;

private:
    QTemporaryDir m_folder;
};
