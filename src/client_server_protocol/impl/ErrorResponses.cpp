#include "client_server_protocol/messages/All.h"

namespace client_server_protocol {

namespace {

template<class Message>
std::unique_ptr<Response> createResponse(qint32 requestId, const ResponseError& error)
{
    if constexpr (std::derived_from<Message, Response>)
        return std::make_unique<Message>(requestId, error);
    else
        return nullptr;
}

std::unique_ptr<Response> createResponse(NetworkMessageType type, qint32 requestId,
                                         const ResponseError& error)
{
#define CREATE_RESPONSE(code, Name)                                                                          \
    case NetworkMessageType::Name:                                                                           \
        return createResponse<Name>(requestId, error);

    switch (type.value()) {
        NETWORK_MESSAGE_TYPES(CREATE_RESPONSE)
    default:
        return nullptr;
    }
}

NetworkMessageType responseTypeOf(NetworkMessageType requestType)
{
    if (requestType == NetworkMessageType::InitConnectionRequest)
        return NetworkMessageType::InitConnectionResponse;
    return NetworkMessageType::fromInt(requestType.value() + 1);
}

// Old requests, whose senders expect a ServerErrorEvent although the response has an item for the error. The
// list does not grow.
bool isRefusedByEvent(NetworkMessageType requestType)
{
    using enum NetworkMessageType::Value;
    switch (requestType.value()) {
    case AcceptCallRequest:
    case AttachmentChunkRequest:
    case AttachmentThumbnailRequest:
    case ClearChatHistoryRequest:
    case ClonePublicRoomRequest:
    case CreateUserRequest:
    case DirectoryServerOptionsRequest:
    case ForceUserToChangeItsPasswordRequest:
    case ImportUsersRequest:
    case KeyFrameForScreenSharingRequiredRequest:
    case MoveAttachmentToAnotherTextMessageRequest:
    case ServerPushNotificationOptionsRequest:
    case SetAutoAddNewUsersToRoomRequest:
    case SetCanUsersSelfAddToRoomRequest:
    case SetCanUsersSelfRemoveFromRoomRequest:
    case SetClientDeviceTokenRequest:
    case SetDirectoryServerOptionsRequest:
    case SetRoomPictureRequest:
    case SetServerPushNotificationOptionsRequest:
    case SetSmtpServerOptionsRequest:
    case SetTelemetryEventsEnabledRequest:
    case SetUserNameRequest:
    case SetUserPasswordRequest:
    case SetUserPushNotificationOptionsRequest:
    case SetUserSelfRegistrationOptionsRequest:
    case SetWebClientOptionsRequest:
    case SmtpServerOptionsRequest:
    case StartCallRequest:
    case TestPushNotificationRequest:
    case UserSelfRegistrationOptionsRequest:
    case UserSessionInfosRequest:
    case WebClientOptionsRequest:
        return true;
    default:
        return false;
    }
}

// Their senders wait for the response, although it cannot say why.
bool isRefusedWithoutReason(NetworkMessageType requestType)
{
    return requestType == NetworkMessageType::InitConnectionRequest
           || requestType == NetworkMessageType::LoginRequest
           || requestType == NetworkMessageType::TcpPingRequest;
}

} // namespace

std::unique_ptr<NetworkMessage> Response::toFailure(const QString& errorText) const
{
    if (hasErrorItem())
        return createResponse(type(), m_requestId, ResponseError(errorText));
    return std::make_unique<ServerErrorEvent>(errorText);
}

std::unique_ptr<Response> NetworkMessage::createErrorResponse(const Request& request,
                                                              const ResponseError& error)
{
    const NetworkMessageType type = request.type();
    auto response = createResponse(responseTypeOf(type), request.requestId(), error);
    const bool canSayWhy = response && response->hasErrorItem();
    if (canSayWhy ? isRefusedByEvent(type) : !isRefusedWithoutReason(type))
        return nullptr;
    return response;
}

} // namespace client_server_protocol
