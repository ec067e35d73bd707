#include "server/sessions/UserSessionInfoWatcher.h"

#include "client_server_protocol/messages/Sessions.h"
#include "network/TcpConnectionPool.h"
#include "server/sessions/ConnectionSelector.h"
#include "server/sessions/UserSessionPool.h"
#include "server/sessions/UserSessionUtil.h"

#include <QTimer>

using namespace client_server_protocol;

UserSessionInfoWatcher::UserSessionInfoWatcher(const UserSessionPool* sessions,
                                               const TcpConnectionPool* connections,
                                               const ConnectionSelector* select, QObject* parent)
    : QObject(parent),
      m_sessions(sessions),
      m_select(select)
{
    connect(sessions, &UserSessionPool::userSessionCreated, this, [this](const UserSession* session) {
        sendInfoLater<UserSessionCreatedEvent>(session->userSessionId());
    });
    connect(connections, &TcpConnectionPool::userSessionIdSet, this, [this](const TcpConnection* connection) {
        sendInfoLater<UserSessionInfoChangedEvent>(connection->userSessionId());
    });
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
    QTimer::singleShot(0, this, [this, userSessionId] {
        const UserSession* session = m_sessions->findUserSessionByUserSessionId(userSessionId);
        if (!session)
            return;
        const Event event(UserSessionUtil::toUserSessionInfo(session));
        m_select->connectionsByUserId(session->userId()).sendToAll(event);
    });
}

void UserSessionInfoWatcher::sendDeletedEventLater(const UserSession* session)
{
    QTimer::singleShot(0, this, [this, userId = session->userId(), hash = session->userSessionIdHash()] {
        m_select->connectionsByUserId(userId).sendToAll(UserSessionDeletedEvent(hash));
    });
}
