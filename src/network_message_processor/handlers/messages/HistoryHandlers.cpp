// A client loads messages for display, with their attachments. An answer that cannot hold all that was asked
// for keeps those nearest to where the reading began, so that the client can go on from the last. It can be
// thirty thousand messages, so others are served while they are read.
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "network_message_processor/handlers/WithinFrame.h"

#include <QHash>
#include <QSet>

#include <algorithm>

namespace handlers {
namespace {

constexpr int MaxMessagesInBundle = 1000;

// Few, since each may have megabytes, and those that no longer fit into the answer have been read in vain.
constexpr int MessagesPerQuery = 4;

// A request may name a million rooms.
constexpr int MaxWarningsPerRequest = 100;

// The messages of one answer with their files, the most wanted first, up to a number and up to what the
// answer can hold.
class Page
{
public:
    // A negative limit is none.
    Page(const Engine* engine, int limit, AnswerBudget* budget)
        : m_messageEngine(engine->textMessageEngine()),
          m_attachmentEngine(engine->attachmentEngine()),
          m_limit(limit),
          m_budget(budget)
    {
    }

    bool isFull() const { return m_isOutOfSpace || m_messages.size() == m_limit; }
    qint64 firstId() const { return m_messages.isEmpty() ? 0 : m_messages.first().m_textMessageId; }

    void add(const TextMessage& message)
    {
        if (isFull()) // saves a search for files
            return;
        rememberAttachmentTimes(message.m_roomId);
        append(message, attachmentsOf(message));
    }

    // After others have been served. Whatever they have changed, the client has heard of already, and must
    // not be told an older state.
    void bringUpToDate(const QList<TextMessage>& newFirstMessages = {})
    {
        const QSet<qint64> changedIds = idsOfMessagesWithOtherFiles().unite(idsOfChangedMessages());
        if (changedIds.isEmpty() && newFirstMessages.isEmpty())
            return;

        const QList<TextMessage> messages = std::exchange(m_messages, {});
        const QHash<qint64, AttachmentSet> attachments = std::exchange(m_attachments, {});
        m_budget->beginAnew();
        m_isOutOfSpace = false;
        for (const TextMessage& message : newFirstMessages)
            add(message);
        for (const TextMessage& message : messages) {
            const qint64 id = message.m_textMessageId;
            if (!changedIds.contains(id)) {
                append(message, attachments.value(id));
            } else {
                const TextMessage changed = m_messageEngine->findTextMessageByTextMessageId(id);
                if (changed.m_roomId == message.m_roomId)
                    append(changed, attachmentsOf(changed));
            }
        }
    }

    // To be called once. What was read backwards is turned round, since sorting it would take much longer.
    TextMessageSet takeMessages()
    {
        if (!m_messages.isEmpty() && m_messages.last().m_textMessageId < m_messages.first().m_textMessageId)
            std::ranges::reverse(m_messages);
        return std::exchange(m_messages, {});
    }

    AttachmentSet attachments() const
    {
        QList<Attachment> attachments;
        for (const AttachmentSet& ofOneMessage : m_attachments)
            attachments.append(ofOneMessage.toList());
        return attachments;
    }

private:
    AttachmentSet attachmentsOf(const TextMessage& message) const
    {
        return m_attachmentEngine->attachmentsByTextMessageId(message.m_textMessageId);
    }

    void append(const TextMessage& message, const AttachmentSet& attachments)
    {
        if (isFull())
            return;
        const qint64 id = message.m_textMessageId;
        const qsizetype size = message.serializedSize() + AnswerBudget::sizeOfAll(attachments);
        if (m_budget->canNeverHold(size)) {
            qWarning() << "TextMessage is too large to be sent:" << id;
        } else if (m_budget->take(size)) {
            m_messages.append(message);
            if (!attachments.isEmpty())
                m_attachments.insert(id, attachments);
        } else {
            m_isOutOfSpace = true;
        }
    }

    QSet<qint64> idsOfChangedMessages() const
    {
        QSet<qint64> ids;
        qint64 roomId = 0;
        EntityIdToLastModifiedMap times; // of that room
        for (const TextMessage& message : m_messages) {
            if (roomId != message.m_roomId) {
                roomId = message.m_roomId;
                times = m_messageEngine->textMessageIdToLastModifiedMap(roomId);
            }
            if (times.value(message.m_textMessageId, -1) != message.m_lastModifiedUtcMillis)
                ids.insert(message.m_textMessageId);
        }
        return ids;
    }

