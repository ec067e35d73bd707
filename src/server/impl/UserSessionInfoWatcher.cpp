/*
 * Four signals of the session and connection pools lead to three kinds of event. The handlers keep
 * plain values and send from a zero timer, when the change that raised the signal is over.
 * sendInfoLater() then looks the session up again; sendDeletedEventLater() cannot, and takes along
 * what it needs.
 */
#include "server/impl/UserSessionInfoWatcher.h"

#include "client_server_protocol/messages/Sessions.h"
#include "network/TcpConnectionPool.h"
#include "server/ConnectionSelector.h"
#include "server/TarnelServer.h"
#include "server/UserSessionPool.h"
#include "server/UserSessionUtil.h"

#include <QTimer>

using namespace client_server_protocol;

UserSessionInfoWatcher::UserSessionInfoWatcher(TarnelServer* server) : QObject(server), m_server(server)
{
    const UserSessionPool* sessions = server->userSessionPool();
    connect(sessions, &UserSessionPool::userSessionCreated, this, [this](const UserSession* session) {
        sendInfoLater<UserSessionCreatedEvent>(session->userSessionId());
    });
    connect(server->tcpConnectionPool(), &TcpConnectionPool::userSessionIdSet, this,
            [this](const TcpConnection* connection) {
                sendInfoLater<UserSessionInfoChangedEvent>(connection->userSessionId());
            });
    // The signal comes while the connection still exists, so information gathered right here could
    // still show it.
    connect(sessions, &UserSessionPool::lastConnectionForUserSessionIsAboutToBeDestroyed, this,
            [this](const UserSession* session) {
                sendInfoLater<UserSessionInfoChangedEvent>(session->userSessionId());
            });
    connect(sessions, &UserSessionPool::userSessionIsAboutToBeDestroyed, this,
            &UserSessionInfoWatcher::sendDeletedEventLater);
}

template<class Event>
void UserSessionInfoWatcher::sendInfoLater(const QByteArray& userSessionId)
{
    // Keeps the id and not the pointer. A session that has gone by then is not found and gets no
    // such event; its end is told by sendDeletedEventLater().
    QTimer::singleShot(0, this, [this, userSessionId] {
        const UserSession* session =
            m_server->userSessionPool()->findUserSessionByUserSessionId(userSessionId);
        if (!session)
            return;
        const Event event(UserSessionUtil::toUserSessionInfo(session));
        ConnectionSelector(m_server).connectionsByUserId(session->userId()).sendToAll(event);
    });
}

void UserSessionInfoWatcher::sendDeletedEventLater(const UserSession* session)
{
    // User id and hash are copied now, since the session is about to be destroyed.
    QTimer::singleShot(0, this, [this, userId = session->userId(), hash = session->userSessionIdHash()] {
        ConnectionSelector(m_server).connectionsByUserId(userId).sendToAll(UserSessionDeletedEvent(hash));
    });
}
