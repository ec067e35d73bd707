// A database file in a folder of its own, which goes with this object.
//
//     TemporaryStorage storage;
//     const User ann = addUser(storage.get(), "ann");     // see Entities.h
//     storage.reopen();
//     EXPECT_EQ(storage->userDao()->findUserByUserId(ann.m_userId), ann);
//
// For a cache or an engine that owns its storage, take a TemporaryDatabase and hand over its open().
#pragma once

#include "storage/Storage.h"

#include <QTemporaryDir>

#include <memory>

class TemporaryDatabase
{
public:
    QString folder() const { return m_folder.path(); }
    QString path() const;

    [[nodiscard]] std::unique_ptr<Storage> open() const;

    // Runs one statement as another program would: it sees what is committed, and a write waits for the
    // storage's open transaction for ever. Gives the rows, each with "|" between its columns.
    QStringList query(const QString& sql) const;

    // SQLite's own checks of the file's structure and of its foreign keys.
    bool isIntact() const;

private:
    QTemporaryDir m_folder;
};

class TemporaryStorage : public TemporaryDatabase
{
public:
    Storage* get() const { return m_storage.get(); }
    Storage* operator->() const { return get(); }

    // As at a restart of the server.
    void reopen();

private:
    std::unique_ptr<Storage> m_storage = open();
};

QStringList queryDatabase(const QString& path, const QString& sql);
