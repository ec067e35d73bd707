// A client that was away finds what has changed in its rooms, in narrowing steps: a checksum for each room,
// the pages of a room, the ids and times on a page, and last the messages or attachments. To anybody but its
// members a room looks as if it did not exist.
#include "client_server_protocol/messages/Synchronisation.h"
#include "common/Sha1.h"
#include "engine/Engine.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "model/sync/SummaryChecksum.h"
#include "network_message_processor/LongWork.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

#include <QDeadlineTimer>

namespace handlers {
namespace {

// The cache keeps the digest of every page. For a large room in shorter pages than usual that is too much
// memory, and too much hashing for the main thread.
constexpr int UsualPageSize = 10;
constexpr qsizetype LargeRoomSize = 10'000;

// A client takes for deleted what an answer covers and does not name. So these two never just leave out.

// With more pages than an answer holds, the pages are made longer. They then match none of the client's own,
// and it asks for the ids on each.
QList<EntityPage> paginateToFit(const EntityIdToLastModifiedMap& map, qint64 pageSize)
{
    const qsizetype sizeOfPage = AnswerBudget::sizeOf(EntityPage::of(0, 0, Sha1::Digest()));
    const qsizetype maxPageCount = AnswerBudget::Total / sizeOfPage;
    return map.paginate(std::max<qint64>(pageSize, (map.size() + maxPageCount - 1) / maxPageCount));
}

// With more ids than an answer holds, the range ends earlier.
EntityIdRange narrowToFit(const EntityIdToLastModifiedMap& map, EntityIdRange range)
{
    constexpr qsizetype MaxIdCount = AnswerBudget::Total / sizeof(IdAndTime);
    const auto first = map.lowerBound(range.m_minEntityId);
    if (map.upperBound(range.m_maxEntityId) - first > MaxIdCount)
        range.m_maxEntityId = first[MaxIdCount - 1].id;
    return range;
}

// The two kinds of things that are synchronised.
struct Messages
{
    static EntityIdToLastModifiedMap mapOf(qint64 roomId, const Engine* engine)
    {
        return engine->textMessageEngine()->textMessageIdToLastModifiedMap(roomId);
    }
    static QByteArray checksumOf(qint64 roomId, int pageSize, const Engine* engine)
    {
        return engine->textMessageEngine()->textMessageSummaryChecksum(roomId, pageSize);
    }
};

struct Attachments
{
    static EntityIdToLastModifiedMap mapOf(qint64 roomId, const Engine* engine)
    {
        return engine->attachmentEngine()->attachmentIdToLastModifiedMap(roomId);
    }
    static QByteArray checksumOf(qint64 roomId, int pageSize, const Engine* engine)
    {
        return engine->attachmentEngine()->attachmentsSummaryChecksum(roomId, pageSize);
    }
};

template<class Kind>
EntityIdToLastModifiedMap visibleIn(qint64 roomId, const RequestContext& context)
{
    if (!context.engine()->roomEngine()->isUserInRoom(context.userId(), roomId))
        return {};
    return Kind::mapOf(roomId, context.engine());
}

template<class Kind, class Response>
void sendSummaryChecksums(qint32 requestId, int pageSize, const RequestContext& context,
                          Reply<Response>& reply)
{
    const Engine* engine = context.engine();
    RoomChecksums checksums;
    QMap<qint64, EntityIdToLastModifiedMap> forPool;
    for (const qint64 roomId : engine->userToRoomRelationEngine()->roomIdsByUserId(context.userId())) {
        if (pageSize < UsualPageSize && Kind::mapOf(roomId, engine).size() > LargeRoomSize)
            forPool.insert(roomId, Kind::mapOf(roomId, engine));
        else
            checksums.insert(roomId, Kind::checksumOf(roomId, pageSize, engine));
    }
    if (forPool.isEmpty())
        return reply.send(Response(requestId, checksums));

    reply.sendFromPool([requestId, pageSize, checksums, forPool] {
        RoomChecksums all = checksums;
        for (const auto& [roomId, map] : forPool.asKeyValueRange())
            all.insert(roomId, SummaryChecksum(pageSize).calculate(map));
        return Response(requestId, all);
    });
}

template<class Kind, class Response>
Response idsAndTimes(qint32 requestId, qint64 roomId, EntityIdRange askedRange, const RequestContext& context)
{
    const EntityIdToLastModifiedMap map = visibleIn<Kind>(roomId, context);
    const EntityIdRange range = narrowToFit(map, askedRange);
    return Response(requestId, roomId, range, map.submap(range));
}

void messageSummaryChecksums(const TextMessageSummaryChecksumsRequest& request, const RequestContext& context,
                             Reply<TextMessageSummaryChecksumsResponse> reply)
{
    sendSummaryChecksums<Messages>(request.requestId(), request.textMessagesPerPage(), context, reply);
}

void messagePages(const TextMessagePagesRequest& request, const RequestContext& context,
                  Reply<TextMessagePagesResponse> reply)
{
    reply.sendFromPool([request, map = visibleIn<Messages>(request.roomId(), context)] {
        return TextMessagePagesResponse(request.requestId(), request.roomId(),
                                        paginateToFit(map, request.textMessagesPerPage()));
    });
}

TextMessageIdToLastModifiedResponse messageIdsAndTimes(const TextMessageIdToLastModifiedRequest& request,
                                                       const RequestContext& context)
{
    return idsAndTimes<Messages, TextMessageIdToLastModifiedResponse>(request.requestId(), request.roomId(),
                                                                      request.textMessageIdRange(), context);
}

// Loads as many of the messages as an answer holds. A request can name a million, so those in the rooms of
// the user are picked out part by part.
class MessageLoading
{
public:
    MessageLoading(const TextMessageEngine* engine, const FlatSet<qint64>& askedIds, qint64 userId)
        : m_engine(engine),
          m_askedIds(askedIds.toList()),
          m_userId(userId)
    {
    }

