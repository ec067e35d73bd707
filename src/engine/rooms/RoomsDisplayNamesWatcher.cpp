#include "engine/rooms/RoomsDisplayNamesWatcher.h"

#include "engine/ChangeCounter.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/EngineEvents.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"

RoomsDisplayNamesWatcher* RoomsDisplayNamesWatcher::instance(const Engine* engine)
{
    return engine->roomsDisplayNamesWatcher();
}

RoomsDisplayNamesWatcher::RoomsDisplayNamesWatcher(const EngineContext& context)
    : m_engine(context.engine),
      m_changes(context.changes)
{
    connect(m_engine, &Engine::engineEvent, this, &RoomsDisplayNamesWatcher::onEngineEvent);
}

QString RoomsDisplayNamesWatcher::roomDisplayName(qint64 roomId, qint64 viewerUserId)
{
    const qint64 version = m_changes->lastChangeSeenIn(roomId);
    KeptName& name = m_namesByRoomId[roomId][viewerUserId];
    if (name.version != version)
        name = {version, composeRoomDisplayName(roomId, viewerUserId, m_engine)};
    return name.text;
}

QString RoomsDisplayNamesWatcher::composeRoomDisplayName(qint64 roomId, qint64 viewerUserId,
                                                         const Engine* engine)
{
    const Room room = engine->roomEngine()->findRoomByRoomId(roomId);
    if (room.isNull()) {
        qCritical().noquote() << EngineError::msgRoomNotFoundByRoomId(roomId);
        return QString::number(roomId);
    }

    const bool isPublic = room.m_roomType == RoomType::Public;
    if (isPublic && !room.m_roomName.trimmed().isEmpty())
        return room.m_roomName;

    QStringList names;
    for (const User& member : engine->userEngine()->usersByRoomId(roomId)) {
        if (isPublic || member.m_userId != viewerUserId)
            names.append(member.displayName());
    }
    names.removeAll(QString());
    return names.isEmpty() ? QString::number(roomId) : names.join(", ");
}

void RoomsDisplayNamesWatcher::onEngineEvent(const EngineEvent& event)
{
    visit(
        event, [this](const RoomUpdatedEngineEvent& event) { checkRoomDisplayNameChanged(event.roomId()); },
        [this](const RoomDeletedEngineEvent& event) { m_namesByRoomId.remove(event.roomId()); },
        [this](const UserUpdatedEngineEvent& event) { checkRoomsOf(event.user().m_userId); });
}

void RoomsDisplayNamesWatcher::checkRoomsOf(qint64 userId)
{
    for (const qint64 roomId : m_engine->userToRoomRelationEngine()->roomIdsByUserId(userId))
        checkRoomDisplayNameChanged(roomId);
}

void RoomsDisplayNamesWatcher::checkRoomDisplayNameChanged(qint64 roomId)
{
    const auto names = m_namesByRoomId.find(roomId);
    if (names == m_namesByRoomId.end())
        return;

    // A public room has one name for all, which is composed once however many look at it.
    const RoomEngine* rooms = m_engine->roomEngine();
    const bool isPublic = rooms->findRoomByRoomId(roomId).m_roomType == RoomType::Public;
    QString current;
    QList<qint64> changedViewerIds;
    for (const auto& [viewerId, name] : names->asKeyValueRange()) {
        if (!rooms->isUserInRoom(viewerId, roomId))
            continue;
        if (!isPublic || current.isEmpty())
            current = composeRoomDisplayName(roomId, viewerId, m_engine);
        if (std::exchange(name.text, current) != current)
            changedViewerIds.prepend(viewerId);
    }

    for (const qint64 viewerId : changedViewerIds)
        emit roomDisplayNameChanged(roomId, viewerId);
}
