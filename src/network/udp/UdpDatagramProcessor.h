// The relay that carries the voices of calls and intercom over the server's UDP port. It has a thread of its
// own and never asks the main thread anything, so nobody hears a busy server. All it knows of sessions and
// rooms is what it has been told here.
//
// Every call returns at once, and holds for each datagram that arrives after it: whatever a client learns
// later, a new key for one, the relay knows already.
#pragma once

#include "common/HostPort.h"
#include "model/sessions/UserIntercomSummary.h"
#include "network/udp/UserAudioRooms.h"

#include <memory>

class TcpSocketWorkerThread;
class UdpDatagramProcessorImpl;

class UdpDatagramProcessor
{
public:
    UdpDatagramProcessor();
    ~UdpDatagramProcessor();

    // Takes the port within the call, for the restartUdpListener that follows. False if it cannot be had.
    [[nodiscard]] bool tryToReserve(const HostPort& hostPort);

    // If the port cannot be had, the application's event loop ends with code 1.
    void restartUdpListener(const HostPort& hostPort);

    void onUserSessionCreated(qint64 userId, const QByteArray& userSessionId,
                              const QByteArray& userSessionIdHash);
    void onUserSessionIsAboutToBeDestroyed(const QByteArray& userSessionId);

    // An unknown session is ignored.
    void onUserSessionUserIntercomSummaryChanged(const QByteArray& userSessionId,
                                                 const UserIntercomSummary& summary);
    void onUserSessionIsVoiceEchoEnabledChanged(const QByteArray& userSessionId, bool isEnabled);
    void onUserSessionUdpCryptKeyChanged(const QByteArray& userSessionId, const QByteArray& key);

    // All rooms of a user, or one of them. They are kept for as long as he has a session.
    void onUserRoomsChanged(qint64 userId, const UserAudioRooms& rooms);
    void onUserRoomChanged(qint64 userId, qint64 roomId, AudioRole role);

private:
    template<class Task>
    void post(Task task);

    const std::unique_ptr<TcpSocketWorkerThread> m_thread;
    UdpDatagramProcessorImpl* const m_impl; // the thread's
};