    Progress loadSlice()
    {
        const QDeadlineTimer end(WaitingLine::SliceMs);
        while (m_pickedCount != m_askedIds.size()) {
            if (end.hasExpired())
                return Progress::Unfinished;
            const QList<qint64> part = m_askedIds.mid(m_pickedCount, IdsInPart);
            m_ids += m_engine->textMessageIdsInRoomsOfUser(part, m_userId).toList();
            m_pickedCount += part.size();
        }
        for (; !m_isFull && m_next != m_ids.size(); ++m_next) {
            if (end.hasExpired())
                return Progress::Unfinished;
            const TextMessage message = m_engine->findTextMessageByTextMessageId(m_ids.at(m_next));
            const qsizetype size = message.serializedSize();
            if (message.isNull() || AnswerBudget::canNeverHold(size))
                continue;
            m_isFull = !m_budget.take(size);
            if (!m_isFull)
                m_messages.append(message);
        }
        if (const qsizetype leftOut = m_ids.size() - m_messages.size())
            qWarning() << leftOut << "TextMessages were not serialized due to buffer overflow.";
        m_messages = m_engine->broughtUpToDate(std::move(m_messages), m_userId);
        return Progress::Done;
    }

    TextMessageSet messages() const { return m_messages; }

private:
    static constexpr qsizetype IdsInPart = 10'000;

    const TextMessageEngine* const m_engine;
    const QList<qint64> m_askedIds;
    const qint64 m_userId;
    qsizetype m_pickedCount = 0;
    QList<qint64> m_ids;
    qsizetype m_next = 0;
    AnswerBudget m_budget;
    QList<TextMessage> m_messages;
    bool m_isFull = false;
};

void messagesByIds(const TextMessagesRequest& request, const RequestContext& context,
                   Reply<TextMessagesResponse> reply)
{
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    const auto loading = std::make_shared<MessageLoading>(engine, request.textMessageIds(), context.userId());
    readInSlices(context, [loading, requestId = request.requestId(),
                           reply = std::make_shared<Reply<TextMessagesResponse>>(std::move(reply))] {
        if (loading->loadSlice() == Progress::Unfinished)
            return Progress::Unfinished;
        reply->send(TextMessagesResponse(requestId, loading->messages()));
        return Progress::Done;
    });
}

void attachmentSummaryChecksums(const AttachmentSummaryChecksumsRequest& request,
                                const RequestContext& context,
                                Reply<AttachmentSummaryChecksumsResponse> reply)
{
    sendSummaryChecksums<Attachments>(request.requestId(), request.attachmentsPerPage(), context, reply);
}

void attachmentPages(const AttachmentPagesRequest& request, const RequestContext& context,
                     Reply<AttachmentPagesResponse> reply)
{
    const EntityIdToLastModifiedMap map = Attachments::mapOf(request.roomId(), context.engine());
    const auto paginate = [request, map] {
        return AttachmentPagesResponse(request.requestId(), request.roomId(),
                                       paginateToFit(map, request.attachmentsPerPage()));
    };
    if (map.size() > LargeRoomSize)
        reply.sendFromPool(paginate);
    else
        reply.send(paginate());
}

AttachmentIdToLastModifiedResponse attachmentIdsAndTimes(const AttachmentIdToLastModifiedRequest& request,
                                                         const RequestContext& context)
{
    return idsAndTimes<Attachments, AttachmentIdToLastModifiedResponse>(request.requestId(), request.roomId(),
                                                                        request.attachmentIdRange(), context);
}

AttachmentsResponse attachmentsByIds(const AttachmentsRequest& request, const RequestContext& context)
{
    AnswerBudget budget;
    AttachmentSet attachments;
    for (const qint64 id : request.attachmentIds()) {
        const Attachment attachment = context.engine()->attachmentEngine()->findAttachmentByAttachmentId(id);
        const qsizetype size = AnswerBudget::sizeOf(attachment);
        if (AnswerBudget::canNeverHold(size))
            continue;
        if (!budget.take(size))
            break;
        attachments.insert(attachment);
    }
    return AttachmentsResponse(request.requestId(), attachments);
}

} // namespace

HandlerRows synchronisationRows()
{
    return {
        inLine(on(gate::always, messageSummaryChecksums)),
        inLine(on(gate::always, messagePages)),
        inLine(on(gate::always, messageIdsAndTimes)),
        inLine(on(gate::always, messagesByIds)),

        inLine(on(gate::always, attachmentSummaryChecksums)),
        on(gate::readRoom, attachmentPages),
        on(gate::always, attachmentIdsAndTimes),
        on(gate::downloadAttachments, attachmentsByIds),
    };
}

} // namespace handlers
