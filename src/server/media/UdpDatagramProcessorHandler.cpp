/*
 * Tells the UDP relay of sessions and of the role that a user with a session has in his rooms.
 * Session signals are passed on as they come. Engine events say where to look again, from one user
 * in one room up to everybody, and the role itself is read from the engine at that moment. If a
 * read throws, a timer later sends the rooms of everybody anew.
 */
#include "server/media/UdpDatagramProcessorHandler.h"

#include "common/CommitQueue.h"
#include "engine/DatabaseFailure.h"
#include "engine/EngineEvents.h"
#include "engine/permissions/RealTimeRules.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "network/udp/UdpDatagramProcessor.h"
#include "server/sessions/UserSessionPool.h"
#include "tasks/LongWorkScheduler.h"

#include <QPointer>
#include <QScopeGuard>
#include <QSet>

namespace {

constexpr int RenewalRetryMs = 1000;

// A right takes microseconds to find out. Whoever is in more rooms is heard in the others a moment later.
constexpr qsizetype MaxRoomsAtOnce = 1000;

// Compared as a pair, so that a change of some other server property does not send everybody's
// rooms again.
auto basicRoomPermissions(const ServerProperty& property)
{
    return std::pair(property.toBasicPublicRoomPermissions(), property.toBasicPrivateRoomPermissions());
}

} // namespace

UdpDatagramProcessorHandler::UdpDatagramProcessorHandler(UdpDatagramProcessor* relay,
                                                         const UserSessionPool* sessions, Engine* engine,
                                                         QObject* parent)
    : QObject(parent),
      m_relay(relay),
      m_sessions(sessions),
      m_engine(engine)
{
    using Pool = UserSessionPool;
    connect(sessions, &Pool::userSessionCreated, this, &UdpDatagramProcessorHandler::onUserSessionCreated);
    connect(sessions, &Pool::userSessionIsAboutToBeDestroyed, this, [relay](const UserSession* session) {
        relay->onUserSessionIsAboutToBeDestroyed(session->userSessionId());
    });
    connect(sessions, &Pool::userSessionUserIntercomSummaryChanged, this,
            [relay](const UserSession* session) {
                relay->onUserSessionUserIntercomSummaryChanged(session->userSessionId(),
                                                               session->userIntercomSummary());
            });
    connect(sessions, &Pool::userSessionDiagnosticSettingsChanged, this, [relay](const UserSession* session) {
        relay->onUserSessionIsVoiceEchoEnabledChanged(
            session->userSessionId(), session->userSessionDiagnosticSettings().m_isVoiceEchoEnabled);
    });
    connect(sessions, &Pool::userSessionUdpCryptKeyChanged, this, [relay](const UserSession* session) {
        relay->onUserSessionUdpCryptKeyChanged(session->userSessionId(), session->udpCryptKey());
    });

    // The inner call has set the timer by the time an exception reaches the outer one, so a
    // renewal that fails is tried again after RenewalRetryMs.
    const auto renew = [this] {
        catchDatabaseFailure(m_engine, [this] { readOrRenewLater([this] { sendRoomsOfEverybody(); }); });
    };
    m_renewalTimer.setSingleShot(true);
    connect(&m_renewalTimer, &GreenTimer::timeout, this, renew);
    // Roles sent before may rest on writes that are now lost.
    connect(engine->commitQueue(), &CommitQueue::writesLost, this, renew);
    connect(engine, &Engine::engineEvent, this,
            [this](const EngineEvent& event) { readOrRenewLater([&] { onEngineEvent(event); }); });
}

// A database that cannot be read must not leave the relay behind for good. The exception passes: SQLite may
// have dropped the very write of which we are hearing.
template<class Read>
void UdpDatagramProcessorHandler::readOrRenewLater(const Read& read)
{
    auto unlessRead = qScopeGuard([this] {
        // A timer that runs is left alone, or failures in quick succession would put the renewal
        // off again and again.
        if (!m_renewalTimer.isActive())
            m_renewalTimer.start(RenewalRetryMs);
    });
    read();
    unlessRead.dismiss();
}

void UdpDatagramProcessorHandler::onUserSessionCreated(const UserSession* session)
{
    m_relay->onUserSessionCreated(session->userId(), session->userSessionId(), session->userSessionIdHash());
    // Room changes are not passed on for a user without a session, so his first one needs all his
    // rooms. A further session finds them already sent.
    if (m_sessions->userSessionsByUserId(session->userId()).size() == 1)
        readOrRenewLater([&] { sendRoomsOf(session->userId()); });
}

