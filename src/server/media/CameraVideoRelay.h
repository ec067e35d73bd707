// Passes a session's camera frames on to the sessions that watch one of the rooms to which it streams, on all
// their connections. It goes by the intercom summaries alone, which hold no room without the right to it, so
// a frame costs its watchers and no look at the members.
#pragma once

#include "client_server_protocol/messages/Video.h"
#include "server/media/SvcVideoQualityManager.h"

#include <QElapsedTimer>
#include <QHash>
#include <QObject>

#include <unordered_map>

class TcpConnectionPool;
class UserSession;
class UserSessionPool;

class CameraVideoRelay : public QObject
{
public:
    // To be made before there is a session.
    CameraVideoRelay(const UserSessionPool* sessions, const TcpConnectionPool* connections, QObject* parent);

    void relay(const UserSession* sender, const TarnelVideoFrame& frame) const;

    // Each receiver gets the layers that he keeps up with, and confirms what he gets.
    void relay(const UserSession* sender, const SvcVideoFrame& frame);
    void
    onVideoFrameConfirmation(const UserSession* receiver,
                             const client_server_protocol::SvcVideoFrameEventConfirmationCommand& command);

private:
    struct Receiver
    {
        SvcVideoQualityManager m_quality;
        FlatSet<qint64> m_watchedRoomIds = {};
    };

    void setWatchedRooms(const UserSession* session, const FlatSet<qint64>& roomIds);
    FlatSet<const UserSession*> watchersOf(const UserSession* sender) const;

    const TcpConnectionPool* const m_connections;
    QElapsedTimer m_clock;
    std::unordered_map<const UserSession*, Receiver> m_receiverBySession;
    QHash<qint64, FlatSet<const UserSession*>> m_watchersByRoomId;
};
