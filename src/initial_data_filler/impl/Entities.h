// The writes that both kinds of initial data are made of. Each gives a null entity if the engine refuses.
#pragma once

#include "model/messages/TextMessage.h"
#include "model/rooms/Room.h"
#include "model/users/User.h"

class Engine;

namespace initial_data {

enum class Role { Member, Administrator };

User addUser(Engine* engine, const QString& userName, const QString& password, Role role);

// The first member is its moderator.
Room addPublicRoom(Engine* engine, const QString& roomName, const QList<qint64>& memberIds);

TextMessage addTextMessage(Engine* engine, qint64 userId, qint64 roomId, const QString& text);

} // namespace initial_data
