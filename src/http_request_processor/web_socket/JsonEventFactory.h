// Works out who of those that listen hears what of one engine event. A text is made once however many get it,
// and nothing is made for a room in which nobody listens.
#pragma once

#include "common/FlatSet.h"

#include <QHash>
#include <QStringList>

class Engine;
class EngineEvent;

namespace JsonEventFactory {

// Each list is in the order of sending; a user who hears nothing has none.
using TextsByUserId = QHash<qint64, QStringList>;

// For use while the engine announces the event: it reads the state that the change has left.
TextsByUserId createFrom(const EngineEvent& event, const FlatSet<qint64>& listenerIds, const Engine* engine);

} // namespace JsonEventFactory
