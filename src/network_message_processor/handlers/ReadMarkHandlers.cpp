// A user tells which messages he has read. Each mark rewrites its message and is sent to the whole room, and
// one request can name a million: a long list is worked off in slices, and others are served in between.
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "network/TcpConnection.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"
#include "server/TarnelServer.h"

#include <QDateTime>
#include <QTimer>

namespace handlers {
namespace {

using MarksRequest = SetTextMessagesReadTimestampsRequest;
using MarksResponse = SetTextMessagesReadTimestampsResponse;

constexpr qint64 EarliestReadUtcMillis = 1'658'610'000'000; // 23 July 2022, 21:00
constexpr qsizetype MaxMarksInSlice = 256;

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

    ~MarkList()
    {
        if (m_waitingConnection)
            m_waitingConnection->endWorkAside();
    }

    static void workOff(const std::shared_ptr<MarkList>& list)
    {
        list->storeSlice();
        if (list->isDone())
            return list->m_reply.send(MarksResponse(list->m_requestId));
        list->holdBackRequester();

        // A slice that is lost ends the list, whose reply then reports the failure.
        TarnelServer* server = list->m_context.server();
        server->engine()->commitQueue()->afterCommit(
            server, [server, list] { QTimer::singleShot(0, server, [list] { workOff(list); }); });
    }

private:
    bool isDone() const { return m_next == m_marks.end(); }

    // Keeps him from sending lists faster than they are worked off.
    void holdBackRequester()
    {
        if (m_waitingConnection)
            return;
        m_waitingConnection = m_context.findRequesterConnection();
        if (m_waitingConnection)
            m_waitingConnection->beginWorkAside();
    }

    // The engine holds all messages of a slice at once, so their size ends it as well as their number.
    void storeSlice()
    {
        TextMessageEngine* messages = m_context.engine()->textMessageEngine();
        QMap<qint64, qint64> slice;
        qsizetype size = 0;
        for (; !isDone() && slice.size() < MaxMarksInSlice && size < AnswerBudget::Total; ++m_next) {
            slice.insert(m_next->id, m_next->utcMillis);
            size += messages->findTextMessageByTextMessageId(m_next->id).serializedSize();
        }
        messages->setTextMessageReadTimestamps(m_context.userId(), slice);
    }

    const IdToTimeMap m_marks;
    IdToTimeMap::const_iterator m_next = m_marks.begin();
    const qint32 m_requestId;
    const RequestContext m_context;
    Reply<MarksResponse> m_reply;
    QPointer<TcpConnection> m_waitingConnection;
};

void setReadTimestamps(const MarksRequest& request, const RequestContext& context, Reply<MarksResponse> reply)
{
    const qsizetype timeCount = request.readTimestamps().size();
    if (timeCount != 0 && timeCount != request.textMessageIds().size())
        return reply.send(MarksResponse(request.requestId()));

    IdToTimeMap marks = marksOf(request);
    if (marks.size() > MaxMarksInSlice)
        marks = marksInOwnRooms(marks, context);
    MarkList::workOff(
        std::make_shared<MarkList>(std::move(marks), request.requestId(), context, std::move(reply)));
}

} // namespace

HandlerRows readMarkRows()
{
    return {on(gate::always, setReadTimestamps)};
}

} // namespace handlers
