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
    const qint64 nowMs = m_clock.elapsed();
    for (const UserSession* watcher : watchersOf(sender)) {
        const auto admission = m_receiverBySession.at(watcher).m_quality.admitFrame(
            sender->userSessionIdHash(), frame.m_layers.size(), nowMs);
        if (!admission)
            continue;
        SvcVideoFrame cut = frame;
        cut.m_layers = frame.m_layers.first(admission->m_layersCount);
        m_connections->connectionsByUserSessionId(watcher->userSessionId())
            .sendToEach(SvcVideoFrameEvent(admission->m_frameEventId, sender->userId(), cut));
    }
}

void CameraVideoRelay::onVideoFrameConfirmation(const UserSession* receiver,
                                                const SvcVideoFrameEventConfirmationCommand& command)
{
    m_receiverBySession.at(receiver).m_quality.onVideoFrameConfirmation(
        command.svcVideoFrameEventId(), command.clientUtcTimestampInMillis(), m_clock.elapsed());
}

void CameraVideoRelay::setWatchedRooms(const UserSession* session, const FlatSet<qint64>& roomIds)
{
    // A session that has ended here may still change for those who hear of its end later.
    const auto receiver = m_receiverBySession.find(session);
    if (receiver == m_receiverBySession.end())
        return;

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

    FlatSet<const UserSession*> watchers(std::move(inAnyRoom));
    if (!sender->userSessionDiagnosticSettings().m_isVideoEchoEnabled)
        watchers.remove(sender);
    return watchers;
}
