// The requests whose senders expect a refusal as the response. For all others they expect a ServerErrorEvent,
// so the list cannot grow without the clients.
#include "client_server_protocol/messages/All.h"

namespace client_server_protocol {

std::unique_ptr<Response> NetworkMessage::createErrorResponse(const Request& request,
                                                              const ResponseError& error)
{
    // clang-format off
#define ANSWER(Name)                                                                                         \
    case NetworkMessageType::Name##Request:                                                                  \
        return std::unique_ptr<Response>(new Name##Response(request.requestId(), error));

    switch (request.type().value()) {
    ANSWER(AcceptInvite)
    ANSWER(AddUserToPublicRoom)
    ANSWER(AddUserToPublicRooms)
    ANSWER(CreatePrivateRoom)
    ANSWER(CreatePublicRoom)
    ANSWER(CreateTextMessage)
    ANSWER(DeclineInvite)
    ANSWER(DeleteAttachment)
    ANSWER(DeleteRoom)
    ANSWER(DeleteServerCrashReports)
    ANSWER(DeleteTextMessage)
    ANSWER(DeleteUserSession)
    ANSWER(EndCall)
    ANSWER(Handshake)
    ANSWER(InitConnection)
    ANSWER(Login)
    ANSWER(Logout)
    ANSWER(RemoveUserFromPublicRoom)
    ANSWER(RenameAttachment)
    ANSWER(RenamePublicRoom)
    ANSWER(SendInvite)
    ANSWER(SendNudge)
    ANSWER(SendScreenVideoFrame)
    ANSWER(SetAttachmentFileChecksum)
    ANSWER(SetAttachmentThumbnail)
    ANSWER(SetBasicGlobalPermissions)
    ANSWER(SetBasicPrivateRoomPermissions)
    ANSWER(SetBasicPublicRoomPermissions)
    ANSWER(SetIdleState)
    ANSWER(SetIssueAssignees)
    ANSWER(SetIssueStatus)
    ANSWER(SetIssueType)
    ANSWER(SetMeetingDateTimeDuration)
    ANSWER(SetPersonalGlobalPermissions)
    ANSWER(SetPersonalRoomPermissions)
    ANSWER(SetPresenceStatus)
    ANSWER(SetPublicRoomModerator)
    ANSWER(SetPushNotificationEncryptionKey)
    ANSWER(SetRemoteControlEnabled)
    ANSWER(SetRoomArchived)
    ANSWER(SetRoomNotificationsMuted)
    ANSWER(SetRoomPinned)
    ANSWER(SetSpecificRoomPermissions)
    ANSWER(SetTextMessagePriority)
    ANSWER(SetTextMessageType)
    ANSWER(SetTextMessageUserReaction)
    ANSWER(SetTextMessagesReadTimestamps)
    ANSWER(SetUserAdminRole)
    ANSWER(SetUserIntercomSummary)
    ANSWER(SetUserPicture)
    ANSWER(SetUserProfileFields)
    ANSWER(SetUserSessionDiagnosticSettings)
    ANSWER(SetUserStatus)
    ANSWER(SetVoIPDeviceToken)
    ANSWER(SimulateServerCrash)
    ANSWER(TcpPing)
    ANSWER(UdpPing)
    ANSWER(UpdateAttachmentState)
    ANSWER(UpdateTextMessage)
    default:
        return nullptr;
    }
    // clang-format on
}

} // namespace client_server_protocol
