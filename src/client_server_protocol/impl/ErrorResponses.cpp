#include "client_server_protocol/messages/All.h"

namespace client_server_protocol {

namespace {

template<class Message>
std::unique_ptr<NetworkMessage> failureAs(qint32 requestId, const QString& errorText)
{
    if constexpr (std::derived_from<Message, Response> && !std::derived_from<Message, BareResponse>)
        return std::make_unique<Message>(requestId, ResponseError(errorText));
    else
        return std::make_unique<ServerErrorEvent>(errorText);
}

} // namespace

std::unique_ptr<NetworkMessage> Response::toFailure(const QString& errorText) const
{
#define FAILURE_AS(code, Name)                                                                               \
    case NetworkMessageType::Name:                                                                           \
        return failureAs<Name>(m_requestId, errorText);

    switch (type().value()) {
        NETWORK_MESSAGE_TYPES(FAILURE_AS)
    default:
        return nullptr;
    }
}

// The requests whose senders expect a refusal as the response. For all others they expect a ServerErrorEvent,
// so the list cannot grow without the clients.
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
