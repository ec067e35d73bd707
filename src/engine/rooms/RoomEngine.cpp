#include "engine/rooms/RoomEngine.h"

#include "engine/ChangeCounter.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/EngineEvents.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomPictureEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "storage/AttachmentDao.h"
#include "storage/RoomDao.h"
#include "storage/Storage.h"
#include "storage/TextMessageDao.h"
#include "storage/UserDao.h"
#include "storage/UserToRoomRelationDao.h"

#include <QDateTime>

qint64 RoomEngine::nextRoomId()
{
    return m_storage->roomDao()->nextRoomId();
}

bool RoomEngine::createRoom(const Room& room, const UserToRoomRelationSet& relations)
{
    if (room.isNull())
        return refuse("Wrong room argument: " + room.toString());
    if (relations.isEmpty())
        return refuse("Wrong userToRoomRelations argument: is empty");
    if (!findRoomByRoomId(room.m_roomId).isNull())
        return refuse("Room already exists with roomId=", room.m_roomId);
    for (const UserToRoomRelation& relation : relations) {
        if (m_storage->userDao()->findUserByUserId(relation.m_userId).isNull())
            return refuse("Wrong UserToRoomRelation: user not found by userId:", relation.m_userId);
        if (relation.m_roomId != room.m_roomId)
            return refuse("Wrong UserToRoomRelation: userToRoomRelation.roomId() != room.roomId()");
    }

    writeAllOrNothing([&] {
        m_storage->roomDao()->insertOrReplaceRoom(room);
        for (const UserToRoomRelation& relation : relations)
            m_storage->userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(relation);
    });
    m_changes->roomChanged(room.m_roomId);
    announce(RoomCreatedEngineEvent(room.m_roomId));
    return true;
}

bool RoomEngine::createPrivateRoom(qint64 firstUserId, qint64 secondUserId)
{
    if (m_storage->userDao()->findUserByUserId(secondUserId).isNull())
        return refuse("User not found by user-id=" + QString::number(secondUserId));
    if (!findPrivateRoomByUserIds(firstUserId, secondUserId).isNull())
        return refuse("Private room already exists");

    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    const qint64 roomId = nextRoomId();
    return createRoom(Room::of(roomId, RoomType::Private, QString(), RoomProperties(), now, now),
                      {UserToRoomRelation::of(firstUserId, roomId, UserToRoomRelationProperties()),
                       UserToRoomRelation::of(secondUserId, roomId, UserToRoomRelationProperties())});
}

bool RoomEngine::updateRoom(const Room& room)
{
    if (!checkRoomExists(room.m_roomId))
        return false;

    m_storage->roomDao()->insertOrReplaceRoom(room);
    m_changes->roomChanged(room.m_roomId);
    announce(RoomUpdatedEngineEvent(room.m_roomId));
    return true;
}

bool RoomEngine::deleteRoomByRoomId(qint64 roomId, const FlatSet<qint64>& formerMemberIds)
{
    const Room room = findRoomByRoomId(roomId);
    if (room.isNull())
        return refuse(EngineError::msgRoomNotFoundByRoomId(roomId));

    qDebug().noquote() << "Start deleting the room:" << room.toString();
    FlatSet<qint64> usersToNotify = m_engine->userToRoomRelationEngine()->userIdsByRoomId(roomId);
    usersToNotify.unite(formerMemberIds);
    const FlatSet<qint64> attachmentIds =
        m_storage->attachmentDao()->attachmentIdToLastModifiedMap(roomId).entityIds();

    writeAllOrNothing([&] {
        m_engine->roomPictureEngine()->deleteRoomPictureByRoomId(roomId);
        m_engine->attachmentEngine()->deleteTransferTasksByAttachmentIds(attachmentIds);
        m_storage->attachmentDao()->deleteAttachmentsByRoomId(roomId);
        m_engine->textMessageEngine()->deleteTextMessagesByRoomId(roomId);
        m_engine->userToRoomRelationEngine()->deleteUserToRoomRelationsByRoomId(roomId);
        m_storage->roomDao()->deleteRoomByRoomId(roomId);
    });

    if (!findRoomByRoomId(roomId).isNull())
        return refuse("Cannot delete room: " + room.toString());

    qDebug().noquote() << "Room deleted successfully:" << room.toString();
    announce(RoomDeletedEngineEvent(roomId, attachmentIds, usersToNotify));
    return true;
}

bool RoomEngine::clearChatHistory(qint64 roomId, const TimeRange& span)
{
    const QList<qint64> textMessageIds =
        textMessageIdsToClear(roomId, span, std::numeric_limits<qint64>::max());
    while (!textMessageIds.isEmpty() && !deleteTextMessages(roomId, textMessageIds)) {
    }
    return !findRoomByRoomId(roomId).isNull();
}

bool RoomEngine::canGoInOneStep(const QList<qint64>& textMessageIds) const
{
    return textMessageIds.size() <= MessagesPerStep
           && m_storage->attachmentDao()
                      ->attachmentIdsByTextMessageIds(textMessageIds, AttachmentsPerStep + 1)
                      .size()
                  <= AttachmentsPerStep;
}

