// An administrator creates accounts from a list, each with its rooms. What cannot be imported is logged and
// passed over. A long list is worked off in slices, and others are served in between.
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Users.h"
#include "common/RandomUtil.h"
#include "engine/Engine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/LongWork.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/CredentialLimit.h"
#include "network_message_processor/handlers/Families.h"
#include "server/TarnelServer.h"
#include "server/sessions/ConnectionSelector.h"

#include <QDateTime>
#include <QDeadlineTimer>

namespace handlers {
namespace {

// Each slice ends with a commit, so shorter ones would make the import wait for the disk.
constexpr int SliceMs = 40;

// An entry is never cut in two: nobody is left without his rooms by a failure.
constexpr qsizetype MaxRoomsOfAnEntry = 10'000;

constexpr int RandomPasswordByteCount = 16;

bool isTooLarge(const UserToImport& entry)
{
    return entry.m_userName.size() > MaxCredentialLength || entry.m_password.size() > MaxCredentialLength
           || ProfileLimit.refusalOf(entry.m_properties)
           || entry.m_regularInRooms.size() + entry.m_moderatorInRooms.size() > MaxRoomsOfAnEntry;
}

// Without one, the account gets a password that nobody learns.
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
    const QString userName = entry.m_userName.toLower().trimmed();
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
// nobody hears of each of them: those who were there before are told once, at the end.
class Import
{
public:
    Import(const ImportUsersRequest& request, TarnelServer* server, Reply<ImportUsersResponse> reply)
        : m_request(request),
          m_server(server),
          m_formerUserIds(server->engine()->userEngine()->allUsers().userIds()),
          m_reply(std::move(reply))
    {
    }

    // The slices before one that fails stay stored.
    ~Import()
    {
        if (m_server && !isDone())
            orderSynchronisation();
    }

    Progress importSlice()
    {
        const QSignalBlocker blocker(m_server->engine());
        for (const QDeadlineTimer end(SliceMs); !isDone() && !end.hasExpired(); ++m_doneCount)
            importUser(m_request.usersToImport().at(m_doneCount), m_server->engine());
        if (!isDone())
            return Progress::Unfinished;

        orderSynchronisation();
        m_reply.send(ImportUsersResponse(m_request.requestId()));
        return Progress::Done;
    }

private:
    bool isDone() const { return m_doneCount == m_request.usersToImport().size(); }

    void orderSynchronisation() const
    {
        m_server->connectionSelector()
            ->connectionsByUserIds(m_formerUserIds)
            .sendToAll(DataSyncRequiredEvent(/*isNull=*/false));
    }

    const ImportUsersRequest m_request;
    const QPointer<TarnelServer> m_server;
    const FlatSet<qint64> m_formerUserIds;
    qsizetype m_doneCount = 0;
    Reply<ImportUsersResponse> m_reply;
};

void importUsers(const ImportUsersRequest& request, const RequestContext& context,
                 Reply<ImportUsersResponse> reply)
{
    const auto import = std::make_shared<Import>(request, context.server(), std::move(reply));
    workInSlices(context, [import] { return import->importSlice(); });
}

} // namespace

HandlerRows importRows()
{
    return {on(gate::adminOnly, importUsers)};
}

} // namespace handlers
