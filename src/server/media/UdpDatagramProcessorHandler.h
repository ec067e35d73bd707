// Keeps the UDP relay informed: of every session, and of the rooms in which the users of these sessions are
// members and may speak. A change costs the memberships that it concerns, never a copy of all.
#pragma once

#include "common/GreenTimer.h"
#include "network/udp/UserAudioRooms.h"
#include "tasks/LongWork.h"

class Engine;
class EngineEvent;
class UdpDatagramProcessor;
class UserSession;
class UserSessionPool;

class UdpDatagramProcessorHandler : public QObject
{
public:
    // To be made before there is a session, and before whatever sends the sessions' keys to the clients.
    UdpDatagramProcessorHandler(UdpDatagramProcessor* relay, const UserSessionPool* sessions, Engine* engine,
                                QObject* parent);

private:
    void onUserSessionCreated(const UserSession* session);
    void onEngineEvent(const EngineEvent& event);

    void sendRoomsOfEverybody();
    void sendRoomsOf(qint64 userId);
    LongWork<> sendOneByOne(qint64 userId, QList<qint64> roomIds);
    void sendRoomToMembers(qint64 roomId);
    void sendRoom(qint64 userId, qint64 roomId);

    bool hasSession(qint64 userId) const;
    AudioRole roleOf(qint64 userId, qint64 roomId) const;
    template<class Read>
    void readOrRenewLater(const Read& read);

    UdpDatagramProcessor* const m_relay;
    const UserSessionPool* const m_sessions;
    Engine* const m_engine;
    GreenTimer m_renewalTimer;
};
