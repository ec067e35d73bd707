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

// A message can have a hundred thousand files.
constexpr int FilesPerQuery = 500;

// The files of one message, with the size that they have in an answer.
struct Files
{
    void append(const AttachmentSet& next)
    {
        m_attachments.insert(next);
        m_size += AnswerBudget::sizeOfAll(next);
    }

    bool hasAnyOf(const FlatSet<qint64>& ids) const
    {
        return std::ranges::any_of(m_attachments,
                                   [&](const Attachment& each) { return ids.contains(each.m_attachmentId); });
    }

    void replace(const FlatSet<qint64>& outdatedIds, const AttachmentSet& current)
    {
        QList<Attachment> attachments;
        attachments.reserve(m_attachments.size() + current.size());
        auto next = current.begin();
        for (const Attachment& attachment : std::as_const(m_attachments)) {
            if (outdatedIds.contains(attachment.m_attachmentId)) {
                m_size -= AnswerBudget::sizeOf(attachment);
                continue;
            }
            for (; next != current.end() && next->m_attachmentId < attachment.m_attachmentId; ++next)
                attachments.append(*next);
            attachments.append(attachment);
        }
        attachments.append(QList<Attachment>(next, current.end()));
        m_attachments = AttachmentSet(std::move(attachments));
        m_size += AnswerBudget::sizeOfAll(current);
    }

    AttachmentSet m_attachments;
    qsizetype m_size = 0;
};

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
    // It then lacks the message that was added last. That may fit once others have changed something.
    bool isOutOfSpace() const { return m_isOutOfSpace; }

    // False for a message with so many files that others have to be served meanwhile: see addInParts.
    [[nodiscard]] bool add(const TextMessage& message)
    {
        rememberAttachmentTimes(message.m_roomId);
        const AttachmentSet attachments =
            m_attachmentEngine->nextAttachments(message.m_textMessageId, 0, FilesPerQuery);
        if (attachments.size() == FilesPerQuery)
            return false;
        Files files;
        files.append(attachments);
        append(message, files);
        return true;
    }

    // Gives true if others have been served.
    LongWork<bool> addInParts(TextMessage message)
    {
        bool hasWaited = false;
        Files files;
        for (qint64 lastId = 0; !m_budget->canNeverHold(files.m_size);) {
            const AttachmentSet next =
                m_attachmentEngine->nextAttachments(message.m_textMessageId, lastId, FilesPerQuery);
            files.append(next);
            if (next.size() < FilesPerQuery)
                break;
            lastId = next.last().m_attachmentId;
            if (co_await giveWay())
                hasWaited = true;
        }
        append(message, files);
        co_return hasWaited;
    }

    // After others have been served. Whatever they have changed, the client has heard of already, and must
    // not be told an older state.
    void bringUpToDate(const QList<TextMessage>& newFirstMessages = {})
    {
        const bool haveFilesChanged = bringFilesUpToDate();
        const QSet<qint64> changedIds = idsOfChangedMessages();
        if (!haveFilesChanged && changedIds.isEmpty() && newFirstMessages.isEmpty())
            return;

        const QList<TextMessage> messages = std::exchange(m_messages, {});
        const QHash<qint64, Files> files = std::exchange(m_files, {});
        m_budget->beginAnew();
        m_isOutOfSpace = false;
        for (const TextMessage& message : newFirstMessages) {
            Files itsFiles;
            itsFiles.append(m_attachmentEngine->attachmentsByTextMessageId(message.m_textMessageId));
            append(message, itsFiles);
        }
        for (const TextMessage& message : messages) {
            const qint64 id = message.m_textMessageId;
            const TextMessage current =
                changedIds.contains(id) ? m_messageEngine->findTextMessageByTextMessageId(id) : message;
            if (current.m_roomId == message.m_roomId)
                append(current, files.value(id));
        }
    }

    // To be called once. What was read backwards is turned round, since sorting it would take much longer.
    TextMessageSet takeMessages()
    {
        if (!m_messages.isEmpty() && m_messages.last().m_textMessageId < m_messages.first().m_textMessageId)
            std::ranges::reverse(m_messages);
        return std::exchange(m_messages, {});
    }

    // There may be some hundred thousand, so they are put in order before they are copied.
    AttachmentSet attachments() const
    {
        QList<std::pair<qint64, const Attachment*>> inOrder;
        for (const Files& ofOneMessage : m_files) {
            for (const Attachment& attachment : ofOneMessage.m_attachments)
                inOrder.append({attachment.m_attachmentId, &attachment});
        }
        std::ranges::sort(inOrder);
        QList<Attachment> attachments;
        attachments.reserve(inOrder.size());
        for (const auto& [id, attachment] : std::as_const(inOrder))
            attachments.append(*attachment);
        return attachments;
    }

