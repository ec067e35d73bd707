// A client that was away finds what has changed in its rooms, in narrowing steps: a checksum for each room,
// the pages of a room, the ids and times on a page, and last the messages. To anybody but its members a room
// looks as if it did not exist.
#include "client_server_protocol/messages/Synchronisation.h"
#include "common/Sha1.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {
namespace {

// A client takes for deleted what an answer covers and does not name. So these two never just leave out.

// With more pages than an answer holds, the pages are made longer. They then match none of the client's own,
// and it asks for the ids on each.
QList<EntityPage> paginateToFit(const EntityIdToLastModifiedMap& map, qint64 pageSize)
{
    const qsizetype sizeOfPage = AnswerBudget::sizeOf(EntityPage::of(0, 0, QByteArray(Sha1::DigestSize, 0)));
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

TextMessageSummaryChecksumsResponse summaryChecksums(const TextMessageSummaryChecksumsRequest& request,
                                                     const RequestContext& context)
{
    const TextMessageEngine* messages = context.engine()->textMessageEngine();
    RoomChecksums checksums;
    for (const qint64 roomId :
         context.engine()->userToRoomRelationEngine()->roomIdsByUserId(context.userId()))
        checksums.insert(roomId, messages->textMessageSummaryChecksum(roomId, request.textMessagesPerPage()));
    return TextMessageSummaryChecksumsResponse(request.requestId(), checksums);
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
