// Passes on the changes of one setting, for whoever has no use for the engine's other events.
#pragma once

#include "engine/EngineEvents.h"

#include <QObject>

class Engine;

class ServerPropertyWatcher : public QObject
{
    Q_OBJECT

public:
    ServerPropertyWatcher(ServerPropertyType type, const Engine* engine, QObject* parent = nullptr);

signals:
    void serverPropertyChanged(const ServerPropertyChangedEngineEvent& event);

private:
    void onEngineEvent(const EngineEvent& event);

    const ServerPropertyType m_type;
};
