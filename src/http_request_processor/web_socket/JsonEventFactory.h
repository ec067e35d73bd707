// Works out who of those that listen hears what of one engine event. All who may see the same share one
// event, and nothing is made for a room in which nobody listens.
#pragma once

#include "common/FlatSet.h"
#include "http_request_processor/web_socket/JsonEvent.h"

#include <QHash>

class Engine;
class EngineEvent;

namespace JsonEventFactory {

// Each list is in the order of sending; a user who hears nothing has none.
using EventsByUserId = QHash<qint64, QList<SharedJsonEvent>>;

// For use while the engine announces the event: it reads the state that the change has left.
EventsByUserId createFrom(const EngineEvent& event, const FlatSet<qint64>& listenerIds, const Engine* engine);

} // namespace JsonEventFactory
