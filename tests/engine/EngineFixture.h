// Ann (1) and Bob (2) in the public room 1, and Cat (3) in none.
#pragma once

#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/engine/EngineEventRecorder.h"
#include "support/engine/TestEngine.h"
#include "support/storage/Entities.h"

#include <source_location>

using Ids = FlatSet<qint64>;

class EngineFixture : public testing::Test
{
protected:
    // The operation gives false, writes this one critical line, and neither stores nor announces anything.
    void expectRefused(const std::function<bool()>& operation, const QString& reason,
                       std::source_location at = std::source_location::current());

    // The rows of all tables but that of the id counters, each behind its table's name. Of a blob, what
    // prints.
    QStringList storedRows() const;

    void addTransferTasks(const Attachment& attachment);

    LogCapture log;
    TestEngine engine{{.userDeletionMs = 1, .danglingTaskCheckMs = 1, .deletionRetryMs = 1}};
    const User ann = engine.addUser("ann");
    const User bob = engine.addUser("bob");
    const User cat = engine.addUser("cat");
    const Room room = engine.addRoom({ann, bob});
    EngineEventRecorder events{engine.get()};
};
