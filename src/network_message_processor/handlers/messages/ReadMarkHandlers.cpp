// A user tells which messages he has read. Each mark rewrites its message and is sent to the whole room, and
// one request can name a million: a long list is worked off in slices, and others are served in between.
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "network_message_processor/LongWork.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

#include <QDateTime>

namespace handlers {
namespace {

using MarksRequest = SetTextMessagesReadTimestampsRequest;
using MarksResponse = SetTextMessagesReadTimestampsResponse;

constexpr qint64 EarliestReadUtcMillis = 1'658'610'000'000; // 23 July 2022, 21:00
constexpr qsizetype MaxMarksInSlice = 128;

// By message id. Of an id that is listed twice, the last time counts.
IdToTimeMap marksOf(const MarksRequest& request)
{
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    QList<IdAndTime> marks;
    marks.reserve(request.textMessageIds().size());
    for (const qint64 id : request.textMessageIds()) {
        const qint64 utcMillis = request.readTimestamps().value(marks.size(), now);
        marks.append({id, std::max(std::min(utcMillis, now), EarliestReadUtcMillis)});
    }
    return IdToTimeMap(std::move(marks));
}

// The engine would skip the others too, but with a query and a log line for each.
IdToTimeMap marksInOwnRooms(const IdToTimeMap& marks, const RequestContext& context)
{
    IdToTimeMap kept;
    for (const qint64 id :
         context.engine()->textMessageEngine()->textMessageIdsInRoomsOfUser(marks.keys(), context.userId()))
        kept.insert(id, marks.value(id));
    if (const qsizetype skipped = marks.size() - kept.size())
        qCritical() << "Cannot set read timestamps of" << skipped
                    << "TextMessages outside the reader's rooms.";
    return kept;
}

class MarkList
{
public:
    MarkList(IdToTimeMap marks, qint32 requestId, const RequestContext& context, Reply<MarksResponse> reply)
        : m_marks(std::move(marks)),
          m_requestId(requestId),
          m_context(context),
          m_reply(std::move(reply))
    {
    }

    // The engine holds all messages of a slice at once, so their size ends it as well as their number.
    Progress storeSlice()
    {
        TextMessageEngine* messages = m_context.engine()->textMessageEngine();
        QMap<qint64, qint64> slice;
        qsizetype size = 0;
        for (; !isDone() && slice.size() < MaxMarksInSlice && size < AnswerBudget::Total; ++m_next) {
            slice.insert(m_next->id, m_next->utcMillis);
            size += messages->findTextMessageByTextMessageId(m_next->id).serializedSize();
        }
        messages->setTextMessageReadTimestamps(m_context.userId(), slice);
        if (!isDone())
            return Progress::Unfinished;

        m_reply.send(MarksResponse(m_requestId));
        return Progress::Done;
    }

private:
    bool isDone() const { return m_next == m_marks.end(); }

    const IdToTimeMap m_marks;
    IdToTimeMap::const_iterator m_next = m_marks.begin();
    const qint32 m_requestId;
    const RequestContext m_context;
    Reply<MarksResponse> m_reply;
};

void setReadTimestamps(const MarksRequest& request, const RequestContext& context, Reply<MarksResponse> reply)
{
    const qsizetype timeCount = request.readTimestamps().size();
    if (timeCount != 0 && timeCount != request.textMessageIds().size())
        return reply.send(MarksResponse(request.requestId()));

    IdToTimeMap marks = marksOf(request);
    if (marks.size() > MaxMarksInSlice)
        marks = marksInOwnRooms(marks, context);
    const auto list =
        std::make_shared<MarkList>(std::move(marks), request.requestId(), context, std::move(reply));
    workInSlices(context, [list] { return list->storeSlice(); });
}

} // namespace

HandlerRows readMarkRows()
{
    return {inLine(on(gate::always, setReadTimestamps))};
}

} // namespace handlers
