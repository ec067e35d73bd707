// A client that was away finds what has changed in its rooms, in narrowing steps: a checksum for each room,
// the pages of a room, the ids and times on a page, and last the messages. To anybody but its members a room
// looks as if it did not exist.
#include "client_server_protocol/messages/Synchronisation.h"
#include "common/Sha1.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "model/sync/SummaryChecksum.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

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

EntityIdToLastModifiedMap visibleMessagesIn(qint64 roomId, const RequestContext& context)
{
    if (!context.engine()->roomEngine()->isUserInRoom(context.userId(), roomId))
        return {};
    return context.engine()->textMessageEngine()->textMessageIdToLastModifiedMap(roomId);
}

void summaryChecksums(const TextMessageSummaryChecksumsRequest& request, const RequestContext& context,
                      Reply<TextMessageSummaryChecksumsResponse> reply)
{
    const TextMessageEngine* messages = context.engine()->textMessageEngine();
    const int pageSize = request.textMessagesPerPage();
    RoomChecksums checksums;
    QMap<qint64, EntityIdToLastModifiedMap> forPool;
    for (const qint64 roomId :
         context.engine()->userToRoomRelationEngine()->roomIdsByUserId(context.userId())) {
        if (pageSize < UsualPageSize
            && messages->textMessageIdToLastModifiedMap(roomId).size() > LargeRoomSize)
            forPool.insert(roomId, messages->textMessageIdToLastModifiedMap(roomId));
        else
            checksums.insert(roomId, messages->textMessageSummaryChecksum(roomId, pageSize));
    }
    if (forPool.isEmpty())
        return reply.send(TextMessageSummaryChecksumsResponse(request.requestId(), checksums));

    reply.sendFromPool([requestId = request.requestId(), pageSize, checksums, forPool] {
        RoomChecksums all = checksums;
        for (const auto& [roomId, map] : forPool.asKeyValueRange())
            all.insert(roomId, SummaryChecksum(pageSize).calculate(map));
        return TextMessageSummaryChecksumsResponse(requestId, all);
    });
}

void pages(const TextMessagePagesRequest& request, const RequestContext& context,
           Reply<TextMessagePagesResponse> reply)
{
    reply.sendFromPool([request, map = visibleMessagesIn(request.roomId(), context)] {
        return TextMessagePagesResponse(request.requestId(), request.roomId(),
                                        paginateToFit(map, request.textMessagesPerPage()));
    });
}

TextMessageIdToLastModifiedResponse idsAndTimes(const TextMessageIdToLastModifiedRequest& request,
                                                const RequestContext& context)
{
    const EntityIdToLastModifiedMap map = visibleMessagesIn(request.roomId(), context);
    const EntityIdRange range = narrowToFit(map, request.textMessageIdRange());
    return TextMessageIdToLastModifiedResponse(request.requestId(), request.roomId(), range,
                                               map.submap(range));
}

TextMessagesResponse messagesByIds(const TextMessagesRequest& request, const RequestContext& context)
{
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    const FlatSet<qint64> ids =
        engine->textMessageIdsInRoomsOfUser(request.textMessageIds(), context.userId());

    AnswerBudget budget;
    TextMessageSet messages;
    for (const qint64 id : ids) {
        const TextMessage message = engine->findTextMessageByTextMessageId(id);
        const qsizetype size = message.serializedSize();
        if (message.isNull() || AnswerBudget::canNeverHold(size))
            continue;
        if (!budget.take(size))
            break;
        messages.insert(message);
    }
    if (const qsizetype leftOut = ids.size() - messages.size())
        qWarning() << leftOut << "TextMessages were not serialized due to buffer overflow.";
    return TextMessagesResponse(request.requestId(), messages);
}

} // namespace

HandlerRows synchronisationRows()
{
    return {
        on(gate::always, summaryChecksums),
        on(gate::always, pages),
        on(gate::always, idsAndTimes),
        on(gate::always, messagesByIds),
    };
}

} // namespace handlers
