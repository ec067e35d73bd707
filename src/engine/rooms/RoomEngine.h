// The rooms, public and private.
#pragma once

#include "common/TimeRange.h"
#include "engine/SubEngine.h"
#include "model/rooms/RoomSet.h"
#include "model/rooms/UserToRoomRelationSet.h"

class RoomEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    qint64 nextRoomId();

    // One event announces the room together with its first members.
    [[nodiscard]] bool createRoom(const Room& room, const UserToRoomRelationSet& relations);
    // Refused for two users who have one already.
    [[nodiscard]] bool createPrivateRoom(qint64 firstUserId, qint64 secondUserId);
    // Stores the room as given, times included.
    bool updateRoom(const Room& room);

    // With all that is in it. Here and below, the files of the attachments are left to a listener. To be
    // notified are its members, and those who have been taken out of it for this.
    bool deleteRoomByRoomId(qint64 roomId, const FlatSet<qint64>& formerMemberIds = {});
    // Deletes the top-level messages created in the span, with their replies of whatever time.
    bool clearChatHistory(qint64 roomId, const TimeRange& span);

    // How many messages the DeletionKeeper deletes in one step, or none of them. Each step also moves what is
    // left in the cached lists of the room, so that with smaller ones a long history would take several times
    // as long.
    static constexpr qsizetype MessagesPerStep = 2500;
    // And how many attachments. One message may have more.
    static constexpr qsizetype AttachmentsPerStep = 1000;
    bool canGoInOneStep(const QList<qint64>& textMessageIds) const;
    // Messages after the last id are spared, unless they reply to one that goes.
    QList<qint64> textMessageIdsToClear(qint64 roomId, const TimeRange& span, qint64 lastId) const;
    // If they cannot go in one step, only some attachments go. It then gives false, and is to be called
    // again.
    [[nodiscard]] bool deleteTextMessages(qint64 roomId, const QList<qint64>& textMessageIds);

    Room findRoomByRoomId(qint64 roomId) const;
    // Null for the same user twice.
    Room findPrivateRoomByUserIds(qint64 firstUserId, qint64 secondUserId) const;
    RoomSet roomsByRoomIds(const FlatSet<qint64>& roomIds) const;
    RoomSet roomsByUserId(qint64 userId) const;
    RoomSet roomsByUserIdAndRoomType(qint64 userId, RoomType roomType) const;
    FlatSet<qint64> roomIdsByUserIdAndRoomType(qint64 userId, RoomType roomType) const;
    RoomSet allRooms() const;
    bool isUserInRoom(qint64 userId, qint64 roomId) const;
};
