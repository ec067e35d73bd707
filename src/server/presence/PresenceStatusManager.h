// Works out the status in which others see a user, from the one that he has chosen and from his sessions, and
// tells his observers when it changes. Nothing of it is stored.
#pragma once

#include "model/sessions/PresenceStatus.h"

#include <QHash>
#include <QObject>
#include <QSet>

class ConnectionSelector;
class Engine;
class TcpConnectionPool;
class UserSessionPool;
class TcpConnection;
class UserSession;

class PresenceStatusManager : public QObject
{
public:
    PresenceStatusManager(const Engine* engine, const UserSessionPool* sessions,
                          const TcpConnectionPool* connections, const ConnectionSelector* select,
                          QObject* parent);

    // It shows at the next pass of the event loop, and holds over later logins.
    void setUserDefinedPresenceStatus(qint64 userId, PresenceStatus status);

    // Offline for an id that is nobody's.
    PresenceStatus finalPresenceStatusByUserId(qint64 userId) const;

private:
    void onUserSessionIdSet(TcpConnection* connection);
    void scheduleRefresh(UserSession* session);
    void scheduleRefreshByUserId(qint64 userId);
    void refreshLater(qint64 userId, int delayMs);
    void refreshFinalPresenceStatus(qint64 userId);
    PresenceStatus calculateFinalPresenceStatus(qint64 userId) const;

    const Engine* const m_engine;
    const UserSessionPool* const m_sessions;
    const ConnectionSelector* const m_select;
    QHash<qint64, PresenceStatus> m_chosenStatusByUserId;
    QHash<qint64, PresenceStatus> m_finalStatusByUserId; // as last announced
    QSet<qint64> m_userIdsToRefresh;
};
