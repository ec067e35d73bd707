// One installation of a client in which a user is logged in. It outlives connections: a client that comes
// back binds its new connection to the session by the id, which is all that it has to show.
//
// A setter that changes something announces it as a signal of the UserSessionPool. Keep the id of a session,
// not a pointer to it: it may be gone at the next pass of the event loop.
#pragma once

#include "common/GreenTimer.h"
#include "model/health/PingStats.h"
#include "model/sessions/UserIntercomSummary.h"
#include "model/sessions/UserSessionDiagnosticSettings.h"
#include "model/sessions/UserSessionSnapshot.h"
#include "push_notification_sender/PushDeliveryContext.h"
#include "server/sessions/UserSessionExpirer.h"

class Engine;
class TcpConnection;
class TcpConnectionPool;
class UserSessionPool;
struct TarnelServerConfig;

class UserSession : public QObject
{
public:
    // Closes its connections, after what has been sent to them.
    ~UserSession() override;

    qint64 userId() const { return m_userId; }
    const Secret<QByteArray>& userSessionId() const { return m_userSessionId; }
    const QByteArray& userSessionIdHash() const { return m_userSessionIdHash; }
    qint64 createdUtcMillis() const { return m_createdUtcMillis; }
    ClientType clientType() const { return m_properties.m_clientType; }
    UserSessionExpirer* expirer() { return &m_expirer; }

    // The one bound last, through which the session is addressed. Nullptr if it has none.
    TcpConnection* connection() const;

    // A browser hears of events over a connection of another kind. Until it is destroyed the session is in
    // use.
    void addWebSocket(const QObject* webSocket);
    int webSocketCount() const { return m_webSocketCount; }
    bool isInUse() const { return m_webSocketCount > 0 || connection(); }

    // Both delete its saved form at once, and may throw. The session itself goes when control returns to the
    // event loop, whatever becomes of that write.
    void end();

    // For a change of the account: so long after its commit, and not at all if that fails.
    void endAfter(int delayMs);

    // After either of them. Such a session is served to its end, but takes no new login or connection: it
    // would hang up on them at once.
    bool isEnding() const { return m_isEnding; }

    // A phone that can be reached by push notifications keeps its session without a connection.
    bool isMobileWithDeviceToken() const;

    // What push notifications need. It is saved with the session.
    const UserSessionSnapshotProperties& properties() const { return m_properties; }
    bool isUseProductionAPNs() const { return m_properties.m_isUseProductionAPNs; }
    const QString& clientDeviceToken() const { return m_properties.m_clientDeviceToken; }
    void setClientDeviceToken(const QString& token);
    const QString& voIpDeviceToken() const; // Android has one token for both
    void setVoIpDeviceToken(const QString& token);
    const Secret<QByteArray>& pushNotificationEncryptionKey() const;
    void setPushNotificationEncryptionKey(const QByteArray& key);
    const UserPushNotificationOptions& userPushNotificationOptions() const;
    void setUserPushNotificationOptions(const UserPushNotificationOptions& options);
    PushDeliveryContext pushDeliveryContext() const;
    PushDevice pushDevice() const; // may be asked when the session has gone

    bool isIdleState() const { return m_isIdleState; }
    void setIdleState(bool isIdle);

    const UserIntercomSummary& userIntercomSummary() const { return m_userIntercomSummary; }
    void setUserIntercomSummary(const UserIntercomSummary& summary);
    void clearUserIntercomSummary();

    const UserSessionDiagnosticSettings& userSessionDiagnosticSettings() const
    {
        return m_diagnosticSettings;
    }
    void setUserSessionDiagnosticSettings(const UserSessionDiagnosticSettings& settings);

    PingStats& pingStats() { return m_pingStats; }

    // Empty during the pass of the event loop that creates the session; then a new one every hour.
    const Secret<QByteArray>& udpCryptKey() const { return m_udpCryptKey; }

private:
    friend class UserSessionPool;

    // The same for all sessions of a pool.
    struct Needs
    {
        const TarnelServerConfig* m_config;
        const Engine* m_engine;
        const TcpConnectionPool* m_connections;
        UserSessionPool* m_pool;
    };

    UserSession(qint64 userId, const QByteArray& userSessionId,
                const UserSessionSnapshotProperties& properties, const Needs& needs);

    template<class Field, class Value>
    void change(Field& field, const Value& value, void (UserSessionPool::*signal)(UserSession*));
    void regenerateUdpCryptKey();
    void onLastTcpConnectionForThisSessionIsAboutToBeDestroyed();

    const Needs& m_needs;
    const qint64 m_userId;
    const Secret<QByteArray> m_userSessionId;
    const QByteArray m_userSessionIdHash;
    const qint64 m_createdUtcMillis;
    UserSessionSnapshotProperties m_properties;

    bool m_isEnding = false;
    bool m_isIdleState = false;
    int m_webSocketCount = 0;
    UserIntercomSummary m_userIntercomSummary;
    UserSessionDiagnosticSettings m_diagnosticSettings;
    PingStats m_pingStats;
    Secret<QByteArray> m_udpCryptKey;

    UserSessionExpirer m_expirer;
    GreenTimer m_udpCryptKeyTimer;
};
