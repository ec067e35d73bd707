/*
 * Holds the state of one login and announces its changes through the signals of the pool. Nearly
 * all setters go through change(), which stays silent if the value is the same. A session ends
 * through end(), or through endAfter(), whose timer calls end(); the deletion itself is left to
 * the commit queue and the event loop. The destructor then takes the session out of the pool and
 * deletes its connections.
 */
#include "server/sessions/UserSession.h"

#include "common/CommitQueue.h"
#include "engine/DatabaseFailure.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "network/AesCrypt.h"
#include "network/TcpConnectionPool.h"
#include "server/TarnelServerConfig.h"
#include "server/sessions/UserSessionPool.h"

#include <QDateTime>
#include <QPointer>
#include <QScopeGuard>
#include <QTimer>

namespace {

// The user id stays in it, so a cleared summary equals that of a new session, and clearing twice
// announces nothing the second time.
UserIntercomSummary emptyIntercomSummary(qint64 userId)
{
    const FlatSet<qint64> noRooms;
    return UserIntercomSummary::of(userId, noRooms, noRooms, noRooms, noRooms);
}

} // namespace

// The session keeps a reference to the needs and not a copy, so they must outlive it; the
// destructor still uses them. The id never changes, so its hash is worked out once, here.
UserSession::UserSession(qint64 userId, const QByteArray& userSessionId,
                         const UserSessionSnapshotProperties& properties, const Needs& needs)
    : m_needs(needs),
      m_userId(userId),
      m_userSessionId(userSessionId),
      m_userSessionIdHash(client_server_protocol::NetworkMessage::userSessionIdHash(userSessionId)),
      m_createdUtcMillis(QDateTime::currentMSecsSinceEpoch()),
      m_properties(properties),
      m_userIntercomSummary(emptyIntercomSummary(userId)),
      m_expirer(this, *needs.m_config)
{
    // Not at once: the login has yet to bind the connection to which the key is sent.
    QTimer::singleShot(0, this, &UserSession::regenerateUdpCryptKey);
    connect(&m_udpCryptKeyTimer, &GreenTimer::timeout, this, &UserSession::regenerateUdpCryptKey);
    m_udpCryptKeyTimer.start(needs.m_config->m_delays.udpCryptKeyMs);

    qDebug().nospace() << "UserSession created (userId: " << userId << ")";
}

UserSession::~UserSession()
{
    // Leaves the pool first, so that whatever the end of the connections sets off no longer finds
    // this session there.
    m_needs.m_pool->removeUserSession(this);
    qDeleteAll(m_needs.m_connections->connectionsByUserSessionId(m_userSessionId));

    QString userName;
    // The name is for the log only. A failure leaves it empty and must be caught, since an
    // exception that leaves a destructor ends the program.
    catchDatabaseFailure(m_needs.m_engine, [&] {
        userName = m_needs.m_engine->userEngine()->findUserByUserId(m_userId).m_userName;
    });
    qDebug().noquote().nospace() << "UserSession destroyed for user \"" << userName << "\" ("
                                 << clientType().name() << ")";
}

TcpConnection* UserSession::connection() const
{
    return m_needs.m_connections->connectionsByUserSessionId(m_userSessionId).value(0);
}

void UserSession::addWebSocket(const QObject* webSocket)
{
    ++m_webSocketCount;
    // With the session as context, Qt drops this connection if the session goes first, and the
    // counter is not touched afterwards. Add each socket once: added twice it would count as two
    // until it is destroyed.
    connect(webSocket, &QObject::destroyed, this, [this] { --m_webSocketCount; });
}

void UserSession::end()
{
    // Not before the commit of the write below: the answers that wait for it would find their connection
    // gone.
    const auto evenIfThatThrows =
        qScopeGuard([this] { m_needs.m_engine->commitQueue()->inOrder(this, [this] { deleteLater(); }); });
    // Only the first call emits. After endAfter() the flag is set already, so the call from its
    // timer just queues the deletion. The guard above runs when this scope is left, even by an
    // exception, and thus after the listeners have made their writes. If end() is called twice,
    // deleteLater() may be too, which Qt allows.
    if (!std::exchange(m_isEnding, true))
        emit m_needs.m_pool->userSessionEndScheduled(this);
}

void UserSession::endAfter(int delayMs)
{
    // Even if it is ending already: the change that said so may have been lost while this one is stored.
    const bool wasEnding = std::exchange(m_isEnding, true);
    const auto startTimer = [this, delayMs] {
        // Set again because an earlier call may have reset it. Say two calls follow each other and
        // the first change is lost: its handler, which saw false, sets the flag back to false, and
        // the commit of the second has to restore it.
        m_isEnding = true;
        QTimer::singleShot(delayMs, this, &UserSession::end);
    };
    // Only the call that set the flag takes it back. A session that was ending before goes on
    // ending even if this change is lost.
    m_needs.m_engine->commitQueue()->afterCommit(this, startTimer, /*ifLost=*/[this, wasEnding] {
        if (!wasEnding)
            m_isEnding = false;
    });
    // Unlike in end(), this is emitted at each call: if an earlier change was lost, so was its
    // deletion of the saved form, and this one has to bring its own.
    emit m_needs.m_pool->userSessionEndScheduled(this);
}

