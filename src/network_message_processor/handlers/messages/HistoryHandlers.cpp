// A client loads messages for display, with their attachments. An answer that cannot hold all that was asked
// for keeps those nearest to where the reading began, so that the client can go on from the last.
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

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

    TextMessageSet messages() const { return m_messages; }
    AttachmentSet attachments() const { return m_attachments; }

private:
    const Engine* m_engine;
    int m_limit;
    AnswerBudget m_budget;
    bool m_isOutOfSpace = false;
    QList<TextMessage> m_messages;
    QList<Attachment> m_attachments;
};

// The next few messages of the thread beyond the boundary, the nearest first.
QList<TextMessage> messagesBeyond(qint64 boundaryId, const TextMessagesInRoomRequest& request,
                                  const TextMessageEngine* engine)
{
    const qint64 roomId = request.roomId();
    const qint64 parentId = request.parentTextMessageId();
    if (request.direction() == MessageFetchDirection::Next)
        return engine->nextTextMessagesInRoom(roomId, parentId, boundaryId, MessagesPerQuery).toList();

    const QList<TextMessage> ascending =
        engine->previousTextMessagesInRoom(roomId, parentId, boundaryId, MessagesPerQuery).toList();
    return QList<TextMessage>(ascending.crbegin(), ascending.crend());
}

TextMessagesInRoomResponse messagesOfThread(const TextMessagesInRoomRequest& request,
                                            const RequestContext& context)
{
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    Page page(context.engine(), request.maxTextMessagesLimit());
    for (qint64 boundaryId = request.boundaryTextMessageId(); !page.isFull();) {
        const QList<TextMessage> next = messagesBeyond(boundaryId, request, engine);
        for (const TextMessage& message : next)
            page.add(message);
        if (next.size() < MessagesPerQuery)
            break;
        boundaryId = next.last().m_textMessageId;
    }

    // The counts take less than a tenth of what their messages do, and so much of the frame is kept free.
    const TextMessageSet messages = page.messages();
    const DiscussionChart chart = engine->discussionChartByRoomId(request.roomId());
    CommentCounts counts;
    for (const qint64 id : messages.textMessageIds())
        counts.insert(counts.cend(), id, qint32(chart.childrenTextMessageIds(id).size()));
    return TextMessagesInRoomResponse(request.requestId(), request.roomId(), request.parentTextMessageId(),
                                      messages, page.attachments(), counts);
}

LatestTextMessagesInRoomResponse latestMessages(const LatestTextMessagesInRoomRequest& request,
                                                const RequestContext& context)
{
    const auto ids = context.engine()->textMessageEngine()->textMessageIdToLastModifiedMap(request.roomId());
    Page page(context.engine(), request.maxTextMessagesLimit());
    page.load(std::reverse_iterator(ids.end()),
              std::reverse_iterator(ids.upperBound(request.greaterThanTextMessageId())));
    return LatestTextMessagesInRoomResponse(request.requestId(), request.roomId(), page.messages(),
                                            page.attachments());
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
    return TextMessageBundleResponse(request.requestId(), page.messages(), page.attachments());
}

} // namespace

HandlerRows historyRows()
{
    return {
        on(gate::readRoom, messagesOfThread),
        on(gate::readRoom, latestMessages),
        inLine(on(gate::always, bundle)),
    };
}

} // namespace handlers
