/*
 * Decides what a server starts with: nothing new if it has users, the first-start content if no
 * path is given, and otherwise a generator that has the engine as its parent.
 */
#include "initial_data_filler/InitialDataFiller.h"

#include "engine/Engine.h"
#include "engine/users/UserEngine.h"
#include "initial_data_filler/impl/FirstStartContent.h"
#include "initial_data_filler/impl/TestDataGenerator.h"

void InitialDataFiller::start(const QString& testDataConfigPath, Engine* engine, AttachmentFileStorage* files)
{
    if (!engine->userEngine()->allUsers().isEmpty()) {
        if (!testDataConfigPath.isEmpty())
            qWarning() << "The server has users, so the test data configuration is ignored:"
                       << testDataConfigPath;
        return;
    }

    // A configuration that is refused leaves the server empty: the first-start content does not
    // take its place.
    if (testDataConfigPath.isEmpty())
        createFirstStartContent(engine);
    else if (const std::optional<TestDataConfig> config = TestDataConfig::fromFile(testDataConfigPath))
        new TestDataGenerator(*config, engine, files, /*parent=*/engine);
}
