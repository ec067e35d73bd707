// An administrator creates accounts from a list, each with its rooms. What cannot be imported is logged and
// passed over. A long list is worked off in slices, and others are served in between.
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Users.h"
#include "common/RandomUtil.h"
#include "engine/Engine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/CredentialLimit.h"
#include "network_message_processor/handlers/Families.h"
#include "server/TarnelServer.h"
#include "server/sessions/ConnectionSelector.h"

#include <QDateTime>
#include <QScopeGuard>

namespace handlers {
namespace {

// A user and his rooms are written in one slice, so that no failure leaves him without them. This bounds how
// long it takes.
constexpr qsizetype MaxRoomsOfAnEntry = 10'000;

constexpr int RandomPasswordByteCount = 16;

// Deleting somebody who has written much takes a while, and his name is taken until then.
constexpr int NameCheckIntervalMs = 100;

bool isTooLarge(const UserToImport& entry)
{
    return entry.m_userName.size() > MaxCredentialLength || entry.m_password.size() > MaxCredentialLength
           || ProfileLimit.refusalOf(entry.m_properties)
           || entry.m_regularInRooms.size() + entry.m_moderatorInRooms.size() > MaxRoomsOfAnEntry;
}

QString userNameOf(const UserToImport& entry)
{
    return entry.m_userName.toLower().trimmed();
}

bool isHolderOfNameBeingDeleted(const UserToImport& entry, const Engine* engine)
{
    return !isTooLarge(entry)
           && engine->userEngine()->findUserByUserName(userNameOf(entry)).m_status
                  == UserStatus::DeletionInProgress;
}

// An account without a password in the list gets one that nobody learns.
QString passwordOf(const UserToImport& entry)
{
    const QString password = entry.m_password.trimmed();
    return password.isEmpty() ? RandomUtil::randomByteArray(RandomPasswordByteCount).toHex() : password;
}

void addToRooms(qint64 userId, const FlatSet<qint64>& roomIds, bool isModerator, Engine* engine)
{
    UserToRoomRelationProperties properties;
    properties.m_isModerator = isModerator;
    for (const qint64 roomId : roomIds) {
        const Room room = engine->roomEngine()->findRoomByRoomId(roomId);
        if (room.isNull())
            qCritical() << "No such Room:" << roomId;
        else if (isModerator && room.m_roomType != RoomType::Public)
            qCritical() << "Public room expected";
        else // not refused, as the user is new
            std::ignore = engine->userToRoomRelationEngine()->createUserToRoomRelation(
                UserToRoomRelation::of(userId, roomId, properties));
    }
}

void importUser(const UserToImport& entry, Engine* engine)
{
    if (isTooLarge(entry)) {
        qCritical() << "The user" << entry.m_userName.left(128) << "is too large. Ignored.";
        return;
    }
    const QString userName = userNameOf(entry);
    if (userName.isEmpty()) {
        qCritical() << "The userName required";
        return;
    }
    UserEngine* users = engine->userEngine();
    if (!users->findUserByUserName(userName).isNull()) {
        qCritical() << "The user" << userName << "already exists. Ignored.";
        return;
    }

    const qint64 userId = users->nextUserId();
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    if (!users->createUser(User::of(userId, userName, User::passwordHash(passwordOf(entry)),
                                    entry.m_userStatus, entry.m_isAdmin, entry.m_properties, now, now)))
        return;
    addToRooms(userId, entry.m_moderatorInRooms, /*isModerator=*/true, engine);
    addToRooms(userId, entry.m_regularInRooms.without(entry.m_moderatorInRooms), /*isModerator=*/false,
               engine);
}

// The engine's events are held back, so the new users do not join the rooms that take every newcomer, and
// nobody hears of each of them: everybody is told once, at the end. What has been imported by then stays,
// also if the end comes early.
Writing<ImportUsersResponse> importUsers(ImportUsersRequest request, RequestContext context)
{
    const auto orderSynchronisation = qScopeGuard([server = QPointer(context.server())] {
        if (server)
            server->connectionSelector()->connectionForEveryUserSession().sendToAll(
                DataSyncRequiredEvent(/*isNull=*/false));
    });
    const auto import = [engine = context.engine()](const UserToImport& entry) {
        const QSignalBlocker blocker(engine);
        importUser(entry, engine);
    };

    QList<UserToImport> waitingForTheirNames;
    for (const UserToImport& entry : request.usersToImport()) {
        if (isHolderOfNameBeingDeleted(entry, context.engine()))
            waitingForTheirNames.append(entry);
        else
            import(entry);
        co_await giveWay();
    }
    for (const UserToImport& entry : waitingForTheirNames) {
        while (isHolderOfNameBeingDeleted(entry, context.engine()))
            co_await pauseFor(NameCheckIntervalMs);
        import(entry);
    }
    co_return ImportUsersResponse(request.requestId());
}

} // namespace

HandlerRows importRows()
{
    return {on(gate::adminOnly, importUsers)};
}

} // namespace handlers
