/*
 * Asks the rule again on engine events and signals only an answer that differs from the stored
 * one.
 */
#include "engine/permissions/PermissionWatcher.h"

#include "engine/Engine.h"

// Does not decide yet, since determinePermission() is still pure virtual here; the derived
// constructor calls refresh().
PermissionWatcher::PermissionWatcher(qint64 requesterUserId, const Engine* engine, QObject* parent)
    : QObject(parent),
      m_asker(requesterUserId, engine)
{
    connect(engine, &Engine::engineEvent, this, &PermissionWatcher::onEngineEvent);
}

void PermissionWatcher::refresh()
{
    const Permission permission = determinePermission();
    if (permission == m_permission)
        return;
    // Stored before the signal, so that slots read the new answer.
    m_permission = permission;
    emit changed();
}

void PermissionWatcher::onEngineEvent(const EngineEvent&)
{
    refresh();
}
