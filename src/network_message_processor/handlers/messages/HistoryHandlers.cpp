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
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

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
    Page(const Engine* engine, int limit)
        : m_messageEngine(engine->textMessageEngine()),
          m_attachmentEngine(engine->attachmentEngine()),
          m_limit(limit)
    {
    }

    bool isFull() const { return m_isOutOfSpace || m_entries.size() == m_limit; }
    qint64 firstId() const { return m_entries.isEmpty() ? 0 : m_entries.first().m_message.m_textMessageId; }

    void add(const TextMessage& message)
    {
        if (!isFull())
            append(entryOf(message));
    }

    // The messages of these entries of a room's id map, until the page is full.
    template<class Iterator>
    void load(Iterator entry, Iterator end)
    {
        for (; entry != end && !isFull(); ++entry) {
            const TextMessage message = m_messageEngine->findTextMessageByTextMessageId(entry->id);
            if (message.isNull()) {
                qCritical().noquote() << EngineError::msgTextMessageNotFoundByTextMessageId(entry->id);
                return;
            }
            add(message);
        }
    }

    // For a page of one room, after others have been served. Whatever they have changed, the client has heard
    // of already, and must not be told an older state.
    void bringUpToDate(qint64 roomId, const QList<TextMessage>& newFirstMessages,
                       const EntityIdToLastModifiedMap& formerAttachmentTimes)
    {
        QList<Entry> entries = std::exchange(m_entries, {});
        m_budget = AnswerBudget();
        m_isOutOfSpace = false;
        for (const TextMessage& message : newFirstMessages)
            add(message);

        const EntityIdToLastModifiedMap times = m_messageEngine->textMessageIdToLastModifiedMap(roomId);
        const QSet<qint64> idsWithOtherFiles = textMessageIdsWithOtherFiles(
            entries, formerAttachmentTimes, m_attachmentEngine->attachmentIdToLastModifiedMap(roomId));
        for (Entry& entry : entries) {
            if (isFull())
                break;
            const qint64 id = entry.m_message.m_textMessageId;
            const auto time = times.find(id);
            if (time == times.end())
                continue;
            const bool isCurrent =
                time->utcMillis == entry.m_message.m_lastModifiedUtcMillis && !idsWithOtherFiles.contains(id);
            append(isCurrent ? std::move(entry)
                             : entryOf(m_messageEngine->findTextMessageByTextMessageId(id)));
        }
    }

    TextMessageSet messages() const
    {
        QList<TextMessage> messages;
        messages.reserve(m_entries.size());
        for (const Entry& entry : m_entries)
            messages.append(entry.m_message);
        // What was read backwards is turned round, since sorting it would take much longer.
        if (!messages.isEmpty() && messages.last().m_textMessageId < messages.first().m_textMessageId)
            std::ranges::reverse(messages);
        return messages;
    }

    AttachmentSet attachments() const
    {
        QList<Attachment> attachments;
        for (const Entry& entry : m_entries)
            attachments.append(entry.m_attachments.toList());
        return attachments;
    }

