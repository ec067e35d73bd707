/*
 * Generates toString for every event that ENGINE_EVENT_TYPES lists under X: the name of its type,
 * then what the logger makes of the fields that eachField passes to it.
 */
#include "engine/EngineEvents.h"

#include "common/FieldLogger.h"

// clang-format off
#define DEFINE_TO_STRING(code, Name)                                                                      \
    QString Name::toString() const                                                                        \
    {                                                                                                     \
        FieldLogger logger{ToStringHelper(type().name())};                                                \
        eachField(*this, logger);                                                                         \
        return logger.toString();                                                                         \
    }
// A reserved code has no class, so a toString defined for it would not compile.
#define SKIP(code, Name)
// clang-format on

ENGINE_EVENT_TYPES(DEFINE_TO_STRING, SKIP)
