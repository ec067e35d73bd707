// A user tells which messages he has read. Each mark rewrites its message and is sent to the whole room, and
// one request can name a million: others are served while a long list is worked off.
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

#include <QDateTime>

namespace handlers {
namespace {

using MarksRequest = SetTextMessagesReadTimestampsRequest;
using MarksResponse = SetTextMessagesReadTimestampsResponse;

constexpr qint64 EarliestReadUtcMillis = 1'658'610'000'000; // 23 July 2022, 21:00
constexpr qsizetype MaxMarksInStep = 128;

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

Writing<MarksResponse> setReadTimestamps(MarksRequest request, RequestContext context)
{
    const qsizetype timeCount = request.readTimestamps().size();
    if (timeCount != 0 && timeCount != request.textMessageIds().size())
        co_return MarksResponse(request.requestId());

    TextMessageEngine* messages = context.engine()->textMessageEngine();
    IdToTimeMap marks;
    if (request.textMessageIds().size() <= MaxMarksInStep) {
        marks = marksOf(request);
    } else {
        auto allMarks = onPool([request] { return marksOf(request); });
        marks = co_await allMarks;
        LongWork<> loading = messages->loadRooms();
        co_await loading;
        marks = marksInOwnRooms(marks, context);
    }

    for (auto mark = marks.begin(); mark != marks.end();) {
        // The engine holds all messages of a step at once, so their size ends it as well as their number.
        QMap<qint64, qint64> step;
        qsizetype size = 0;
        for (; mark != marks.end() && step.size() < MaxMarksInStep && size < AnswerBudget::Total; ++mark) {
            step.insert(mark->id, mark->utcMillis);
            size += messages->findTextMessageByTextMessageId(mark->id).serializedSize();
        }
        messages->setTextMessageReadTimestamps(context.userId(), step);
        if (mark != marks.end())
            co_await nextTurn();
    }
    co_return MarksResponse(request.requestId());
}

} // namespace

HandlerRows readMarkRows()
{
    return {on(gate::always, setReadTimestamps)};
}

} // namespace handlers
