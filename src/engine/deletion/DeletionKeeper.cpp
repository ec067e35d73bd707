#include "engine/deletion/DeletionKeeper.h"

#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "storage/Storage.h"
#include "storage/TextMessageDao.h"
#include "tasks/LongWorkScheduler.h"

#include <QElapsedTimer>
#include <QScopeGuard>

#include <algorithm>

namespace {

using Type = LocalDataItemDataType;

// The answer to the request leaves first.
constexpr int ClearingDelayMs = 100;

// A script may order to clear a room thousands of times.
constexpr int BusyRoomCheckMs = 500;

// The messages of a user lie scattered in the file: each may cost a page of its own. So the steps begin
// small, and grow as long as they are short.
constexpr qsizetype FirstStep = 200;

// They go with the user or the room itself, which most memberships do all together.
constexpr qsizetype MembershipsInLastStep = 200;

} // namespace

DeletionKeeper::DeletionKeeper(const EngineContext& context, const Delays& delays)
    : OrderKeeper(context, delays.m_retryMs),
      m_userDeletionMs(delays.m_userDeletionMs)
{
}

void DeletionKeeper::deleteRoom(qint64 roomId, const Report& report)
{
    const Order order = store(Type::RoomToDelete, {roomId});
    keep(order, /*delayMs=*/0, report);
}

void DeletionKeeper::deleteTextMessage(qint64 textMessageId, const Report& report)
{
    TextMessageEngine* messages = m_engine->textMessageEngine();
    const qint64 roomId = messages->findTextMessageByTextMessageId(textMessageId).m_roomId;
    if (messages->preloadDiscussionChart(roomId)
        && !messages->discussionChartByRoomId(roomId).hasChildren(textMessageId)
        && m_engine->roomEngine()->canGoInOneStep({textMessageId})) {
        messages->deleteTextMessageByTextMessageId(textMessageId);
        return report();
    }
    const Order order = store(Type::TextMessageToDelete, {textMessageId});
    keep(order, /*delayMs=*/0, report);
}

void DeletionKeeper::clearHistory(qint64 roomId, const TimeRange& span)
{
    const qint64 lastId = lastTextMessageIdInRoom(roomId);
    const Order order =
        store(Type::HistoryToClear, {roomId, span.m_fromUtcInMillis, span.m_toUtcInMillis, lastId});
    keep(order, ClearingDelayMs, {});
}

void DeletionKeeper::deleteUserLater(qint64 userId)
{
    lookForOrders(m_userDeletionMs, [this, userId] { beginUserDeletion(userId); });
}

void DeletionKeeper::beginUserDeletion(qint64 userId)
{
    const User user = m_engine->userEngine()->findUserByUserId(userId);
    if (user.m_status != UserStatus::DeletionInProgress || isUserBeingDeleted(userId))
        return;
    m_userIdsBeingDeleted.insert(userId);
    keep({Type::Undefined, {userId}}, /*delayMs=*/0, {});
}

qint64 DeletionKeeper::lastTextMessageIdInRoom(qint64 roomId) const
{
    const TextMessageSet last =
        m_engine->textMessageEngine()->latestTextMessagesInRoom(roomId, /*greaterThanId=*/0, /*limit=*/1);
    return last.isEmpty() ? 0 : last.textMessageIds().last();
}

void DeletionKeeper::takeUpWhatWasInterrupted()
{
    for (const Type type : {Type::HistoryToClear, Type::RoomToDelete, Type::TextMessageToDelete}) {
        for (Order& order : interruptedOrders(type)) {
            // An order of an earlier version does not say what it spares. That is at least what comes from
            // now on.
            if (type == Type::HistoryToClear && order.m_values.size() == 3)
                order.m_values.append(lastTextMessageIdInRoom(order.m_values[0]));
            keep(order, /*delayMs=*/0, {});
        }
    }
    for (const User& user : m_engine->userEngine()->allUsers())
        beginUserDeletion(user.m_userId);
}

LongWork<> DeletionKeeper::carryOut(Order order)
{
    const QList<qint64>& values = order.m_values;
    if (order.m_type == Type::RoomToDelete)
        return deleteRoomInSlices(values.value(0));
    if (order.m_type == Type::TextMessageToDelete)
        return deleteTextMessageInSlices(values.value(0));
    if (order.m_type == Type::Undefined)
        return deleteUserInSlices(values.value(0));
    return clearHistoryInSlices(values.value(0), TimeRange(values.value(1), values.value(2)),
                                /*lastId=*/values.value(3));
}

LongWork<> DeletionKeeper::deleteRoomInSlices(qint64 roomId)
{
    const TextMessageEngine* messages = m_engine->textMessageEngine();
    RoomEngine* rooms = m_engine->roomEngine();
    for (;;) {
        LongWork<> loading = messages->loadRooms();
        co_await loading;
        const QList<qint64> ids = messages->textMessageIdToLastModifiedMap(roomId).keys();
        if (rooms->canGoInOneStep(ids))
            break;
        // What is left of the attachments comes up again in the next turn.
        std::ignore =
            rooms->deleteTextMessages(roomId, ids.last(std::min(ids.size(), RoomEngine::MessagesPerStep)));
        co_await nextTurn();
    }

    // All members are told once more at the end: only then is the room gone.
    UserToRoomRelationEngine* memberships = m_engine->userToRoomRelationEngine();
    const FlatSet<qint64> memberIds = memberships->userIdsByRoomId(roomId);
    for (qsizetype i = 0; i < memberIds.size() - MembershipsInLastStep; ++i) {
        memberships->takeOutOfRoom(memberIds.toList().at(i), roomId, memberIds);
        co_await giveWay();
    }
    if (!rooms->findRoomByRoomId(roomId).isNull())
        rooms->deleteRoomByRoomId(roomId, /*formerMemberIds=*/memberIds);
}

