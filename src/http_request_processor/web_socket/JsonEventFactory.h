// Works out who of those that listen hears what of one engine event. All who may see the same share one
// event, and nothing is made for a room in which nobody listens.
#pragma once

#include "common/FlatSet.h"
#include "http_request_processor/web_socket/JsonEvent.h"

class Engine;
class EngineEvent;

namespace JsonEventFactory {

struct AddressedEvent
{
    SharedJsonEvent m_event;
    FlatSet<qint64> m_userIds;
};

// In the order of sending. For use while the engine announces the event: it reads the state that the change
// has left.
QList<AddressedEvent> createFrom(const EngineEvent& event, const FlatSet<qint64>& listenerIds,
                                 const Engine* engine);

} // namespace JsonEventFactory