private:
    struct Entry
    {
        TextMessage m_message;
        AttachmentSet m_attachments;
        qsizetype m_size = 0;
    };

    Entry entryOf(const TextMessage& message) const
    {
        const AttachmentSet attachments =
            m_attachmentEngine->attachmentsByTextMessageId(message.m_textMessageId);
        return {message, attachments, message.serializedSize() + AnswerBudget::sizeOfAll(attachments)};
    }

    void append(Entry entry)
    {
        if (AnswerBudget::canNeverHold(entry.m_size))
            qWarning() << "TextMessage is too large to be sent:" << entry.m_message.m_textMessageId;
        else if (m_budget.take(entry.m_size))
            m_entries.append(std::move(entry));
        else
            m_isOutOfSpace = true;
    }

    // A file can come, go and change without its message.
    QSet<qint64> textMessageIdsWithOtherFiles(const QList<Entry>& entries,
                                              const EntityIdToLastModifiedMap& before,
                                              const EntityIdToLastModifiedMap& now) const
    {
        QSet<qint64> ids;
        if (before == now)
            return ids;
        for (const IdAndTime& attachment : now) {
            if (before.value(attachment.id, -1) != attachment.utcMillis)
                ids.insert(m_attachmentEngine->findAttachmentByAttachmentId(attachment.id).m_textMessageId);
        }
        for (const Entry& entry : entries) {
            for (const Attachment& attachment : entry.m_attachments) {
                if (now.value(attachment.m_attachmentId, -1) != attachment.m_lastModifiedUtcMillis)
                    ids.insert(entry.m_message.m_textMessageId);
            }
        }
        return ids;
    }

    const TextMessageEngine* m_messageEngine;
    const AttachmentEngine* m_attachmentEngine;
    int m_limit;
    AnswerBudget m_budget;
    bool m_isOutOfSpace = false;
    QList<Entry> m_entries;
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
LongWork<Page> readPage(RequestContext context, qint64 roomId, qint64 boundaryId, int limit,
                        MessagesBeyond messagesBeyond)
{
    const qint64 firstBoundaryId = boundaryId;
    const AttachmentEngine* attachments = context.engine()->attachmentEngine();
    EntityIdToLastModifiedMap attachmentTimes = attachments->attachmentIdToLastModifiedMap(roomId);
    Page page(context.engine(), limit);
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
            page.bringUpToDate(roomId, messagesBefore(page.firstId(), firstBoundaryId, messagesBeyond),
                               attachmentTimes);
            attachmentTimes = attachments->attachmentIdToLastModifiedMap(roomId);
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

Reading<TextMessagesInRoomResponse> readThread(TextMessagesInRoomRequest request, RequestContext context)
{
    const qint64 roomId = request.roomId();
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    LongWork<> loading = engine->loadDiscussions(roomId);
    co_await loading;
    LongWork<Page> reading = readPage(context, roomId, request.boundaryTextMessageId(),
                                      request.maxTextMessagesLimit(), messagesOfThread(request, engine));
    const Page page = co_await reading;

    const TextMessageSet messages = page.messages();
    co_return TextMessagesInRoomResponse(request.requestId(), roomId, request.parentTextMessageId(), messages,
                                         page.attachments(),
                                         countComments(messages, engine->discussionChartByRoomId(roomId)));
}

Reading<LatestTextMessagesInRoomResponse> readLatest(LatestTextMessagesInRoomRequest request,
                                                     RequestContext context)
{
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    LongWork<> loading = engine->loadRooms();
    co_await loading;
    LongWork<Page> reading = readPage(context, request.roomId(), std::numeric_limits<qint64>::max(),
                                      request.maxTextMessagesLimit(), latestMessages(request, engine));
    const Page page = co_await reading;
    co_return LatestTextMessagesInRoomResponse(request.requestId(), request.roomId(), page.messages(),
                                               page.attachments());
}

Reading<TextMessageBundleResponse> bundle(TextMessageBundleRequest request, RequestContext context)
{
    const Engine* engine = context.engine();
    LongWork<> loading = engine->textMessageEngine()->loadRooms();
    co_await loading;

    Page page(engine, MaxMessagesInBundle);
    int foreignRoomCount = 0;
    for (const auto& [roomId, minId] : request.roomIdToMinTextMessageIdMap().asKeyValueRange()) {
        if (page.isFull())
            break;
        if (engine->roomEngine()->isUserInRoom(context.userId(), roomId)) {
            const auto ids = engine->textMessageEngine()->textMessageIdToLastModifiedMap(roomId);
            page.load(ids.lowerBound(minId), ids.end());
        } else if (++foreignRoomCount <= MaxWarningsPerRequest) {
            qWarning() << "Attempt to retrieve TextMessage-s from not own room:" << roomId;
        }
    }
    co_return TextMessageBundleResponse(request.requestId(), page.messages(), page.attachments());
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