bool UserSession::isMobileWithDeviceToken() const
{
    return clientType().isMobile() && !clientDeviceToken().isEmpty();
}

// Assigns before it emits, so listeners read the new value from the session, and the value stays
// even if one of them throws. A listener that sets the same value again gets no second signal,
// which keeps such calls from going round in circles.
template<class Field, class Value>
void UserSession::change(Field& field, const Value& value, void (UserSessionPool::*signal)(UserSession*))
{
    if (field == value)
        return;
    field = value;
    (m_needs.m_pool->*signal)(this);
}

void UserSession::setClientDeviceToken(const QString& token)
{
    change(m_properties.m_clientDeviceToken, token, &UserSessionPool::userSessionPropertiesChanged);
}

const QString& UserSession::voIpDeviceToken() const
{
    return clientType() == ClientType::Android ? clientDeviceToken() : m_properties.m_voIpDeviceToken;
}

void UserSession::setVoIpDeviceToken(const QString& token)
{
    change(m_properties.m_voIpDeviceToken, token, &UserSessionPool::userSessionPropertiesChanged);
}

const Secret<QByteArray>& UserSession::pushNotificationEncryptionKey() const
{
    return m_properties.m_pushNotificationEncryptionKey;
}

void UserSession::setPushNotificationEncryptionKey(const QByteArray& key)
{
    change(m_properties.m_pushNotificationEncryptionKey, key, &UserSessionPool::userSessionPropertiesChanged);
}

const UserPushNotificationOptions& UserSession::userPushNotificationOptions() const
{
    return m_properties.m_userPushNotificationOptions;
}

void UserSession::setUserPushNotificationOptions(const UserPushNotificationOptions& options)
{
    // Announced even if they are the same, which saves the session with the time of this access.
    m_properties.m_userPushNotificationOptions = options;
    emit m_needs.m_pool->userSessionPropertiesChanged(this);
}

PushDeliveryContext UserSession::pushDeliveryContext() const
{
    return {.m_serverId = m_needs.m_engine->serverPropertyEngine()->serverId(),
            .m_recipientUserId = m_userId,
            .m_clientType = clientType(),
            .m_clientDeviceToken = clientDeviceToken(),
            .m_voIpDeviceToken = m_properties.m_voIpDeviceToken,
            .m_isUseProductionAPNs = isUseProductionAPNs(),
            .m_encryptionKey = pushNotificationEncryptionKey()};
}

PushDevice UserSession::pushDevice() const
{
    // The tokens and the key are read when the function is called and not when it is made, so a
    // token that changed in between is the one used. The QPointer becomes null with the end of the
    // session, and the caller then gets an empty context.
    return [session = QPointer(this)] {
        return session ? session->pushDeliveryContext() : PushDeliveryContext();
    };
}

void UserSession::setIdleState(bool isIdle)
{
    change(m_isIdleState, isIdle, &UserSessionPool::userSessionIdleStateChanged);
}

void UserSession::setUserIntercomSummary(const UserIntercomSummary& summary)
{
    change(m_userIntercomSummary, summary, &UserSessionPool::userSessionUserIntercomSummaryChanged);
}

void UserSession::clearUserIntercomSummary()
{
    setUserIntercomSummary(emptyIntercomSummary(m_userId));
}

void UserSession::setUserSessionDiagnosticSettings(const UserSessionDiagnosticSettings& settings)
{
    change(m_diagnosticSettings, settings, &UserSessionPool::userSessionDiagnosticSettingsChanged);
}

void UserSession::regenerateUdpCryptKey()
{
    // Called once soon after the construction and then by the timer. The signal of change() is
    // what tells others of the new key.
    change(m_udpCryptKey, AesCrypt::generateCryptKey(), &UserSessionPool::userSessionUdpCryptKeyChanged);
}

void UserSession::onLastTcpConnectionForThisSessionIsAboutToBeDestroyed()
{
    // Caught on its own, so that a failure while this is announced does not keep the steps below
    // from being done.
    catchDatabaseFailure(m_needs.m_engine, [this] { clearUserIntercomSummary(); });
    setUserSessionDiagnosticSettings({});

    // Such a session lives on without a connection, so its ping statistics are emptied before
    // another one is bound. The others end here, and theirs go with them.
    if (isMobileWithDeviceToken()) {
        m_pingStats.clear();
        return;
    }
    qDebug()
        << "The" << clientType().name()
        << "client UserSession will be deleted because the last TcpConnection with the client was destroyed.";
    // The catch only keeps the exception from the caller. The guard in end() has queued the
    // deletion by then, even if the write failed.
    catchDatabaseFailure(m_needs.m_engine, [this] { end(); });
}
