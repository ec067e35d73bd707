// In which rooms a session listens, talks, watches and shows its camera, and the pictures of that camera.
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Presence.h"
#include "client_server_protocol/messages/Video.h"
#include "engine/Engine.h"
#include "engine/permissions/IntercomPermissionUtil.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "network_message_processor/handlers/WithinFrame.h"
#include "server/TarnelServer.h"
#include "server/media/CameraVideoRelay.h"
#include "server/presence/IntercomSummaryManager.h"
#include "server/sessions/ConnectionSelector.h"
#include "server/sessions/UserSession.h"

#include <QDateTime>

namespace handlers {
namespace {

// Takes in what a session declares about its audio and camera, tells a user the summaries of those
// he shares rooms with, and passes camera pictures on. A declared summary is cut down first to the
// requester's own rooms and then to what he is permitted, and only that result is put on his
// session. Frames and their confirmations go to the camera relay together with the requester's
// session, while a snapshot is sent straight to connections. A request whose session can no longer
// be found still gets its normal response, without any effect.
SetUserIntercomSummaryResponse setSummary(const SetUserIntercomSummaryRequest& request,
                                          const RequestContext& context)
{
    if (UserSession* session = context.findRequesterSession()) {
        // The rights are looked up only in his own rooms, however many the request names.
        const FlatSet<qint64> own =
            context.engine()->userToRoomRelationEngine()->roomIdsByUserId(context.userId());
        // Each of the four sets is intersected by itself. With own rooms {1, 2, 3} and a request
        // to listen in {2, 9}, listening keeps {2}, and room 9 is dropped without an error.
        const auto wanted = UserIntercomSummary::of(
            context.userId(), own.intersected(request.listenInRoomIds()),
            own.intersected(request.talkToRoomIds()), own.intersected(request.watchVideoInRoomIds()),
            own.intersected(request.streamVideoToRoomIds()));
        session->setUserIntercomSummary(
            IntercomPermissionUtil::removeNonGrantedIntercomSummary(context.engine(), wanted));
    }
    return SetUserIntercomSummaryResponse(request.requestId());
}

// Each may name all rooms of its user, four times.
qsizetype sizeOf(const UserIntercomSummary& summary)
{
    constexpr qsizetype SizeWithoutRooms = 64;
    const qsizetype idCount =
        summary.m_roomIdsToReceiveAudioFrom.size() + summary.m_roomIdsToStreamAudioTo.size()
        + summary.m_roomIdsToReceiveCameraFrom.size() + summary.m_roomIdsToStreamCameraTo.size();
    // An estimate for the budget: a summary with 10 rooms in each of its four sets counts 64 + 40
    // * 8 = 384 bytes.
    return SizeWithoutRooms + idCount * qsizetype(sizeof(qint64));
}

// Collects summaries until the budget refuses one. The context comes by value, so the coroutine
// keeps its own copy; the budget is only pointed to and must outlive the work.
LongWork<UserIntercomSummariesResponse> summariesWithin(AnswerBudget* budget, qint32 requestId,
                                                        RequestContext context)
{
    QList<UserIntercomSummary> ofUsers;
    for (const qint64 userId :
         context.engine()->userToRoomRelationEngine()->userIdsByMutualRooms(context.userId())) {
        const UserIntercomSummary summary =
            context.server()->intercomSummaryManager()->userIntercomSummaryByUserId(userId);
        // A summary too big even for an empty budget is left out alone. Without this check it
        // would fail at take() and end the list for the users after it.
        if (budget->canNeverHold(sizeOf(summary)))
            continue;
        // The budget is used up, so the answer carries the users gathered so far and gives no sign
        // that others are missing.
        if (!budget->take(sizeOf(summary)))
            break;
        ofUsers.append(summary);
    }
    co_return UserIntercomSummariesResponse(requestId, ofUsers);
}

// The lambda captures request and context by copy, so it does not depend on this function's
// parameters when it is called.
Reading<UserIntercomSummariesResponse> summaries(UserIntercomSummariesRequest request, RequestContext context)
{
    return withinFrame<UserIntercomSummariesResponse>(
        context, [=](AnswerBudget* budget) { return summariesWithin(budget, request.requestId(), context); });
}

void relaySnapshot(const CameraSnapshotBroadcast& broadcast, const RequestContext& context)
{
    // The broadcast is passed on unchanged with the user id written in it, so that id must be the
    // requester's. On a mismatch only the sender hears of it, by an error event.
    if (broadcast.userId() != context.userId())
        return context.sendToRequester(ServerErrorEvent("session->userId() != broadcast.userId()"));
    context.server()->connectionSelector()->connectionsByMutualRooms(context.userId()).sendToAll(broadcast);
}

TransmitVideoFrameResponse relayFrame(const TransmitVideoFrameRequest& request, const RequestContext& context)
{
    if (const UserSession* session = context.findRequesterSession())
        context.server()->cameraVideoRelay()->relay(session, request.videoFrame());
    return TransmitVideoFrameResponse(request.requestId());
}

// Works like relayFrame, but the response also carries the server's clock in milliseconds since
// the epoch, read after the frame was handed to the relay.
TransmitSvcVideoFrameResponse relayScalableFrame(const TransmitSvcVideoFrameRequest& request,
                                                 const RequestContext& context)
{
    if (const UserSession* session = context.findRequesterSession())
        context.server()->cameraVideoRelay()->relay(session, request.svcVideoFrame());
    return TransmitSvcVideoFrameResponse(request.requestId(), QDateTime::currentMSecsSinceEpoch());
}

// A command has no response, so a confirmation without a session is simply dropped.
void confirmFrame(const SvcVideoFrameEventConfirmationCommand& command, const RequestContext& context)
{
    if (const UserSession* session = context.findRequesterSession())
        context.server()->cameraVideoRelay()->onVideoFrameConfirmation(session, command);
}

} // namespace

// The rows share one gate, so the limits by room and by user stand in the handlers above and have
// to be kept there.
HandlerRows intercomRows()
{
    // clang-format off
    return {
        on(gate::always, setSummary),
        on(gate::always, summaries),
        on(gate::always, relaySnapshot),
        on(gate::always, relayFrame),
        on(gate::always, relayScalableFrame),
        on(gate::always, confirmFrame),
    };
    // clang-format on
}

} // namespace handlers
