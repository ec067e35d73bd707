// A client loads messages for display, with their attachments. An answer that cannot hold all that was asked
// for keeps those nearest to where the reading began, so that the client can go on from the last. It can be
// thirty thousand messages, so a long page is read in slices, and others are served in between.
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "network_message_processor/LongWork.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

#include <QDeadlineTimer>

namespace handlers {
namespace {

constexpr int MaxMessagesInBundle = 1000;

// Few, since each may have megabytes, and what does not fit has been read in vain.
constexpr int MessagesPerQuery = 4;

// A request may name a million rooms.
constexpr int MaxWarningsPerRequest = 100;

// The messages of one answer, in any order, up to a number and up to what the answer can hold.
class Page
{
public:
    // A negative limit is none.
    Page(const Engine* engine, int limit) : m_engine(engine), m_limit(limit) {}

    bool isFull() const { return m_isOutOfSpace || m_messages.size() == m_limit; }

    void add(const TextMessage& message)
    {
        if (isFull())
            return;

        const AttachmentSet attachments =
            m_engine->attachmentEngine()->attachmentsByTextMessageId(message.m_textMessageId);
        const qsizetype size = message.serializedSize() + AnswerBudget::sizeOfAll(attachments);
        if (AnswerBudget::canNeverHold(size)) {
            qWarning() << "TextMessage is too large to be sent:" << message.m_textMessageId;
        } else if (m_budget.take(size)) {
            m_messages.append(message);
            m_attachments.append(attachments.toList());
        } else {
            m_isOutOfSpace = true;
        }
    }

    // The messages of these entries of a room's id map, until the page is full.
    template<class Iterator>
    void load(Iterator entry, Iterator end)
    {
        for (; entry != end && !isFull(); ++entry) {
            const TextMessage message =
                m_engine->textMessageEngine()->findTextMessageByTextMessageId(entry->id);
            if (message.isNull()) {
                qCritical().noquote() << EngineError::msgTextMessageNotFoundByTextMessageId(entry->id);
                return;
            }
            add(message);
        }
    }

    // For a page of one room that others may have written in meanwhile.
    void bringUpToDate(qint64 roomId, qint64 userId)
    {
        m_messages = m_engine->textMessageEngine()->broughtUpToDate(std::move(m_messages), userId);
        const AttachmentEngine* attachments = m_engine->attachmentEngine();
        const auto attachmentTimes = attachments->attachmentIdToLastModifiedMap(roomId);
        for (Attachment& attachment : m_attachments) {
            if (attachmentTimes.value(attachment.m_attachmentId, -1) != attachment.m_lastModifiedUtcMillis)
                attachment = attachments->findAttachmentByAttachmentId(attachment.m_attachmentId);
        }
        m_attachments.removeIf([](const Attachment& attachment) { return attachment.isNull(); });
    }

    // To be called once. What was read backwards is turned round, since sorting it would take much longer.
    TextMessageSet takeMessages()
    {
        if (!m_messages.isEmpty() && m_messages.last().m_textMessageId < m_messages.first().m_textMessageId)
            std::reverse(m_messages.begin(), m_messages.end());
        return std::exchange(m_messages, {});
    }
    AttachmentSet attachments() const { return m_attachments; }

private:
    const Engine* m_engine;
    int m_limit;
    AnswerBudget m_budget;
    bool m_isOutOfSpace = false;
    QList<TextMessage> m_messages;
    QList<Attachment> m_attachments;
};

// Gives the next few messages beyond the boundary, the nearest first. Fewer than MessagesPerQuery are the
// last.
using MessagesBeyond = std::function<QList<TextMessage>(qint64 boundaryId)>;

// Fills a page with the messages of a room, from the boundary on.
class PageReading
{
public:
    PageReading(const RequestContext& context, qint64 roomId, qint64 boundaryId, int limit,
                MessagesBeyond messagesBeyond)
        : m_context(context),
          m_roomId(roomId),
          m_boundaryId(boundaryId),
          m_messagesBeyond(std::move(messagesBeyond)),
          m_page(context.engine(), limit)
    {
    }

