// Notes what an engine announces while the recorder lives.
//
//     EngineEventRecorder events(engine.get());
//     engine.rooms()->updateRoom(room);
//     EXPECT_EQ(events.take(), QStringList{"RoomUpdated 1"});
#pragma once

#include "engine/EngineEvents.h"

#include <QObject>

#include <any>
#include <map>

class Engine;

class EngineEventRecorder : public QObject
{
public:
    explicit EngineEventRecorder(const Engine* engine);

    // The events since the last call, each as its short name and the ids of what it is about:
    // "TextMessageDeleted 7", "UserToRoomRelationCreated 2 1".
    QStringList take() { return std::exchange(m_summaries, {}); }

    // The latest event of a kind, with all its fields. Throws if there was none.
    template<class Event>
    Event last() const
    {
        return std::any_cast<Event>(m_lastByType.at(Event::Type));
    }

private:
    template<class Event>
    void record(const Event& event);

    QStringList m_summaries;
    std::map<EngineEventType::Value, std::any> m_lastByType;
};
