/*
 * Narrows one watcher to the membership updates of its room, where the others decide again on
 * every event.
 */
#include "engine/permissions/PermissionWatchers.h"

#include "engine/EngineEvents.h"

SetRoomPinnedOrArchivedOrMutedPermissionWatcher::SetRoomPinnedOrArchivedOrMutedPermissionWatcher(
    qint64 roomId, qint64 requesterUserId, const Engine* engine, QObject* parent)
    : RuleWatcher(roomId, requesterUserId, engine, parent),
      m_roomId(roomId)
{
}

PermissionWatcher* SetRoomPinnedOrArchivedOrMutedPermissionWatcher::clone(QObject* parent) const
{
    // The inherited clone() would build a plain RuleWatcher, which reacts to every event.
    return new SetRoomPinnedOrArchivedOrMutedPermissionWatcher(m_roomId, asker().userId(), asker().engine(),
                                                               parent);
}

void SetRoomPinnedOrArchivedOrMutedPermissionWatcher::onEngineEvent(const EngineEvent& event)
{
    visit(event, [this](const UserToRoomRelationUpdatedEngineEvent& update) {
        // The update may concern any member of the room, not only the requester.
        if (update.roomId() == m_roomId)
            refresh();
    });
}