void UdpDatagramProcessorHandler::onEngineEvent(const EngineEvent& event)
{
    visit(
        event, [&](const UserToRoomRelationCreatedEngineEvent& e) { sendRoom(e.userId(), e.roomId()); },
        [&](const UserToRoomRelationUpdatedEngineEvent& e) { sendRoom(e.userId(), e.roomId()); },
        [&](const UserToRoomRelationDeletedEngineEvent& e) { sendRoom(e.userId(), e.roomId()); },
        [&](const RoomCreatedEngineEvent& e) { sendRoomToMembers(e.roomId()); },
        [&](const RoomUpdatedEngineEvent& e) { sendRoomToMembers(e.roomId()); },
        [&](const UserUpdatedEngineEvent& e) {
            // Other changes of a user send nothing. sendRoomsOf does not ask for a session, so
            // that is done here.
            const User &user = e.user(), &old = e.oldUser();
            if ((user.m_status != old.m_status || user.m_isAdmin != old.m_isAdmin)
                && hasSession(user.m_userId))
                sendRoomsOf(user.m_userId);
        },
        [&](const ServerPropertyChangedEngineEvent& e) {
            if (basicRoomPermissions(e.serverProperty()) != basicRoomPermissions(e.oldServerProperty()))
                sendRoomsOfEverybody();
        });
}

void UdpDatagramProcessorHandler::sendRoomsOfEverybody()
{
    QSet<qint64> userIds;
    for (const UserSession* session : m_sessions->allUserSessions())
        userIds.insert(session->userId());
    for (const qint64 userId : userIds)
        sendRoomsOf(userId);
}

void UdpDatagramProcessorHandler::sendRoomsOf(qint64 userId)
{
    const QList<qint64> roomIds = m_engine->userToRoomRelationEngine()->roomIdsByUserId(userId).toList();
    UserAudioRooms rooms;
    // Of 2,500 rooms, 1,000 go to the relay at once and 1,500 follow one by one.
    for (const qint64 roomId : roomIds.first(std::min(roomIds.size(), MaxRoomsAtOnce)))
        rooms.setRole(roomId, roleOf(userId, roomId));
    m_relay->onUserRoomsChanged(userId, rooms);
    if (roomIds.size() > MaxRoomsAtOnce) {
        // The work may be due to resume after the handler is gone, which the QPointer can tell and
        // a bare pointer could not.
        const auto isThere = [handler = QPointer(this)] { return !handler.isNull(); };
        m_engine->longWork()->start(sendOneByOne(userId, roomIds.sliced(MaxRoomsAtOnce)),
                                    {.m_pace = LongWorkRun::Pace::Reading, .m_mayGoOn = isThere});
    }
}

// The ids come by value, since a reference could dangle once the coroutine is suspended and its
// caller returns.
LongWork<> UdpDatagramProcessorHandler::sendOneByOne(qint64 userId, QList<qint64> roomIds)
{
    for (const qint64 roomId : std::as_const(roomIds)) {
        // A guard for each room, as the caller's may have ended long ago. sendRoom reads the role
        // and asks for a session again, so a change or logout in the meantime is heeded.
        readOrRenewLater([&] { sendRoom(userId, roomId); });
        co_await giveWay();
    }
}

void UdpDatagramProcessorHandler::sendRoomToMembers(qint64 roomId)
{
    for (const qint64 userId : m_engine->userToRoomRelationEngine()->userIdsByRoomId(roomId))
        sendRoom(userId, roomId);
}

void UdpDatagramProcessorHandler::sendRoom(qint64 userId, qint64 roomId)
{
    // Asks for the session first, which spares reading the role of members who have none.
    if (hasSession(userId))
        m_relay->onUserRoomChanged(userId, roomId, roleOf(userId, roomId));
}

bool UdpDatagramProcessorHandler::hasSession(qint64 userId) const
{
    return !m_sessions->userSessionsByUserId(userId).isEmpty();
}

AudioRole UdpDatagramProcessorHandler::roleOf(qint64 userId, qint64 roomId) const
{
    const Asker user(userId, m_engine);
    // Whoever may talk is a Speaker; membership is asked about just for the rest, to tell a silent
    // member from an outsider.
    if (mayIntercomTalk(user, roomId).isGranted())
        return AudioRole::Speaker;
    return user.isMemberOf(roomId) ? AudioRole::SilentMember : AudioRole::Outsider;
}
