// Who may create, read, moderate and delete rooms.
#pragma once

#include "engine/permissions/Asker.h"

// In place of the other user: whether the asker may create private rooms at all.
inline constexpr qint64 NoParticularUserId = -1;

// Two users have one private room at most.
Permission mayCreatePrivateRoom(const Asker& asker, qint64 otherUserId);
Permission mayCreatePublicRoom(const Asker& asker);
Permission mayClonePublicRoom(const Asker& asker, qint64 roomId);

// Every member and nobody else, whatever his status or role.
Permission mayReadRoomContent(const Asker& asker, qint64 roomId);
Permission maySetRoomPinnedOrArchivedOrMuted(const Asker& asker, qint64 roomId);

// Its moderators, and the administrators among its members.
Permission mayModeratePublicRoom(const Asker& asker, qint64 roomId);

// Also whether he may clear its history. Here an administrator need not be a member.
Permission mayDeleteRoom(const Asker& asker, qint64 roomId);
