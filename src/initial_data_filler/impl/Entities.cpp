/*
 * Makes users, rooms and messages from a few plain arguments. For a user or a room the entity is
 * filled in here and returned only if its engine accepts it; for a message the text message engine
 * makes the entity, and its result is passed on.
 */
#include "initial_data_filler/impl/Entities.h"

#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/users/NewUser.h"
#include "engine/users/UserEngine.h"

#include <QDateTime>

namespace initial_data {

User addUser(Engine* engine, const QString& userName, const QString& password, Role role)
{
    User user = newUser(engine->userEngine(), userName, User::passwordHash(password));
    user.m_isAdmin = role == Role::Administrator;
    return engine->userEngine()->createUser(user) ? user : User();
}

Room addPublicRoom(Engine* engine, const QString& roomName, const QList<qint64>& memberIds)
{
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    const Room room =
        Room::of(engine->roomEngine()->nextRoomId(), RoomType::Public, roomName, RoomProperties(), now, now);

    UserToRoomRelationSet members;
    for (const qint64 userId : memberIds) {
        UserToRoomRelationProperties properties;
        // Compared by id: of the members 7, 8 and 9, user 7 becomes the moderator. With an empty
        // list the loop does not run, so first() is not called on it.
        properties.m_isModerator = userId == memberIds.first();
        members.insert(UserToRoomRelation::of(userId, room.m_roomId, properties));
    }
    return engine->roomEngine()->createRoom(room, members) ? room : Room();
}

TextMessage addTextMessage(Engine* engine, qint64 userId, qint64 roomId, const QString& text)
{
    return engine->textMessageEngine()->createTextMessage(userId, roomId, /*parentTextMessageId=*/0,
                                                          TextMessageType::Regular, TextMarkupType::TextPlain,
                                                          text, TextMessageProperties());
}

} // namespace initial_data
