// A client loads messages for display, with their attachments. An answer that cannot hold all that was asked
// for keeps those nearest to where the reading began, so that the client can go on from the last. It can be
// thirty thousand messages, so others are served while they are read.
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "network_message_processor/handlers/WithinFrame.h"
#include "network_message_processor/handlers/messages/HistoryPage.h"

#include <algorithm>

namespace handlers {
namespace {

constexpr int MaxMessagesInBundle = 1000;

// Few, since each may have megabytes, and those that no longer fit into the answer have been read in vain.
constexpr int MessagesPerQuery = 4;

// For a requester inside this process, who asks for the rest at once. He may be one of a hundred.
constexpr qsizetype PageSizeWithoutFrame = 256 * 1024;

// A request may name a million rooms.
constexpr int MaxWarningsPerRequest = 100;

// Gives the next few messages beyond the boundary, the nearest first. Fewer than MessagesPerQuery are the
// last.
using MessagesBeyond = std::function<QList<TextMessage>(qint64 boundaryId)>;

// The messages between the boundary and the first that was read: those that have come since.
QList<TextMessage> messagesBefore(qint64 knownId, qint64 boundaryId, const MessagesBeyond& messagesBeyond)
{
    const bool isAscending = knownId > boundaryId;
    QList<TextMessage> messages;
    for (;;) {
        const QList<TextMessage> next = messagesBeyond(boundaryId);
        for (const TextMessage& message : next) {
            if (isAscending ? message.m_textMessageId >= knownId : message.m_textMessageId <= knownId)
                return messages;
            messages.append(message);
        }
        if (next.size() < MessagesPerQuery)
            return messages;
        boundaryId = next.last().m_textMessageId;
    }
}

// The page shows one state of the room, that of the moment when it is finished.
LongWork<HistoryPage> readPage(AnswerBudget* budget, RequestContext context, qint64 boundaryId, int limit,
                               MessagesBeyond messagesBeyond)
{
    const qsizetype usualSize = context.findRequesterConnection() ? budget->total() : PageSizeWithoutFrame;
    const qint64 firstBoundaryId = boundaryId;
    std::optional<qint64> firstId; // of those that have been read, on the page or not
    HistoryPage page(context.engine(), limit, budget);
    for (bool isCurrent = false; !isCurrent;) {
        isCurrent = true;
        while (!page.isFull() && budget->taken() < usualSize) {
            const QList<TextMessage> next = messagesBeyond(boundaryId);
            if (!firstId && !next.isEmpty())
                firstId = next.first().m_textMessageId;
            for (const TextMessage& message : next) {
                if (page.isFull())
                    break;
                if (!page.add(message)) {
                    LongWork<bool> adding = page.addInParts(message);
                    if (co_await adding)
                        isCurrent = false;
                }
                if (!page.isOutOfSpace())
                    boundaryId = message.m_textMessageId;
            }
            if (next.size() < MessagesPerQuery || page.isFull())
                break;
            if (co_await giveWay())
                isCurrent = false;
        }
        if (!isCurrent) {
            LongWork<> loading = context.engine()->textMessageEngine()->loadRooms();
            co_await loading;
            QList<TextMessage> newFirstMessages;
            if (firstId)
                newFirstMessages = messagesBefore(*firstId, firstBoundaryId, messagesBeyond);
            if (!newFirstMessages.isEmpty())
                firstId = newFirstMessages.first().m_textMessageId;
            page.bringUpToDate(newFirstMessages);
        }
    }
    co_return page;
}

MessagesBeyond messagesOfThread(const TextMessagesInRoomRequest& request, const TextMessageEngine* engine)
{
    const qint64 roomId = request.roomId();
    const qint64 parentId = request.parentTextMessageId();
    if (request.direction() == MessageFetchDirection::Next) {
        return [=](qint64 boundaryId) {
            return engine->nextTextMessagesInRoom(roomId, parentId, boundaryId, MessagesPerQuery).toList();
        };
    }
    return [=](qint64 boundaryId) {
        const QList<TextMessage> ascending =
            engine->previousTextMessagesInRoom(roomId, parentId, boundaryId, MessagesPerQuery).toList();
        return QList<TextMessage>(ascending.crbegin(), ascending.crend());
    };
}

MessagesBeyond latestMessages(const LatestTextMessagesInRoomRequest& request, const TextMessageEngine* engine)
{
    return [=](qint64 boundaryId) {
        const auto ids = engine->textMessageIdToLastModifiedMap(request.roomId());
        const auto end = ids.upperBound(request.greaterThanTextMessageId());
        QList<TextMessage> messages;
        for (auto entry = ids.lowerBound(boundaryId); entry > end && messages.size() < MessagesPerQuery;) {
            const TextMessage message = engine->findTextMessageByTextMessageId((--entry)->id);
            if (message.isNull()) {
                qCritical().noquote() << EngineError::msgTextMessageNotFoundByTextMessageId(entry->id);
                break;
            }
            messages.append(message);
        }
        return messages;
    };
}

// The counts take less than a tenth of what their messages do, and so much of the frame is kept free.
CommentCounts countComments(const TextMessageSet& messages, const DiscussionChart& chart)
{
    CommentCounts counts;
    for (const qint64 id : messages.textMessageIds())
        counts.insert(counts.cend(), id, qint32(chart.childrenTextMessageIds(id).size()));
    return counts;
}

LongWork<TextMessagesInRoomResponse> threadWithin(AnswerBudget* budget, TextMessagesInRoomRequest request,
                                                  RequestContext context)
{
    const qint64 roomId = request.roomId();
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    LongWork<> loading = engine->loadDiscussions(roomId);
    co_await loading;
    LongWork<HistoryPage> reading =
        readPage(budget, context, request.boundaryTextMessageId(), request.maxTextMessagesLimit(),
                 messagesOfThread(request, engine));
    HistoryPage page = co_await reading;

    const TextMessageSet messages = page.takeMessages();
    co_return TextMessagesInRoomResponse(request.requestId(), roomId, request.parentTextMessageId(), messages,
                                         page.attachments(),
                                         countComments(messages, engine->discussionChartByRoomId(roomId)));
}

Reading<TextMessagesInRoomResponse> readThread(TextMessagesInRoomRequest request, RequestContext context)
{
    return withinFrame<TextMessagesInRoomResponse>(
        context, [=](AnswerBudget* budget) { return threadWithin(budget, request, context); });
}

LongWork<LatestTextMessagesInRoomResponse>
latestWithin(AnswerBudget* budget, LatestTextMessagesInRoomRequest request, RequestContext context)
{
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    LongWork<> loading = engine->loadRooms();
    co_await loading;
    LongWork<HistoryPage> reading = readPage(budget, context, std::numeric_limits<qint64>::max(),
                                             request.maxTextMessagesLimit(), latestMessages(request, engine));
    HistoryPage page = co_await reading;
    co_return LatestTextMessagesInRoomResponse(request.requestId(), request.roomId(), page.takeMessages(),
                                               page.attachments());
}

Reading<LatestTextMessagesInRoomResponse> readLatest(LatestTextMessagesInRoomRequest request,
                                                     RequestContext context)
{
    return withinFrame<LatestTextMessagesInRoomResponse>(
        context, [=](AnswerBudget* budget) { return latestWithin(budget, request, context); });
}

// From the given id on, or null.
TextMessage nextInOwnRoom(qint64 roomId, qint64 minId, const RequestContext& context)
{
    if (!context.engine()->roomEngine()->isUserInRoom(context.userId(), roomId))
        return {};
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    const EntityIdToLastModifiedMap ids = engine->textMessageIdToLastModifiedMap(roomId);
    const auto entry = ids.lowerBound(minId);
    return entry == ids.end() ? TextMessage() : engine->findTextMessageByTextMessageId(entry->id);
}

void warnOfForeignRooms(const QList<qint64>& roomIds, const RequestContext& context)
{
    int foreignRoomCount = 0;
    for (const qint64 roomId : roomIds) {
        if (context.engine()->roomEngine()->isUserInRoom(context.userId(), roomId))
            continue;
        if (++foreignRoomCount > MaxWarningsPerRequest)
            return;
        qWarning() << "Attempt to retrieve TextMessage-s from not own room:" << roomId;
    }
}

LongWork<TextMessageBundleResponse> bundleWithin(AnswerBudget* budget, TextMessageBundleRequest request,
                                                 RequestContext context)
{
    LongWork<> loading = context.engine()->textMessageEngine()->loadRooms();
    co_await loading;

    QMap<qint64, qint64> minIds = request.roomIdToMinTextMessageIdMap();
    warnOfForeignRooms(minIds.keys(), context);
    HistoryPage page(context.engine(), MaxMessagesInBundle, budget);
    for (bool isCurrent = false; !isCurrent;) {
        isCurrent = true;
        for (auto room = minIds.begin(); room != minIds.end() && !page.isFull(); ++room) {
            for (;;) {
                const TextMessage message = nextInOwnRoom(room.key(), room.value(), context);
                if (message.isNull())
                    break;
                if (!page.add(message)) {
                    LongWork<bool> adding = page.addInParts(message);
                    if (co_await adding)
                        isCurrent = false;
                }
                if (!page.isOutOfSpace())
                    room.value() = message.m_textMessageId + 1;
                if (page.isFull())
                    break;
                if (co_await giveWay())
                    isCurrent = false;
            }
        }
        if (!isCurrent)
            page.bringUpToDate();
    }

    const TextMessageSet messages = page.takeMessages();
    const auto isInOwnRoom = [&](const TextMessage& message) {
        return context.engine()->roomEngine()->isUserInRoom(context.userId(), message.m_roomId);
    };
    if (std::ranges::all_of(messages, isInOwnRoom))
        co_return TextMessageBundleResponse(request.requestId(), messages, page.attachments());
    // He has left a room meanwhile. The gate, which knows of no room here, has not noticed.
    budget->beginAnew();
    LongWork<TextMessageBundleResponse> readingAnew = bundleWithin(budget, request, context);
    co_return co_await readingAnew;
}

Reading<TextMessageBundleResponse> bundle(TextMessageBundleRequest request, RequestContext context)
{
    return withinFrame<TextMessageBundleResponse>(
        context, [=](AnswerBudget* budget) { return bundleWithin(budget, request, context); });
}

} // namespace

HandlerRows historyRows()
{
    return {
        on(gate::readRoom, readThread),
        on(gate::readRoom, readLatest),
        on(gate::always, bundle),
    };
}

} // namespace handlers
