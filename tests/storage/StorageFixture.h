// A storage over a real file with two users, who are both in the first of two rooms.
#pragma once

#include "common/DataLayerException.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/storage/Entities.h"
#include "support/storage/TemporaryStorage.h"

using Ids = FlatSet<qint64>;

struct StorageFixture : testing::Test
{
    // Whatever a test has done to it, the file must be sound.
    void TearDown() override
    {
        storage->commit();
        EXPECT_TRUE(storage.isIntact());
    }

    // Commits, and then asks or changes the file as another program.
    QStringList query(const QString& sql)
    {
        storage->commit();
        return storage.query(sql);
    }

    LogCapture log;
    TemporaryStorage storage;
    User ann = addUser(storage.get(), "ann");
    User bob = addUser(storage.get(), "bob");
    Room lobby = addRoom(storage.get(), {ann, bob});
    Room attic = addRoom(storage.get());
};

// The message of the DataLayerException that the function throws.
template<class Function>
QString failureOf(const Function& function)
{
    try {
        function();
    } catch (const DataLayerException& exception) {
        return exception.what();
    }
    return "no failure";
}
