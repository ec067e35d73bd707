// Who may change the members and the moderators of a public room. Nobody may take its last moderator away.
#pragma once

#include "common/FlatSet.h"
#include "engine/permissions/Asker.h"

// Skipped for a user who is yet to be created.
enum class UserExistenceCheck { Made, Skipped };

Permission maySelfAddToRoom(const Asker& asker, qint64 roomId);
Permission maySelfRemoveFromRoom(const Asker& asker, qint64 roomId);

// Whoever may moderate the room, or may add himself to it, may add anybody. Of several rooms, the first that
// denies is the answer.
Permission mayAddUserToPublicRoom(const Asker& asker, qint64 targetUserId, qint64 roomId,
                                  UserExistenceCheck existenceCheck = UserExistenceCheck::Made);
Permission mayAddUserToPublicRooms(const Asker& asker, qint64 targetUserId, const FlatSet<qint64>& roomIds,
                                   UserExistenceCheck existenceCheck = UserExistenceCheck::Made);

Permission mayRemoveUserFromPublicRoom(const Asker& asker, qint64 targetUserId, qint64 roomId);
Permission maySetPublicRoomModerator(const Asker& asker, qint64 roomId, qint64 targetUserId,
                                     bool isModerator);