    Progress readSlice()
    {
        for (const QDeadlineTimer end(WaitingLine::SliceMs); !isDone();) {
            if (end.hasExpired()) {
                m_isCutIntoSlices = true;
                return Progress::Unfinished;
            }
            const QList<TextMessage> next = m_messagesBeyond(m_boundaryId);
            for (const TextMessage& message : next)
                m_page.add(message);
            m_isAtTheEnd = next.size() < MessagesPerQuery;
            if (!m_isAtTheEnd)
                m_boundaryId = next.last().m_textMessageId;
        }
        // He may have been removed while he was waiting.
        if (!m_context.engine()->roomEngine()->isUserInRoom(m_context.userId(), m_roomId)) {
            m_page = Page(m_context.engine(), 0);
        } else if (m_isCutIntoSlices) {
            if (!m_context.engine()->textMessageEngine()->preloadRooms())
                return Progress::Unfinished;
            m_page.bringUpToDate(m_roomId, m_context.userId());
        }
        return Progress::Done;
    }

    Page& page() { return m_page; }

private:
    bool isDone() const { return m_isAtTheEnd || m_page.isFull(); }

    const RequestContext m_context;
    const qint64 m_roomId;
    qint64 m_boundaryId;
    const MessagesBeyond m_messagesBeyond;
    Page m_page;
    bool m_isAtTheEnd = false;
    bool m_isCutIntoSlices = false;
};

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

void readThread(const TextMessagesInRoomRequest& request, const RequestContext& context,
                Reply<TextMessagesInRoomResponse> reply)
{
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    const auto reading =
        std::make_shared<PageReading>(context, request.roomId(), request.boundaryTextMessageId(),
                                      request.maxTextMessagesLimit(), messagesOfThread(request, engine));
    readInSlices(context, [=, reply = std::make_shared<Reply<TextMessagesInRoomResponse>>(std::move(reply))] {
        const qint64 roomId = request.roomId();
        if (!engine->preloadDiscussionChart(roomId) || reading->readSlice() == Progress::Unfinished)
            return Progress::Unfinished;
        const TextMessageSet messages = reading->page().takeMessages();
        reply->send(TextMessagesInRoomResponse(
            request.requestId(), roomId, request.parentTextMessageId(), messages,
            reading->page().attachments(), countComments(messages, engine->discussionChartByRoomId(roomId))));
        return Progress::Done;
    });
}

void readLatest(const LatestTextMessagesInRoomRequest& request, const RequestContext& context,
                Reply<LatestTextMessagesInRoomResponse> reply)
{
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    const auto reading = std::make_shared<PageReading>(
        context, request.roomId(), /*boundaryId=*/std::numeric_limits<qint64>::max(),
        request.maxTextMessagesLimit(), latestMessages(request, engine));
    readInSlices(context,
                 [=, reply = std::make_shared<Reply<LatestTextMessagesInRoomResponse>>(std::move(reply))] {
                     if (!engine->preloadRooms() || reading->readSlice() == Progress::Unfinished)
                         return Progress::Unfinished;
                     reply->send(LatestTextMessagesInRoomResponse(request.requestId(), request.roomId(),
                                                                  reading->page().takeMessages(),
                                                                  reading->page().attachments()));
                     return Progress::Done;
                 });
}

TextMessageBundleResponse bundle(const TextMessageBundleRequest& request, const RequestContext& context)
{
    const Engine* engine = context.engine();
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
    return TextMessageBundleResponse(request.requestId(), page.takeMessages(), page.attachments());
}

} // namespace

HandlerRows historyRows()
{
    return {
        on(gate::readRoom, readThread),
        on(gate::readRoom, readLatest),
        inLine(on(gate::always, bundle)),
    };
}

} // namespace handlers
