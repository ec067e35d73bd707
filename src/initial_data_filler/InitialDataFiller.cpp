#include "initial_data_filler/InitialDataFiller.h"

#include "engine/Engine.h"
#include "engine/users/UserEngine.h"
#include "initial_data_filler/impl/FirstStartContent.h"

void InitialDataFiller::start(Engine* engine, QObject* owner)
{
    if (engine->userEngine()->allUsers().isEmpty())
        createFirstStartContent(engine, owner);
}
