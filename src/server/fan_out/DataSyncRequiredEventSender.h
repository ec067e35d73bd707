// Orders clients to fetch their users, rooms and memberships again. It waits until no order has come for a
// moment, so that a burst of changes costs each client one synchronisation. A burst without end is
// interrupted: otherwise one client could keep all others from hearing of any change.
#pragma once

#include "common/FlatSet.h"
#include "common/GreenTimer.h"
#include "server/TarnelServerConfig.h"

#include <QDeadlineTimer>
#include <QSet>

class ConnectionSelector;
class Engine;

class DataSyncRequiredEventSender : public QObject
{
public:
    DataSyncRequiredEventSender(const ServerDelays& delays, const Engine* engine,
                                const ConnectionSelector* select);

    void sendToUsers(const FlatSet<qint64>& userIds);

    // To its members, and to those of all rooms of the user. They are looked up once, at the end, however
    // many join meanwhile, and however many rooms he joins. That misses nobody: who leaves a room is ordered
    // to synchronise for that very reason.
    void sendToRoom(qint64 roomId);
    void sendToRoomsOf(qint64 userId);

private:
    void postpone();
    void onService();
    void send();

    const ServerDelays m_delays;
    const Engine* const m_engine;
    const ConnectionSelector* const m_select;
    QSet<qint64> m_pendingUserIds;
    QSet<qint64> m_pendingRoomIds;
    QSet<qint64> m_pendingMemberIds; // for their rooms
    FlatSet<qint64> m_lastAddedUserIds;
    GreenTimer m_timer;
    QDeadlineTimer m_endOfPostponing;
};
