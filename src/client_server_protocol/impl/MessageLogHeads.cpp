// How the log texts of messages begin. The common form is the null flag and, in requests, the request id.
// Clients get to see these texts when they are refused, so the exceptions below have to stay.
#include "client_server_protocol/Request.h"
#include "client_server_protocol/Response.h"
#include "common/ToStringHelper.h"

namespace client_server_protocol {

namespace {

enum class Head {
    FlagAndId,
    Flag,
    Id,
    Base, // the text of the base class, as in a response
    None,
};

Head headOf(NetworkMessageType type)
{
    using enum NetworkMessageType::Value;

    switch (type.value()) {
    case AddUserToPublicRoomRequest:
    case AddUserToPublicRoomsRequest:
    case ClearChatHistoryRequest:
    case ClonePublicRoomRequest:
    case CreatePrivateRoomRequest:
    case CreatePublicRoomRequest:
    case CreateUserRequest:
    case DeleteAttachmentRequest:
    case DeleteRoomRequest:
    case DeleteTextMessageRequest:
    case ForceUserToChangeItsPasswordRequest:
    case ImportUsersRequest:
    case IsUserNameAvailableRequest:
    case MoveAttachmentToAnotherTextMessageRequest:
    case RemoveUserFromPublicRoomRequest:
    case RenameAttachmentRequest:
    case RenamePublicRoomRequest:
    case SearchUserRequest:
    case SetAutoAddNewUsersToRoomRequest:
    case SetBasicGlobalPermissionsRequest:
    case SetBasicPrivateRoomPermissionsRequest:
    case SetBasicPublicRoomPermissionsRequest:
    case SetCanUsersSelfAddToRoomRequest:
    case SetCanUsersSelfRemoveFromRoomRequest:
    case SetPersonalGlobalPermissionsRequest:
    case SetPersonalRoomPermissionsRequest:
    case SetRoomArchivedRequest:
    case SetRoomNotificationsMutedRequest:
    case SetRoomPinnedRequest:
    case SetSpecificRoomPermissionsRequest:
    case SetTelemetryEventsEnabledRequest:
    case SetUserAdminRoleRequest:
    case SetUserNameRequest:
    case SetUserPasswordRequest:
    case SetUserPictureRequest:
    case SetUserProfileFieldsRequest:
    case SetUserStatusRequest:
    case UserThumbnailsRequest:
        return Head::Flag;

    case SendTestEmailRequest:
    case SetDirectoryServerOptionsRequest:
    case SetIssueStatusRequest:
    case SetIssueTypeRequest:
    case SetMeetingDateTimeDurationRequest:
    case SetServerPushNotificationOptionsRequest:
    case SetSmtpServerOptionsRequest:
    case SetTextMessagePriorityRequest:
    case SetTextMessageTypeRequest:
    case SetUserPushNotificationOptionsRequest:
    case SetUserSelfRegistrationOptionsRequest:
    case SetWebClientOptionsRequest:
        return Head::Id;

    case AcceptCallRequest:
    case EndCallRequest:
        return Head::Base;

    case BasicGlobalPermissionsChangedEvent:
    case BasicPrivateRoomPermissionsChangedEvent:
    case BasicPublicRoomPermissionsChangedEvent:
    case WebClientOptionsChangedEvent:
        return Head::None;

    default:
        return Head::FlagAndId;
    }
}

} // namespace

ToStringHelper NetworkMessage::beginLogText() const
{
    ToStringHelper text(type().name());
    if (headOf(type()) != Head::None)
        text.append("m_isNull", logText(isNull()));
    return text;
}

ToStringHelper Request::beginLogText() const
{
    const Head head = headOf(type());
    const QString isNull = logText(this->isNull());
    const QString requestId = logText(m_requestId);

    if (head == Head::Base) {
        ToStringHelper base("Request");
        base.append("m_isNull", isNull);
        base.append("m_requestId", requestId);
        return ToStringHelper(type().name(), base.toString());
    }

    ToStringHelper text(type().name());
    if (type() == NetworkMessageType::SetTextMessageUserReactionRequest) {
        text.append("m_requestId", requestId);
    } else if (type() == NetworkMessageType::TestPushNotificationRequest) {
        text.append("isNull", isNull);
        text.append("requestId", requestId);
    } else {
        if (head == Head::FlagAndId || head == Head::Flag)
            text.append("m_isNull", isNull);
        if (head == Head::FlagAndId || head == Head::Id)
            text.append("requestId()", requestId);
    }
    return text;
}

ToStringHelper Response::beginLogText() const
{
    ToStringHelper base("Response");
    base.append("m_isNull", logText(isNull()));
    base.append("m_requestId", logText(m_requestId));
    base.append("m_error", m_error.toString());

    ToStringHelper text(type().name(), base.toString());
    if (type() == NetworkMessageType::ServerCrashReportsResponse)
        text.append("error()", m_error.toString());
    return text;
}

} // namespace client_server_protocol
