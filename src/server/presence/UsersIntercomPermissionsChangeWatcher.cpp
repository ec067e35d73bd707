/*
 * Checks the intercom of sessions again when something changes on which the right to it rests.
 * Each engine event is narrowed down to the sessions concerned, and to one room where the event
 * names one. IntercomPermissionUtil works out what remains of a summary, and the session's setter
 * announces it only if it differs. Lost writes take a path of their own, on which every session is
 * checked and a failed check clears its intercom.
 */
#include "server/presence/UsersIntercomPermissionsChangeWatcher.h"

#include "common/CommitQueue.h"
#include "engine/DatabaseFailure.h"
#include "engine/EngineEvents.h"
#include "engine/permissions/IntercomPermissionUtil.h"
#include "server/sessions/UserSessionPool.h"

namespace {

// The tuple makes two sets of permissions comparable by these five fields alone. An intercom
// permission that is missing here could change without the sessions being checked.
auto intercomStates(const RoomPermissions& permissions)
{
    return std::tuple(permissions.m_canUseIntercom, permissions.m_canIntercomListen,
                      permissions.m_canIntercomTalk, permissions.m_canIntercomWatchVideo,
                      permissions.m_canIntercomStreamVideo);
}

// Public and private rooms have basic permissions of their own, and a difference in either makes
// the pairs unequal.
auto basicIntercomStates(const ServerProperty& property)
{
    return std::pair(intercomStates(property.toBasicPublicRoomPermissions()),
                     intercomStates(property.toBasicPrivateRoomPermissions()));
}

} // namespace

UsersIntercomPermissionsChangeWatcher::UsersIntercomPermissionsChangeWatcher(const Engine* engine,
                                                                             const UserSessionPool* sessions,
                                                                             QObject* parent)
    : QObject(parent),
      m_engine(engine),
      m_sessions(sessions)
{
    connect(engine, &Engine::engineEvent, this, &UsersIntercomPermissionsChangeWatcher::onEngineEvent);
    connect(engine->commitQueue(), &CommitQueue::writesLost, this,
            &UsersIntercomPermissionsChangeWatcher::onWritesLost);
}

// Among the lost writes may have been a membership or a right on which somebody's intercom rests. Where that
// cannot be checked it is switched off.
void UsersIntercomPermissionsChangeWatcher::onWritesLost()
{
    for (UserSession* session : m_sessions->allUserSessions()) {
        bool isChecked = false;
        // Caught for each session, so that a failure costs this one its intercom and the loop goes
        // on to the next. The flag is set last and stays false if the check throws.
        catchDatabaseFailure(m_engine, [&] {
            removeNonGrantedIntercomSummaries({session});
            isChecked = true;
        });
        // The setter assigns before it emits, so the summary is empty even if a listener then
        // fails at the database.
        if (!isChecked)
            catchDatabaseFailure(m_engine, [&] { session->clearUserIntercomSummary(); });
    }
}

void UsersIntercomPermissionsChangeWatcher::onEngineEvent(const EngineEvent& event)
{
    // Looks at the one room only and spares the check of the session's other rooms.
    const auto checkRoom = [&](const QList<UserSession*>& sessions, qint64 roomId) {
        for (UserSession* session : sessions) {
            session->setUserIntercomSummary(IntercomPermissionUtil::removeRoomUnlessGranted(
                m_engine, session->userIntercomSummary(), roomId));
        }
    };
    const auto checkMembership = [&](const auto& e) {
        checkRoom(m_sessions->userSessionsByUserId(e.userId()), e.roomId());
    };
    visit(
        event, [&](const UserToRoomRelationCreatedEngineEvent& e) { checkMembership(e); },
        [&](const UserToRoomRelationUpdatedEngineEvent& e) { checkMembership(e); },
        [&](const UserToRoomRelationDeletedEngineEvent& e) { checkMembership(e); },
        [&](const RoomUpdatedEngineEvent& e) {
            // The permissions of a room concern whoever is in it, so the sessions are found by
            // room and not by user.
            checkRoom(m_sessions->userSessionsByRoomIds({e.roomId()}), e.roomId());
        },
        [&](const UserUpdatedEngineEvent& e) {
            // Other changes of a user, such as his name, cost no check. A change of the admin role
            // may touch all his rooms, so his whole summary is checked.
            if (e.user().m_isAdmin != e.oldUser().m_isAdmin)
                removeNonGrantedIntercomSummaries(m_sessions->userSessionsByUserId(e.user().m_userId));
        },
        [&](const ServerPropertyChangedEngineEvent& e) {
            // This check goes over every session, so it is made only if a basic intercom
            // permission differs.
            if (basicIntercomStates(e.serverProperty()) != basicIntercomStates(e.oldServerProperty()))
                removeNonGrantedIntercomSummaries(m_sessions->allUserSessions());
        });
}

void UsersIntercomPermissionsChangeWatcher::removeNonGrantedIntercomSummaries(
    const QList<UserSession*>& sessions)
{
    for (UserSession* session : sessions) {
        session->setUserIntercomSummary(IntercomPermissionUtil::removeNonGrantedIntercomSummary(
            m_engine, session->userIntercomSummary()));
    }
}