bool RoomEngine::deleteTextMessages(qint64 roomId, const QList<qint64>& textMessageIds)
{
    FlatSet<qint64> attachmentIds;
    bool areAllAttachmentsGone = false;
    writeAllOrNothing([&] {
        // Within the transaction, where a query need not lock the file for itself.
        attachmentIds =
            m_storage->attachmentDao()->attachmentIdsByTextMessageIds(textMessageIds, AttachmentsPerStep + 1);
        areAllAttachmentsGone = attachmentIds.size() <= AttachmentsPerStep;
        m_engine->attachmentEngine()->deleteTransferTasksByAttachmentIds(attachmentIds);
        m_storage->attachmentDao()->deleteAttachmentsByAttachmentIds(attachmentIds);
        if (!areAllAttachmentsGone)
            return;
        TextMessageDao* messages = m_storage->textMessageDao();
        for (const qint64 textMessageId : textMessageIds) {
            // Somebody may have deleted it since its id was taken down.
            if (!messages->findTextMessageByTextMessageId(textMessageId).isNull())
                messages->deleteTextMessageByTextMessageId(textMessageId);
        }
    });
    if (areAllAttachmentsGone)
        m_changes->roomChanged(roomId);

    const FlatSet<qint64> memberIds = m_engine->userToRoomRelationEngine()->userIdsByRoomId(roomId);
    announce(ChatHistoryClearedEngineEvent(roomId, attachmentIds, memberIds));
    return areAllAttachmentsGone;
}

Room RoomEngine::findRoomByRoomId(qint64 roomId) const
{
    return m_storage->roomDao()->findRoomByRoomId(roomId);
}

Room RoomEngine::findPrivateRoomByUserIds(qint64 firstUserId, qint64 secondUserId) const
{
    if (firstUserId == secondUserId)
        return {};

    const UserToRoomRelationEngine* relations = m_engine->userToRoomRelationEngine();
    const FlatSet<qint64> sharedRoomIds =
        relations->roomIdsByUserId(firstUserId).intersected(relations->roomIdsByUserId(secondUserId));
    for (const qint64 roomId : sharedRoomIds) {
        const Room room = findRoomByRoomId(roomId);
        if (room.isNull()) {
            refuse("Foreign key violation. Must never happen.");
            return {};
        }
        if (room.m_roomType == RoomType::Private)
            return room;
    }
    return {};
}

RoomSet RoomEngine::roomsByRoomIds(const FlatSet<qint64>& roomIds) const
{
    // The cache shares its set of all rooms: this is one search for each id.
    return allRooms().roomsByRoomIds(roomIds);
}

RoomSet RoomEngine::roomsByUserId(qint64 userId) const
{
    return roomsByRoomIds(m_engine->userToRoomRelationEngine()->roomIdsByUserId(userId));
}

RoomSet RoomEngine::roomsByUserIdAndRoomType(qint64 userId, RoomType roomType) const
{
    return roomsByUserId(userId).roomsByRoomType(roomType);
}

FlatSet<qint64> RoomEngine::roomIdsByUserIdAndRoomType(qint64 userId, RoomType roomType) const
{
    return roomsByUserIdAndRoomType(userId, roomType).roomIds();
}

RoomSet RoomEngine::allRooms() const
{
    return m_storage->roomDao()->selectAllRooms();
}

bool RoomEngine::isUserInRoom(qint64 userId, qint64 roomId) const
{
    return !m_storage->userToRoomRelationDao()
                ->findUserToRoomRelationByUserIdAndRoomId(userId, roomId)
                .isNull();
}

QList<qint64> RoomEngine::textMessageIdsToClear(qint64 roomId, const TimeRange& span, qint64 lastId) const
{
    const Room room = findRoomByRoomId(roomId);
    if (room.isNull()) {
        refuse(EngineError::msgRoomNotFoundByRoomId(roomId));
        return {};
    }

    qDebug().noquote() << "Start clearing chat history in:" << room.toString();
    TextMessageDao* messages = m_storage->textMessageDao();
    const EntityIdRange range = messages->topLevelTextMessageIdRangeByRoomIdAndCreatedTimeRange(roomId, span);
    const DiscussionChart chart = messages->discussionChartByRoomId(roomId);
    const IdToTimeMap& created = chart.m_textMessageIdToCreatedUtcMillisMap;

    // In steps, the newest messages go last: those are being replied to.
    QList<qint64> ids;
    const auto addThread = [&](qint64 firstId) {
        if (chart.hasChildren(firstId))
            ids.append(chart.withReplies({firstId}));
        else
            ids.append(firstId);
    };
    for (const qint64 id : chart.m_topLevelTextMessageIds) {
        // A chart may count as top-level whatever a reply has named as its parent: a message of another room,
        // for one, which the moderator of this room has no right to delete.
        if (range.isInRange(id) && id <= lastId && created.contains(id))
            addThread(id);
    }
    // Replies outlive their message if its author is deleted. Each then stands for itself.
    for (const auto& [parentId, replyIds] : chart.m_topLevelToChildrenMap.asKeyValueRange()) {
        if (created.contains(parentId))
            continue;
        for (const qint64 id : replyIds) {
            const qint64 createdUtcMillis = created.value(id);
            if (id <= lastId && createdUtcMillis >= span.m_fromUtcInMillis
                && createdUtcMillis < span.m_toUtcInMillis)
                addThread(id);
        }
    }
    return ids;
}