private:
    void append(const TextMessage& message, const Files& files)
    {
        if (isFull())
            return;
        const qint64 id = message.m_textMessageId;
        const qsizetype size = message.serializedSize() + files.m_size;
        if (m_budget->canNeverHold(size)) {
            qWarning() << "TextMessage is too large to be sent:" << id;
        } else if (m_budget->take(size)) {
            m_messages.append(message);
            if (!files.m_attachments.isEmpty())
                m_files.insert(id, files);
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

    // A file can come, go and change without its message. Gives true if that has happened.
    bool bringFilesUpToDate()
    {
        QList<qint64> outdatedIds;
        QList<qint64> currentIds;
        for (const auto& [roomId, before] : std::exchange(m_attachmentTimes, {}).asKeyValueRange()) {
            const EntityIdToLastModifiedMap& now = rememberAttachmentTimes(roomId);
            if (before == now)
                continue;
            outdatedIds += idsOnlyIn(before, now);
            currentIds += idsOnlyIn(now, before);
        }
        // Of those that have been read late, the page has the current state already.
        const FlatSet<qint64> changedIds = outdatedIds + currentIds;
        if (changedIds.isEmpty())
            return false;

        QHash<qint64, AttachmentSet> currentByMessageId;
        for (const auto& [messageId, files] : std::as_const(m_files).asKeyValueRange()) {
            if (files.hasAnyOf(changedIds))
                currentByMessageId.insert(messageId, {});
        }
        QSet<qint64> messageIds;
        for (const TextMessage& message : std::as_const(m_messages))
            messageIds.insert(message.m_textMessageId);
        for (const qint64 id : FlatSet<qint64>(currentIds)) {
            const Attachment file = m_attachmentEngine->findAttachmentByAttachmentId(id);
            if (messageIds.contains(file.m_textMessageId))
                currentByMessageId[file.m_textMessageId].insert(file);
        }
        for (const auto& [messageId, current] : std::as_const(currentByMessageId).asKeyValueRange())
            m_files[messageId].replace(changedIds, current);
        return !currentByMessageId.isEmpty();
    }

    // Those with another time in the other map count as well.
    static QList<qint64> idsOnlyIn(const EntityIdToLastModifiedMap& map,
                                   const EntityIdToLastModifiedMap& other)
    {
        const auto isBefore = [](const IdAndTime& a, const IdAndTime& b) {
            return std::tie(a.id, a.utcMillis) < std::tie(b.id, b.utcMillis);
        };
        QList<IdAndTime> entries;
        std::set_difference(map.begin(), map.end(), other.begin(), other.end(), std::back_inserter(entries),
                            isBefore);
        return EntityIdToLastModifiedMap(std::move(entries)).keys();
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
    QHash<qint64, Files> m_files; // by message, if it has any
};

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
LongWork<Page> readPage(AnswerBudget* budget, RequestContext context, qint64 boundaryId, int limit,
                        MessagesBeyond messagesBeyond)
{
    const qint64 firstBoundaryId = boundaryId;
    std::optional<qint64> firstId; // of those that have been read, on the page or not
    Page page(context.engine(), limit, budget);
    for (bool isCurrent = false; !isCurrent;) {
        isCurrent = true;
        while (!page.isFull()) {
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
