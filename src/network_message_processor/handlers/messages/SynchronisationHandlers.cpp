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
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

#include <algorithm>

namespace handlers {
namespace {

// The cache keeps a digest for each page of a room. Of a large room, in shorter pages than clients usually
// ask for, these would take too much memory, and too much time of the main thread. So they are made on the
// thread pool, and not kept.
constexpr int UsualPageSize = 10;
constexpr qsizetype LargeRoomSize = 10'000;

// Whatever an answer covers and does not name, the client takes for deleted. So an answer that would be too
// large must not just leave something out: it has to cover less, or tell less of it. The next two functions
// see to that.

// With more pages than an answer holds, the pages are made longer. They then match none of the client's own,
// and it asks for the ids on each.
qint64 pageSizeToFit(qint64 entryCount, qint64 pageSize)
{
    const qsizetype sizeOfPage = AnswerBudget::sizeOf(EntityPage::of(0, 0, Sha1::Digest()));
    const qsizetype maxPageCount = AnswerBudget::Total / sizeOfPage;
    return std::max<qint64>({1, pageSize, (entryCount + maxPageCount - 1) / maxPageCount});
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

template<class Kind>
LongWork<RoomChecksums> summaryChecksums(int pageSize, RequestContext context)
{
    const Engine* engine = context.engine();
    LongWork<> loading = engine->textMessageEngine()->loadRooms();
    co_await loading;

    const auto roomIds = [=] {
        return engine->userToRoomRelationEngine()->roomIdsByUserId(context.userId());
    };
    const auto isForPool = [=](qint64 roomId) {
        return pageSize < UsualPageSize && Kind::mapOf(roomId, engine).size() > LargeRoomSize;
    };
    // From here on the cache has them, so that the answer can be of one moment.
    const FlatSet<qint64> roomIdsBefore = roomIds();
    for (const qint64 roomId : roomIdsBefore) {
        if (!isForPool(roomId))
            Kind::checksumOf(roomId, pageSize, engine);
        co_await giveWay();
    }

    RoomChecksums checksums;
    QMap<qint64, EntityIdToLastModifiedMap> forPool;
    for (const qint64 roomId : roomIds()) {
        if (isForPool(roomId))
            forPool.insert(roomId, Kind::mapOf(roomId, engine));
        else
            checksums.insert(checksums.cend(), roomId, Kind::checksumOf(roomId, pageSize, engine));
    }
    if (forPool.isEmpty())
        co_return checksums;

    auto all = onPool([pageSize, checksums, forPool] {
        RoomChecksums all = checksums;
        for (const auto& [roomId, map] : forPool.asKeyValueRange())
            all.insert(roomId, SummaryChecksum(pageSize).calculate(map));
        return all;
    });
    co_return co_await all;
}

// Makes the pages of the old map fit the new one. Only those that have changed are hashed again.
QList<EntityPage> broughtUpToDate(const QList<EntityPage>& pages, qint64 pageSize,
                                  const EntityIdToLastModifiedMap& oldMap,
                                  const EntityIdToLastModifiedMap& newMap)
{
    if (newMap == oldMap)
        return pages;

    const auto paginate = [pageSize](auto begin, auto end) {
        return EntityIdToLastModifiedMap(QList<IdAndTime>(begin, end)).paginate(pageSize);
    };
    QList<EntityPage> current;
    auto old = oldMap.begin();
    auto next = newMap.begin();
    // Not the last, which may have grown.
    for (qsizetype i = 0; i < pages.size() - 1; ++i, old += pageSize) {
        if (newMap.end() - next >= pageSize && std::equal(old, old + pageSize, next)) {
            current.append(pages[i]);
            next += pageSize;
        } else {
            const auto end = newMap.upperBound(pages[i].m_maxEntityId);
            current += paginate(next, end);
            next = end;
        }
    }
    return current + paginate(next, newMap.end());
}

// The pages are hashed on the thread pool. What has been written meanwhile the client knows already, and
// would delete if it lay on no page.
LongWork<QList<EntityPage>> currentPages(std::function<EntityIdToLastModifiedMap()> currentMap,
                                         qint64 askedPageSize)
{
    // After a deletion all pages begin elsewhere, and those of the client too. So they are made anew, but
    // not for ever: in a history that is being cleared, pages of uneven length have to do.
    constexpr int MaxAttempts = 3;
    const auto haveSameId = [](const IdAndTime& a, const IdAndTime& b) { return a.id == b.id; };

    constexpr qint64 LargePageCount = 10'000;
    if (currentMap().size() > LargePageCount * std::max<qint64>(askedPageSize, 1))
        co_await memoryForMuch();

    for (int attempt = 1;; ++attempt) {
        const EntityIdToLastModifiedMap map = currentMap();
        const qint64 pageSize = pageSizeToFit(map.size(), askedPageSize);
        auto pagination = onPool([map, pageSize] { return map.paginate(pageSize); });
        const QList<EntityPage> pages = co_await pagination;

        const EntityIdToLastModifiedMap newMap = currentMap();
        const bool isOnlyLonger =
            newMap.size() >= map.size() && std::equal(map.begin(), map.end(), newMap.begin(), haveSameId);
        if (isOnlyLonger || attempt == MaxAttempts)
            co_return broughtUpToDate(pages, pageSize, map, newMap);
    }
}

template<class Kind, class Response>
Response idsAndTimes(qint32 requestId, qint64 roomId, EntityIdRange askedRange, const RequestContext& context)
{
    const EntityIdToLastModifiedMap map = visibleIn<Kind>(roomId, context);
    const EntityIdRange range = narrowToFit(map, askedRange);
    return Response(requestId, roomId, range, map.submap(range));
}

Reading<TextMessageSummaryChecksumsResponse>
messageSummaryChecksums(TextMessageSummaryChecksumsRequest request, RequestContext context)
{
    LongWork<RoomChecksums> work = summaryChecksums<Messages>(request.textMessagesPerPage(), context);
    const RoomChecksums checksums = co_await work;
    co_return TextMessageSummaryChecksumsResponse(request.requestId(), checksums);
}

Reading<TextMessagePagesResponse> messagePages(TextMessagePagesRequest request, RequestContext context)
{
    LongWork<> loading = context.engine()->textMessageEngine()->loadRooms();
    co_await loading;
    LongWork<QList<EntityPage>> pagination = currentPages(
        [=] { return visibleIn<Messages>(request.roomId(), context); }, request.textMessagesPerPage());
    const QList<EntityPage> pages = co_await pagination;
    co_return TextMessagePagesResponse(request.requestId(), request.roomId(), pages);
}

Reading<TextMessageIdToLastModifiedResponse> messageIdsAndTimes(TextMessageIdToLastModifiedRequest request,
                                                                RequestContext context)
{
    LongWork<> loading = context.engine()->textMessageEngine()->loadRooms();
    co_await loading;
    co_return idsAndTimes<Messages, TextMessageIdToLastModifiedResponse>(
        request.requestId(), request.roomId(), request.textMessageIdRange(), context);
}

// Picks out the ids of messages in the user's rooms, part by part, since a request can name a million.
LongWork<QList<qint64>> readableIds(FlatSet<qint64> askedIds, RequestContext context)
{
    constexpr qsizetype IdsInPart = 10'000;

    const QList<qint64> asked = askedIds.toList();
    QList<qint64> ids;
    for (qsizetype pickedCount = 0; pickedCount < asked.size(); pickedCount += IdsInPart) {
        const FlatSet<qint64> part = asked.mid(pickedCount, IdsInPart);
        ids += context.engine()
                   ->textMessageEngine()
                   ->textMessageIdsInRoomsOfUser(part, context.userId())
                   .toList();
        co_await giveWay();
    }
    co_return ids;
}

// Gives as many of the messages as an answer holds. The client asks again for the rest.
Reading<TextMessagesResponse> messagesByIds(TextMessagesRequest request, RequestContext context)
{
    const TextMessageEngine* engine = context.engine()->textMessageEngine();
    LongWork<> loading = engine->loadRooms();
    co_await loading;
    LongWork<QList<qint64>> picking = readableIds(request.textMessageIds(), context);
    const QList<qint64> ids = co_await picking;

    AnswerBudget budget;
    QList<TextMessage> messages;
    for (const qint64 id : ids) {
        const TextMessage message = engine->findTextMessageByTextMessageId(id);
        const qsizetype size = message.serializedSize();
        if (message.isNull() || budget.canNeverHold(size))
            continue;
        if (!budget.take(size))
            break;
        messages.append(message);
        co_await giveWay();
    }
    if (const qsizetype leftOut = ids.size() - messages.size())
        qWarning() << leftOut << "TextMessages were not serialized due to buffer overflow.";
    co_return TextMessagesResponse(
        request.requestId(), TextMessageSet(engine->broughtUpToDate(std::move(messages), context.userId())));
}

Reading<AttachmentSummaryChecksumsResponse>
attachmentSummaryChecksums(AttachmentSummaryChecksumsRequest request, RequestContext context)
{
    LongWork<RoomChecksums> work = summaryChecksums<Attachments>(request.attachmentsPerPage(), context);
    const RoomChecksums checksums = co_await work;
    co_return AttachmentSummaryChecksumsResponse(request.requestId(), checksums);
}

Reading<AttachmentPagesResponse> attachmentPages(AttachmentPagesRequest request, RequestContext context)
{
    const auto currentMap = [=] { return Attachments::mapOf(request.roomId(), context.engine()); };
    const EntityIdToLastModifiedMap map = currentMap();
    // At once, as clients may expect this answer before those to what they have asked since.
    if (map.size() <= LargeRoomSize) {
        const qint64 pageSize = pageSizeToFit(map.size(), request.attachmentsPerPage());
        co_return AttachmentPagesResponse(request.requestId(), request.roomId(), map.paginate(pageSize));
    }

    LongWork<QList<EntityPage>> pagination = currentPages(currentMap, request.attachmentsPerPage());
    const QList<EntityPage> pages = co_await pagination;
    co_return AttachmentPagesResponse(request.requestId(), request.roomId(), pages);
}

AttachmentIdToLastModifiedResponse attachmentIdsAndTimes(const AttachmentIdToLastModifiedRequest& request,
                                                         const RequestContext& context)
{
    return idsAndTimes<Attachments, AttachmentIdToLastModifiedResponse>(request.requestId(), request.roomId(),
                                                                        request.attachmentIdRange(), context);
}

// All of them, or he is refused. Gives true if others have been served meanwhile. Mostly they are of one
// room, whose list then answers for the next.
LongWork<bool> checkMayDownload(FlatSet<qint64> ids, RequestContext context)
{
    const AttachmentEngine* engine = context.engine()->attachmentEngine();
    bool hasWaited = false;
    qint64 roomId = 0;
    for (const qint64 id : ids) {
        if (roomId == 0 || !engine->attachmentIdToLastModifiedMap(roomId).contains(id)) {
            const Permission permission =
                mayDownloadAttachment(Asker(context.userId(), context.engine()), id);
            if (permission.isDenied())
                throw RequestRefused{permission};
            roomId = engine->findAttachmentByAttachmentId(id).m_roomId;
        }
        if (co_await giveWay()) {
            hasWaited = true;
            roomId = 0; // he may have had to leave it
        }
    }
    co_return hasWaited;
}

Reading<AttachmentsResponse> attachmentsByIds(AttachmentsRequest request, RequestContext context)
{
    LongWork<bool> check = checkMayDownload(request.attachmentIds(), context);
    bool hasWaited = co_await check;

    const AttachmentEngine* engine = context.engine()->attachmentEngine();
    AnswerBudget budget;
    QList<Attachment> attachments;
    for (const qint64 id : request.attachmentIds()) {
        const Attachment attachment = engine->findAttachmentByAttachmentId(id);
        const qsizetype size = AnswerBudget::sizeOf(attachment);
        if (attachment.isNull() || budget.canNeverHold(size))
            continue;
        if (!budget.take(size))
            break;
        attachments.append(attachment);
        if (co_await giveWay())
            hasWaited = true;
    }
    if (hasWaited)
        attachments = engine->broughtUpToDate(std::move(attachments), context.userId());
    co_return AttachmentsResponse(request.requestId(), AttachmentSet(std::move(attachments)));
}

} // namespace

HandlerRows synchronisationRows()
{
    return {
        on(gate::always, messageSummaryChecksums),    on(gate::always, messagePages),
        on(gate::always, messageIdsAndTimes),         on(gate::always, messagesByIds),

        on(gate::always, attachmentSummaryChecksums), on(gate::readRoom, attachmentPages),
        on(gate::always, attachmentIdsAndTimes),      on(gate::downloadAttachments, attachmentsByIds),
    };
}

} // namespace handlers
