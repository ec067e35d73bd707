/*
 * Filters the engine's events down to changes of one property type and emits them again as a
 * signal. Qt ends the connection when the watcher is destroyed.
 */
#include "engine/settings/ServerPropertyWatcher.h"

#include "engine/Engine.h"

ServerPropertyWatcher::ServerPropertyWatcher(ServerPropertyType type, const Engine* engine, QObject* parent)
    : QObject(parent),
      m_type(type)
{
    connect(engine, &Engine::engineEvent, this, &ServerPropertyWatcher::onEngineEvent);
}

void ServerPropertyWatcher::onEngineEvent(const EngineEvent& event)
{
    visit(event, [this](const ServerPropertyChangedEngineEvent& event) {
        if (event.serverProperty().m_type == m_type)
            emit serverPropertyChanged(event);
    });
}
