/*
 * Merges the intercom rooms of all of a user's sessions and sends the result to those who share a
 * room with him. Both slots hang on signals of the session pool. A session about to go has its
 * summary cleared, and if that changes anything, the change signal leads to the second slot and so
 * to the broadcast. The merged summary is not kept here but built anew at each call.
 */
#include "server/presence/IntercomSummaryManager.h"

#include "client_server_protocol/messages/Presence.h"
#include "engine/DatabaseFailure.h"
#include "server/sessions/ConnectionSelector.h"
#include "server/sessions/UserSessionPool.h"

IntercomSummaryManager::IntercomSummaryManager(const Engine* engine, const UserSessionPool* sessions,
                                               const ConnectionSelector* select, QObject* parent)
    : QObject(parent),
      m_engine(engine),
      m_sessions(sessions),
      m_select(select)
{
    connect(sessions, &UserSessionPool::userSessionIsAboutToBeDestroyed, this,
            &IntercomSummaryManager::onUserSessionIsAboutToBeDestroyed);
    connect(sessions, &UserSessionPool::userSessionUserIntercomSummaryChanged, this,
            &IntercomSummaryManager::onUserSessionUserIntercomSummaryChanged);
}

// A room counts as soon as one session has it: sessions that listen in {1, 2} and {2, 3} give {1,
// 2, 3}. Without a session the four sets stay empty, and the summary still carries the user id.
UserIntercomSummary IntercomSummaryManager::userIntercomSummaryByUserId(qint64 userId) const
{
    FlatSet<qint64> listening, talking, watching, streaming;
    for (const UserSession* session : m_sessions->userSessionsByUserId(userId)) {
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
    // An emptied summary adds nothing to the union, whether or not the pool still lists the
    // session. The broadcast that this sets off asks the database for the mutual rooms, hence the
    // catch.
    catchDatabaseFailure(m_engine, [&] { session->clearUserIntercomSummary(); });
}

void IntercomSummaryManager::onUserSessionUserIntercomSummaryChanged(UserSession* session)
{
    const qint64 userId = session->userId();
    const client_server_protocol::UserIntercomSummaryChangedEvent event(userIntercomSummaryByUserId(userId));
    m_select->connectionsByMutualRooms(userId).sendToAll(event);
}
