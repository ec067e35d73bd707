/*
 * Keeps the watched rooms in two directions, by receiver and by room, both updated from the
 * signals of the session pool, so that a frame finds its watchers by looking up the rooms its
 * sender streams to. A plain frame goes to all of them alike. A scalable one is cut to what each
 * receiver's quality manager admits, and his confirmation goes back to that manager under the id
 * it gave out. One clock serves all these managers.
 */
#include "server/media/CameraVideoRelay.h"

#include "network/TcpConnectionPool.h"
#include "server/sessions/UserSessionPool.h"

using namespace client_server_protocol;

CameraVideoRelay::CameraVideoRelay(const UserSessionPool* sessions, const TcpConnectionPool* connections,
                                   QObject* parent)
    : QObject(parent),
      m_connections(connections)
{
    m_clock.start();
    connect(sessions, &UserSessionPool::userSessionCreated, this, [this](const UserSession* session) {
        m_receiverBySession.emplace(session, Receiver{SvcVideoQualityManager(m_clock.elapsed())});
    });
    connect(sessions, &UserSessionPool::userSessionUserIntercomSummaryChanged, this,
            [this](const UserSession* session) {
                setWatchedRooms(session, session->userIntercomSummary().m_roomIdsToReceiveCameraFrom);
            });
    connect(sessions, &UserSessionPool::userSessionIsAboutToBeDestroyed, this,
            [this](const UserSession* session) {
                // Must come before the erase: the entry holds the rooms from whose sets the
                // session is to be taken, and a pointer left there would dangle.
                setWatchedRooms(session, {});
                m_receiverBySession.erase(session);
            });
}

void CameraVideoRelay::relay(const UserSession* sender, const TarnelVideoFrame& frame) const
{
    TcpConnectionList connections;
    for (const UserSession* watcher : watchersOf(sender))
        connections += m_connections->connectionsByUserSessionId(watcher->userSessionId());
    connections.sendToEach(VideoFrameEvent(sender->userId(), frame));
}

void CameraVideoRelay::relay(const UserSession* sender, const SvcVideoFrame& frame)
{
    // Entry n holds the first n layers, so that the cutting is done once for all watchers. Entry 0
    // serves a frame that came without layers.
    QList<OutgoingMessage> eventByLayersCount;
    for (qsizetype count = 0; count <= SvcVideoStreamData::MaxLayersCount; ++count) {
        SvcVideoFrame cut = frame;
        cut.m_layers = frame.m_layers.mid(0, count);
        eventByLayersCount.append(SvcVideoFrameEvent(/*svcVideoFrameEventId=*/0, sender->userId(), cut));
    }

    const qint64 nowMs = m_clock.elapsed();
    TcpConnectionList connections;
    QList<OutgoingMessage> events;
    for (const UserSession* watcher : watchersOf(sender)) {
        SvcVideoQualityManager& quality = m_receiverBySession.at(watcher).m_quality;
        const auto admission = quality.admitFrame(sender->userSessionIdHash(), frame.m_layers.size(), nowMs);
        if (!admission)
            continue;
        // The receiver's connections share one event id, so the first confirmation settles it and
        // a later one finds nothing pending.
        const OutgoingMessage event =
            eventByLayersCount[admission->m_layersCount].renumbered(admission->m_frameEventId);
        for (TcpConnection* connection :
             m_connections->connectionsByUserSessionId(watcher->userSessionId())) {
            connections.append(connection);
            events.append(event);
        }
    }
    connections.sendOneToEach(events);
}

void CameraVideoRelay::onVideoFrameConfirmation(const UserSession* receiver,
                                                const SvcVideoFrameEventConfirmationCommand& command)
{
    m_receiverBySession.at(receiver).m_quality.onVideoFrameConfirmation(
        command.svcVideoFrameEventId(), command.clientUtcTimestampInMillis(), m_clock.elapsed());
}

void CameraVideoRelay::setWatchedRooms(const UserSession* session, const FlatSet<qint64>& roomIds)
{
    // The session may be ending, and be forgotten here: others who hear of its end can still change it.
    const auto receiver = m_receiverBySession.find(session);
    if (receiver == m_receiverBySession.end())
        return;

    // The new set is stored as the old one is walked. From rooms 1 and 2 to 2 and 3, the session
    // leaves the sets of 1 and 2, then enters those of 2 and 3.
    for (const qint64 roomId : std::exchange(receiver->second.m_watchedRoomIds, roomIds)) {
        const auto watchers = m_watchersByRoomId.find(roomId);
        watchers->remove(session);
        if (watchers->isEmpty())
            m_watchersByRoomId.erase(watchers);
    }
    for (const qint64 roomId : roomIds)
        m_watchersByRoomId[roomId].insert(session);
}

FlatSet<const UserSession*> CameraVideoRelay::watchersOf(const UserSession* sender) const
{
    QList<const UserSession*> inAnyRoom;
    for (const qint64 roomId : sender->userIntercomSummary().m_roomIdsToStreamCameraTo)
        inAnyRoom += m_watchersByRoomId.value(roomId).toList();

    // Whoever watches two of the rooms is in the list twice; the set keeps him once, so he gets
    // the frame once.
    FlatSet<const UserSession*> watchers(std::move(inAnyRoom));
    // Goes by session, so another session of the same user still gets the frame.
    if (!sender->userSessionDiagnosticSettings().m_isVideoEchoEnabled)
        watchers.remove(sender);
    return watchers;
}