LongWork<> DeletionKeeper::deleteTextMessageInSlices(qint64 textMessageId)
{
    TextMessageEngine* messages = m_engine->textMessageEngine();
    const qint64 roomId = messages->findTextMessageByTextMessageId(textMessageId).m_roomId;
    for (;;) {
        LongWork<> loading = m_engine->textMessageEngine()->loadDiscussions(roomId);
        co_await loading;
        // Replies may come whenever others have had their turn, so what is left is then looked up again.
        for (const qint64 id : messages->deletionOrder(textMessageId, RoomEngine::MessagesPerStep)) {
            if (!messages->deleteSingleTextMessage(id) || co_await giveWay())
                break;
        }
        if (messages->findTextMessageByTextMessageId(textMessageId).isNull())
            co_return;
        co_await nextTurn();
    }
}

LongWork<> DeletionKeeper::clearHistoryInSlices(qint64 roomId, TimeRange span, qint64 lastId)
{
    // One after the other, since each holds a list of all that it deletes. The work may outlive this object.
    const std::shared_ptr<QSet<qint64>> busyRoomIds = m_roomIdsBeingCleared;
    while (busyRoomIds->contains(roomId))
        co_await pauseFor(BusyRoomCheckMs);
    busyRoomIds->insert(roomId);
    const auto atTheEnd = qScopeGuard([busyRoomIds, roomId] { busyRoomIds->remove(roomId); });

    if (m_engine->roomEngine()->findRoomByRoomId(roomId).isNull())
        co_return;
    LongWork<> loading = m_engine->textMessageEngine()->loadDiscussions(roomId);
    co_await loading;
    LongWork<> clearing = deleteTextMessages(
        roomId, m_engine->roomEngine()->textMessageIdsToClear(roomId, span, lastId), Replies::Go);
    co_await clearing;
}

LongWork<> DeletionKeeper::deleteUserInSlices(qint64 userId)
{
    LongWork<> deletionOfMessages = deleteTextMessagesOfUser(userId);
    co_await deletionOfMessages;

    for (const qint64 roomId :
         m_engine->roomEngine()->roomIdsByUserIdAndRoomType(userId, RoomType::Private)) {
        LongWork<> deletionOfRoom = deleteRoomInSlices(roomId);
        co_await deletionOfRoom;
        co_await giveWay();
    }

    UserToRoomRelationEngine* memberships = m_engine->userToRoomRelationEngine();
    const QList<qint64> roomIds = memberships->roomIdsByUserId(userId).toList();
    for (qsizetype i = MembershipsInLastStep; i < roomIds.size(); ++i) {
        memberships->takeOutOfRoom(userId, roomIds.at(i), memberships->userIdsByRoomId(roomIds.at(i)));
        co_await giveWay();
    }
    if (!m_engine->userEngine()->findUserByUserId(userId).isNull())
        m_engine->userEngine()->deleteUserByUserId(userId);
}

// What others have replied to him is theirs, and stays. What he still writes meanwhile goes with himself.
LongWork<> DeletionKeeper::deleteTextMessagesOfUser(qint64 userId)
{
    const TextMessageEngine* messages = m_engine->textMessageEngine();
    LongWork<> loading = messages->loadRooms();
    co_await loading;

    const FlatSet<qint64> allIds = m_storage->textMessageDao()->selectTextMessageIdsByUserId(userId);
    const FlatSet<qint64> publicRoomIds =
        m_engine->roomEngine()->allRooms().roomsByRoomType(RoomType::Public).roomIds();
    for (const qint64 roomId : publicRoomIds) {
        co_await giveWay();
        LongWork<> deletion =
            deleteTextMessages(roomId, messages->textMessageIdsInRoom(allIds, roomId), Replies::Stay);
        co_await deletion;
    }
}

LongWork<> DeletionKeeper::deleteTextMessages(qint64 roomId, QList<qint64> textMessageIds, Replies replies)
{
    qsizetype stepSize = FirstStep;
    for (qsizetype doneCount = 0; doneCount < textMessageIds.size();) {
        QList<qint64> ids = textMessageIds.mid(doneCount, stepSize);
        if (replies == Replies::Go) {
            LongWork<> loading = m_engine->textMessageEngine()->loadDiscussions(roomId);
            co_await loading;
            // Some may have come since the list was made, and would be left without their message. The chart
            // is let go before the deletion, which would otherwise have to copy it.
            ids = m_engine->textMessageEngine()->discussionChartByRoomId(roomId).withReplies(ids);
        }

        QElapsedTimer timer;
        timer.start();
        if (m_engine->roomEngine()->deleteTextMessages(roomId, ids))
            doneCount += stepSize;
        if (timer.elapsed() < LongWorkScheduler::WritingMs / 2)
            stepSize = std::min(2 * stepSize, RoomEngine::MessagesPerStep);
        co_await nextTurn();
    }
}
