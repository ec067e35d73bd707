#include "server/IntercomSummaryManager.h"

#include "client_server_protocol/messages/Presence.h"
#include "server/ConnectionSelector.h"
#include "server/TarnelServer.h"
#include "server/UserSessionPool.h"
#include "server/impl/DatabaseFailure.h"

IntercomSummaryManager::IntercomSummaryManager(TarnelServer* server) : QObject(server), m_server(server)
{
    connect(server->userSessionPool(), &UserSessionPool::userSessionIsAboutToBeDestroyed, this,
            &IntercomSummaryManager::onUserSessionIsAboutToBeDestroyed);
    connect(server->userSessionPool(), &UserSessionPool::userSessionUserIntercomSummaryChanged, this,
            &IntercomSummaryManager::onUserSessionUserIntercomSummaryChanged);
}

UserIntercomSummary IntercomSummaryManager::userIntercomSummaryByUserId(qint64 userId) const
{
    FlatSet<qint64> listening, talking, watching, streaming;
    for (const UserSession* session : m_server->userSessionPool()->userSessionsByUserId(userId)) {
        const UserIntercomSummary& summary = session->userIntercomSummary();
        listening.unite(summary.m_roomIdsToReceiveAudioFrom);
        talking.unite(summary.m_roomIdsToStreamAudioTo);
        watching.unite(summary.m_roomIdsToReceiveCameraFrom);
        streaming.unite(summary.m_roomIdsToStreamCameraTo);
    }
    return UserIntercomSummary::of(userId, listening, talking, watching, streaming);
}

void IntercomSummaryManager::onUserSessionIsAboutToBeDestroyed(UserSession* session)
{
    catchDatabaseFailure(m_server->engine(), [&] { session->clearUserIntercomSummary(); });
}

void IntercomSummaryManager::onUserSessionUserIntercomSummaryChanged(UserSession* session)
{
    const qint64 userId = session->userId();
    const client_server_protocol::UserIntercomSummaryChangedEvent event(userIntercomSummaryByUserId(userId));
    ConnectionSelector(m_server).connectionsByMutualRooms(userId).sendToAll(event);
}
