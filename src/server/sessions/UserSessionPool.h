// Owns all sessions, finds them, and announces what happens to any of them.
//
//     UserSessionSnapshotProperties properties;
//     properties.m_clientType = ClientType::Android;
//     UserSession* session = pool->createUserSession(userId, generateUserSessionId(), properties);
//     connection->setUserSessionId(session->userSessionId());
#pragma once

#include "server/sessions/UserSession.h"

#include <QHash>

class UserSessionPool : public QObject
{
    Q_OBJECT

public:
    // Of one user and one client type. Those in use are not counted: each has a connection, and these cannot
    // pile up.
    static constexpr int MaxUnusedSessions = 1000;

    UserSessionPool(const TarnelServerConfig* config, const Engine* engine,
                    const TcpConnectionPool* connections);

    // The sessions that are left go without a signal.
    ~UserSessionPool() override;

    // The id must be neither empty nor in use. If the session cannot be saved this throws, and there is none.
    UserSession* createUserSession(qint64 userId, const QByteArray& userSessionId,
                                   const UserSessionSnapshotProperties& properties);

    // For a user who has just logged in with such a client. If he has too many sessions of the kind, the one
    // that has been unused for the longest time ends.
    void limitUnusedSessions(qint64 userId, ClientType clientType);

    // Nullptr if there is none, as for the empty id of a connection that has not logged in.
    UserSession* findUserSessionByUserSessionId(const QByteArray& userSessionId) const;
    UserSession* findUserSessionByUserSessionIdHash(const QByteArray& userSessionIdHash) const;

    int userSessionCount() const { return int(m_sessionByUserSessionId.size()); }
    QList<UserSession*> allUserSessions() const { return m_sessionByUserSessionId.values(); }
    QList<UserSession*> userSessionsByClientType(ClientType clientType) const;

    // Room by room and user by user; of one user the newest first. None is listed twice.
    QList<UserSession*> userSessionsByUserId(qint64 userId) const { return m_sessionsByUserId.value(userId); }
    QList<UserSession*> userSessionsByUserIds(const FlatSet<qint64>& userIds) const;
    QList<UserSession*> userSessionsByRoomIds(const FlatSet<qint64>& roomIds) const;

    // The members of a room, unless most of them have no session: then only the others. Of a hundred thousand
    // members a few hundred may be there, and each message is only for them.
    FlatSet<qint64> memberIdsToAsk(qint64 roomId) const;

signals:
    void userSessionCreated(UserSession* session);

    // By end or endAfter.
    void userSessionEndScheduled(UserSession* session);

    // What is about to go can still be found. Both come from a destructor: a receiver must not throw.
    void userSessionIsAboutToBeDestroyed(UserSession* session);
    void lastConnectionForUserSessionIsAboutToBeDestroyed(UserSession* session);

    void userSessionIdleStateChanged(UserSession* session);
    void userSessionUserIntercomSummaryChanged(UserSession* session);
    void userSessionDiagnosticSettingsChanged(UserSession* session);
    void userSessionUdpCryptKeyChanged(UserSession* session);

    // A device token, the push key or the push options.
    void userSessionPropertiesChanged(UserSession* session);

private:
    friend class UserSession;
    void removeUserSession(UserSession* session);
    void onConnectionIsAboutToBeDestroyed(TcpConnection* connection);

    // Then it is quicker to go through all who have a session than through those who are asked for.
    bool areMostAbsent(qsizetype userCount) const;
    FlatSet<qint64> presentUserIds(const std::function<bool(qint64 userId)>& isWanted) const;

    const UserSession::Needs m_needs;
    QHash<QByteArray, UserSession*> m_sessionByUserSessionId;
    QHash<QByteArray, UserSession*> m_sessionByUserSessionIdHash;
    QHash<qint64, QList<UserSession*>> m_sessionsByUserId;
};