    // A file can come, go and change without its message.
    QSet<qint64> idsOfMessagesWithOtherFiles()
    {
        QSet<qint64> ids;
        for (const auto& [roomId, before] : std::exchange(m_attachmentTimes, {}).asKeyValueRange()) {
            const EntityIdToLastModifiedMap& now = rememberAttachmentTimes(roomId);
            if (before == now)
                continue;
            for (const IdAndTime& attachment : now) {
                if (before.value(attachment.id, -1) != attachment.utcMillis)
                    ids.insert(
                        m_attachmentEngine->findAttachmentByAttachmentId(attachment.id).m_textMessageId);
            }
            for (const AttachmentSet& ofOneMessage : std::as_const(m_attachments)) {
                for (const Attachment& attachment : ofOneMessage) {
                    if (attachment.m_roomId == roomId
                        && now.value(attachment.m_attachmentId, -1) != attachment.m_lastModifiedUtcMillis)
                        ids.insert(attachment.m_textMessageId);
                }
            }
        }
        return ids;
    }

    const EntityIdToLastModifiedMap& rememberAttachmentTimes(qint64 roomId)
    {
        auto known = m_attachmentTimes.find(roomId);
        if (known == m_attachmentTimes.end())
            known =
                m_attachmentTimes.insert(roomId, m_attachmentEngine->attachmentIdToLastModifiedMap(roomId));
        return *known;
    }

    const TextMessageEngine* m_messageEngine;
    const AttachmentEngine* m_attachmentEngine;
    int m_limit;
    QMap<qint64, EntityIdToLastModifiedMap> m_attachmentTimes; // by room, as of when its files were read
    AnswerBudget* m_budget;
    bool m_isOutOfSpace = false;
    QList<TextMessage> m_messages;
    QHash<qint64, AttachmentSet> m_attachments; // by message, if it has any
};

// Gives the next few messages beyond the boundary, the nearest first. Fewer than MessagesPerQuery are the
// last.
using MessagesBeyond = std::function<QList<TextMessage>(qint64 boundaryId)>;

// The messages between the boundary and one that is known: those that have come since that was read.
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
LongWork<Page> readPage(AnswerBudget* budget, RequestContext context, qint64 boundaryId, int limit,
                        MessagesBeyond messagesBeyond)
{
    const qint64 firstBoundaryId = boundaryId;
    Page page(context.engine(), limit, budget);
    for (bool isCurrent = false; !isCurrent;) {
        isCurrent = true;
        while (!page.isFull()) {
            const QList<TextMessage> next = messagesBeyond(boundaryId);
            for (const TextMessage& message : next)
                page.add(message);
            if (!next.isEmpty())
                boundaryId = next.last().m_textMessageId;
            if (next.size() < MessagesPerQuery || page.isFull())
                break;
            if (co_await giveWay())
                isCurrent = false;
        }
        if (!isCurrent) {
            LongWork<> loading = context.engine()->textMessageEngine()->loadRooms();
            co_await loading;
            page.bringUpToDate(messagesBefore(page.firstId(), firstBoundaryId, messagesBeyond));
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
    LongWork<Page> reading = readPage(budget, context, request.boundaryTextMessageId(),
                                      request.maxTextMessagesLimit(), messagesOfThread(request, engine));
    Page page = co_await reading;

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
    LongWork<Page> reading = readPage(budget, context, std::numeric_limits<qint64>::max(),
                                      request.maxTextMessagesLimit(), latestMessages(request, engine));
    Page page = co_await reading;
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
    Page page(context.engine(), MaxMessagesInBundle, budget);
    for (bool isCurrent = false; !isCurrent;) {
        isCurrent = true;
        for (auto room = minIds.begin(); room != minIds.end() && !page.isFull(); ++room) {
            for (;;) {
                const TextMessage message = nextInOwnRoom(room.key(), room.value(), context);
                if (message.isNull())
                    break;
                page.add(message);
                if (page.isFull())
                    break;
                room.value() = message.m_textMessageId + 1;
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
