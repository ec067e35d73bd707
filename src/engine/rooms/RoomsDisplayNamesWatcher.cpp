/*
 * Gives the name of a room for one viewer and keeps it with the change version under which it was
 * composed. A request composes again only when the versions differ. Engine events take a second
 * path over the same map: they recompose the names already kept for a room and signal each viewer
 * whose text has changed. A room that nobody has asked about is passed over at once.
 */
#include "engine/rooms/RoomsDisplayNamesWatcher.h"

#include "engine/ChangeCounter.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/EngineEvents.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"

namespace {

// As a viewer: he sees what all see.
constexpr qint64 Anybody = 0;

bool isNamedByItsMembers(const Room& room)
{
    return room.m_roomType == RoomType::Public && room.m_roomName.trimmed().isEmpty();
}

} // namespace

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
    // For a new viewer the lookup itself inserts an entry with version -1, which is filled further
    // down.
    if (const KeptName& kept = m_namesByRoomId[roomId][viewerUserId]; kept.version == version)
        return kept.text;

    // The members may be a hundred thousand, and as many may look: their names are put together once for all.
    const bool isSameForAll =
        viewerUserId != Anybody && isNamedByItsMembers(m_engine->roomEngine()->findRoomByRoomId(roomId));
    // The shared text is kept under viewer 0. If 100 users look at an unnamed public room, the
    // first puts the names together and the other 99 copy them while the version holds. The call
    // for Anybody does not call itself again.
    const QString text = isSameForAll ? roomDisplayName(roomId, Anybody)
                                      : composeRoomDisplayName(roomId, viewerUserId, m_engine);
    m_namesByRoomId[roomId][viewerUserId] = {version, text};
    return text;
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
    if (isPublic && !isNamedByItsMembers(room))
        return room.m_roomName;

    QStringList names;
    const UserSet users = engine->userEngine()->allUsers();
    for (const qint64 memberId : engine->userEngine()->userIdsByRoomId(roomId)) {
        const User* member = users.lookUp(memberId);
        // In a private room with id 7 and members 3 and 5, viewer 3 reads the name of 5. If 5
        // leaves, no name remains and the result is "7".
        if (member && (isPublic || memberId != viewerUserId))
            names.append(member->displayName());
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
        // Names may be kept for viewers outside the room, such as Anybody. They stay as they are,
        // and the version decides at the next request.
        if (!rooms->isUserInRoom(viewerId, roomId))
            continue;
        if (!isPublic || current.isEmpty())
            current = composeRoomDisplayName(roomId, viewerId, m_engine);
        // Only the text is replaced. The version stays, since roomDisplayName alone sets it.
        if (std::exchange(name.text, current) != current)
            changedViewerIds.prepend(viewerId);
    }

    // Signals wait until the walk is over, because a slot may call roomDisplayName, which can
    // insert into the map being walked.
    for (const qint64 viewerId : changedViewerIds)
        emit roomDisplayNameChanged(roomId, viewerId);
}
