// The codes and names of all messages. A code never changes, and none is used again. A response has the code
// after its request's.
// For every row there is a class of that name in a header below messages/.
#pragma once

#include "common/EnumValue.h"

// clang-format off
#define NETWORK_MESSAGE_TYPES(X)                          \
    X(1, HandshakeRequest)                                \
    X(2, HandshakeResponse)                               \
    X(3, TcpPingRequest)                                  \
    X(4, TcpPingResponse)                                 \
    X(6, InitConnectionResponse)                          \
    X(7, LoginRequest)                                    \
    X(8, LoginResponse)                                   \
    X(9, SetUserSessionDiagnosticSettingsRequest)         \
    X(10, SetUserSessionDiagnosticSettingsResponse)       \
    X(14, PresenceStatusesRequest)                        \
    X(15, PresenceStatusesResponse)                       \
    X(16, PresenceStatusChangedEvent)                     \
    X(17, UserPicturesChecksumRequest)                    \
    X(18, UserPicturesChecksumResponse)                   \
    X(19, UserPictureRequest)                             \
    X(20, UserPictureResponse)                            \
    X(29, TextMessageDeletedEvent)                        \
    X(36, AttachmentDeletedEvent)                         \
    X(39, AppendAttachmentChunkRequest)                   \
    X(40, AppendAttachmentChunkResponse)                  \
    X(41, AttachmentUploadProgressEvent)                  \
    X(42, AttachmentChunkRequest)                         \
    X(43, AttachmentChunkResponse)                        \
    X(46, AttachmentChecksumCalculationProgressBroadcast) \
    X(51, CameraSnapshotBroadcast)                        \
    X(52, TypingStateBroadcast)                           \
    X(55, TextMessageSummaryChecksumsRequest)             \
    X(56, TextMessageSummaryChecksumsResponse)            \
    X(57, TextMessagePagesRequest)                        \
    X(58, TextMessagePagesResponse)                       \
    X(59, TextMessageIdToLastModifiedRequest)             \
    X(60, TextMessageIdToLastModifiedResponse)            \
    X(61, AttachmentSummaryChecksumsRequest)              \
    X(62, AttachmentSummaryChecksumsResponse)             \
    X(63, AttachmentPagesRequest)                         \
    X(64, AttachmentPagesResponse)                        \
    X(65, AttachmentIdToLastModifiedRequest)              \
    X(66, AttachmentIdToLastModifiedResponse)             \
    X(69, DataSyncRequiredEvent)                          \
    X(70, ServerErrorEvent)                               \
    X(74, UpdateAttachmentStateRequest)                   \
    X(75, UpdateAttachmentStateResponse)                  \
    X(76, AttachmentFileInfoRequest)                      \
    X(77, AttachmentFileInfoResponse)                     \
    X(78, InitConnectionRequest)                          \
    X(90, CreateUserRequest)                              \
    X(91, CreateUserResponse)                             \
    X(92, UsersToRoomsChartRequest)                       \
    X(93, UsersToRoomsChartResponse)                      \
    X(96, RoomsByRoomIdsRequest)                          \
    X(97, RoomsByRoomIdsResponse)                         \
    X(99, UsersByUserIdsRequest)                          \
    X(100, UsersByUserIdsResponse)                        \
    X(105, SetUserNameRequest)                            \
    X(106, SetUserNameResponse)                           \
    X(107, SetUserPasswordRequest)                        \
    X(108, SetUserPasswordResponse)                       \
    X(110, AttachmentThumbnailRequest)                    \
    X(111, AttachmentThumbnailResponse)                   \
    X(112, CreateAttachmentRequest)                       \
    X(113, CreateAttachmentResponse)                      \
    X(114, AttachmentsRequest)                            \
    X(115, AttachmentsResponse)                           \
    X(116, AttachmentCreatedEvent)                        \
    X(117, AttachmentChangedEvent)                        \
    X(119, TextMessageCreatedEvent)                       \
    X(120, TextMessagesRequest)                           \
    X(121, TextMessagesResponse)                          \
    X(122, TextMessageChangedEvent)                       \
    X(132, UserPictureChangedEvent)                       \
    X(135, NotifyScreenSharingFinishedCommand)            \
    X(136, ScreenSharingFinishedEvent)                    \
    X(137, SetAttachmentThumbnailRequest)                 \
    X(138, SetAttachmentThumbnailResponse)                \
    X(143, ServerHealthRequest)                           \
    X(144, ServerHealthResponse)                          \
    X(146, UserIntercomSummaryChangedEvent)               \
    X(147, UserIntercomSummariesRequest)                  \
    X(148, UserIntercomSummariesResponse)                 \
    X(149, PingScoresRequest)                             \
    X(150, PingScoresResponse)                            \
    X(151, PingTimesRequest)                              \
    X(152, PingTimesResponse)                             \
    X(153, UdpCryptKeyChangedEvent)                       \
    X(157, SimulateServerCrashRequest)                    \
    X(158, SimulateServerCrashResponse)                   \
    X(159, LogoutRequest)                                 \
    X(160, LogoutResponse)                                \
    X(161, TransmitAudioFrameCommand)                     \
    X(162, AudioFrameEvent)                               \
    X(163, TransmitSvcVideoFrameRequest)                  \
    X(164, TransmitSvcVideoFrameResponse)                 \
    X(165, SvcVideoFrameEvent)                            \
    X(166, SvcVideoFrameEventConfirmationCommand)         \
    X(167, LatestTextMessagesInRoomRequest)               \
    X(168, LatestTextMessagesInRoomResponse)              \
    X(171, RemoteUserInputEvent)                          \
    X(172, SetUserProfileFieldsRequest)                   \
    X(173, SetUserProfileFieldsResponse)                  \
    X(174, SetUserAdminRoleRequest)                       \
    X(175, SetUserAdminRoleResponse)                      \
    X(176, SetUserPictureRequest)                         \
    X(177, SetUserPictureResponse)                        \
    X(178, SetUserStatusRequest)                          \
    X(179, SetUserStatusResponse)                         \
    X(180, CreatePublicRoomRequest)                       \
    X(181, CreatePublicRoomResponse)                      \
    X(182, DeleteRoomRequest)                             \
    X(183, DeleteRoomResponse)                            \
    X(184, RenamePublicRoomRequest)                       \
    X(185, RenamePublicRoomResponse)                      \
    X(186, CreatePrivateRoomRequest)                      \
    X(187, CreatePrivateRoomResponse)                     \
    X(188, SetRoomArchivedRequest)                        \
    X(189, SetRoomArchivedResponse)                       \
    X(190, RenameAttachmentRequest)                       \
    X(191, RenameAttachmentResponse)                      \
    X(192, DeleteAttachmentRequest)                       \
    X(193, DeleteAttachmentResponse)                      \
    X(194, SetPublicRoomModeratorRequest)                 \
    X(195, SetPublicRoomModeratorResponse)                \
    X(198, CreateTextMessageRequest)                      \
    X(199, CreateTextMessageResponse)                     \
    X(200, UpdateTextMessageRequest)                      \
    X(201, UpdateTextMessageResponse)                     \
    X(202, DeleteTextMessageRequest)                      \
    X(203, DeleteTextMessageResponse)                     \
    X(206, SearchUserRequest)                             \
    X(207, SearchUserResponse)                            \
    X(208, UserThumbnailsRequest)                         \
    X(209, UserThumbnailsResponse)                        \
    X(210, SetRoomPinnedRequest)                          \
    X(211, SetRoomPinnedResponse)                         \
    X(212, IsUserNameAvailableRequest)                    \
    X(213, IsUserNameAvailableResponse)                   \
    X(223, SetVoIPDeviceTokenRequest)                     \
    X(224, SetVoIPDeviceTokenResponse)                    \
    X(225, AddUserToPublicRoomRequest)                    \
    X(226, AddUserToPublicRoomResponse)                   \
    X(227, RemoveUserFromPublicRoomRequest)               \
    X(228, RemoveUserFromPublicRoomResponse)              \
    X(229, SendNudgeRequest)                              \
    X(230, SendNudgeResponse)                             \
    X(231, NudgeEvent)                                    \
    X(232, SetTextMessagesReadTimestampsRequest)          \
    X(233, SetTextMessagesReadTimestampsResponse)         \
    X(234, SetPushNotificationEncryptionKeyRequest)       \
    X(235, SetPushNotificationEncryptionKeyResponse)      \
    X(236, BasicGlobalPermissionsRequest)                 \
    X(237, BasicGlobalPermissionsResponse)                \
    X(238, SetBasicGlobalPermissionsRequest)              \
    X(239, SetBasicGlobalPermissionsResponse)             \
    X(240, BasicGlobalPermissionsChangedEvent)            \
    X(241, SetRoomNotificationsMutedRequest)              \
    X(242, SetRoomNotificationsMutedResponse)             \
    X(243, RenewWebApiAccessTokenRequest)                 \
    X(244, RenewWebApiAccessTokenResponse)                \
    X(245, SendScreenVideoFrameRequest)                   \
    X(246, SendScreenVideoFrameResponse)                  \
    X(247, ScreenVideoFrameEvent)                         \
    X(248, SendInviteRequest)                             \
    X(249, SendInviteResponse)                            \
    X(250, InviteReceivedEvent)                           \
    X(251, AcceptInviteRequest)                           \
    X(252, AcceptInviteResponse)                          \
    X(253, InviteAcceptedEvent)                           \
    X(254, DeclineInviteRequest)                          \
    X(255, DeclineInviteResponse)                         \
    X(256, InviteDeclinedEvent)                           \
    X(257, ServerCrashReportsRequest)                     \
    X(258, ServerCrashReportsResponse)                    \
    X(259, DeleteServerCrashReportsRequest)               \
    X(260, DeleteServerCrashReportsResponse)              \
    X(261, SetRemoteControlEnabledRequest)                \
    X(262, SetRemoteControlEnabledResponse)               \
    X(263, RemoteControlEnabledEvent)                     \
    X(264, SetIssueAssigneesRequest)                      \
    X(265, SetIssueAssigneesResponse)                     \
    X(266, SetAttachmentFileChecksumRequest)              \
    X(267, SetAttachmentFileChecksumResponse)             \
    X(268, SetIdleStateRequest)                           \
    X(269, SetIdleStateResponse)                          \
    X(270, SetPresenceStatusRequest)                      \
    X(271, SetPresenceStatusResponse)                     \
    X(272, SetUserIntercomSummaryRequest)                 \
    X(273, SetUserIntercomSummaryResponse)                \
    X(274, SetTextMessageUserReactionRequest)             \
    X(275, SetTextMessageUserReactionResponse)            \
    X(276, SetTextMessageTypeRequest)                     \
    X(277, SetTextMessageTypeResponse)                    \
    X(278, SetTextMessagePriorityRequest)                 \
    X(279, SetTextMessagePriorityResponse)                \
    X(280, SetIssueTypeRequest)                           \
    X(281, SetIssueTypeResponse)                          \
    X(282, SetIssueStatusRequest)                         \
    X(283, SetIssueStatusResponse)                        \
    X(284, SetMeetingDateTimeDurationRequest)             \
    X(285, SetMeetingDateTimeDurationResponse)            \
    X(286, UserSessionInfosRequest)                       \
    X(287, UserSessionInfosResponse)                      \
    X(288, DeleteUserSessionRequest)                      \
    X(289, DeleteUserSessionResponse)                     \
    X(290, UserSessionCreatedEvent)                       \
    X(291, UserSessionDeletedEvent)                       \
    X(292, UserSessionInfoChangedEvent)                   \
    X(293, BasicPublicRoomPermissionsRequest)             \
    X(294, BasicPublicRoomPermissionsResponse)            \
    X(295, SetBasicPublicRoomPermissionsRequest)          \
    X(296, SetBasicPublicRoomPermissionsResponse)         \
    X(297, BasicPublicRoomPermissionsChangedEvent)        \
    X(298, SetSpecificRoomPermissionsRequest)             \
    X(299, SetSpecificRoomPermissionsResponse)            \
    X(300, SetPersonalGlobalPermissionsRequest)           \
    X(301, SetPersonalGlobalPermissionsResponse)          \
    X(302, SetPersonalRoomPermissionsRequest)             \
    X(303, SetPersonalRoomPermissionsResponse)            \
    X(304, ForceUserToChangeItsPasswordRequest)           \
    X(305, ForceUserToChangeItsPasswordResponse)          \
    X(306, BasicPrivateRoomPermissionsRequest)            \
    X(307, BasicPrivateRoomPermissionsResponse)           \
    X(308, SetBasicPrivateRoomPermissionsRequest)         \
    X(309, SetBasicPrivateRoomPermissionsResponse)        \
    X(310, BasicPrivateRoomPermissionsChangedEvent)       \
    X(311, KeyFrameForScreenSharingRequiredRequest)       \
    X(312, KeyFrameForScreenSharingRequiredResponse)      \
    X(313, KeyFrameForScreenSharingRequiredEvent)         \
    X(319, DirectoryServerOptionsRequest)                 \
    X(320, DirectoryServerOptionsResponse)                \
    X(321, SetDirectoryServerOptionsRequest)              \
    X(322, SetDirectoryServerOptionsResponse)             \
    X(323, DirectoryServerOptionsChangedEvent)            \
    X(329, ServerPushNotificationOptionsRequest)          \
    X(330, ServerPushNotificationOptionsResponse)         \
    X(331, SetServerPushNotificationOptionsRequest)       \
    X(332, SetServerPushNotificationOptionsResponse)      \
    X(333, ServerPushNotificationOptionsChangedEvent)     \
    X(334, TestPushNotificationRequest)                   \
    X(335, TestPushNotificationResponse)                  \
    X(336, SmtpServerOptionsRequest)                      \
    X(337, SmtpServerOptionsResponse)                     \
    X(338, SetSmtpServerOptionsRequest)                   \
    X(339, SetSmtpServerOptionsResponse)                  \
    X(340, SmtpServerOptionsChangedEvent)                 \
    X(341, SendTestEmailRequest)                          \
    X(342, SendTestEmailResponse)                         \
    X(343, UserSelfRegistrationOptionsRequest)            \
    X(344, UserSelfRegistrationOptionsResponse)           \
    X(345, SetUserSelfRegistrationOptionsRequest)         \
    X(346, SetUserSelfRegistrationOptionsResponse)        \
    X(347, UserSelfRegistrationOptionsChangedEvent)       \
    X(348, UserSelfRegistrationRequirementsRequest)       \
    X(349, UserSelfRegistrationRequirementsResponse)      \
    X(350, UserSelfRegistrationRequest)                   \
    X(351, UserSelfRegistrationResponse)                  \
    X(352, SendEmailAddressVerificationCodeRequest)       \
    X(353, SendEmailAddressVerificationCodeResponse)      \
    X(354, CheckEmailAddressVerificationCodeRequest)      \
    X(355, CheckEmailAddressVerificationCodeResponse)     \
    X(360, ClearChatHistoryRequest)                       \
    X(361, ClearChatHistoryResponse)                      \
    X(362, ImportUsersRequest)                            \
    X(363, ImportUsersResponse)                           \
    X(364, SetAutoAddNewUsersToRoomRequest)               \
    X(365, SetAutoAddNewUsersToRoomResponse)              \
    X(366, SetCanUsersSelfAddToRoomRequest)               \
    X(367, SetCanUsersSelfAddToRoomResponse)              \
    X(368, SetCanUsersSelfRemoveFromRoomRequest)          \
    X(369, SetCanUsersSelfRemoveFromRoomResponse)         \
    X(370, ClonePublicRoomRequest)                        \
    X(371, ClonePublicRoomResponse)                       \
    X(372, AddUserToPublicRoomsRequest)                   \
    X(373, AddUserToPublicRoomsResponse)                  \
    X(374, MoveAttachmentToAnotherTextMessageRequest)     \
    X(375, MoveAttachmentToAnotherTextMessageResponse)    \
    X(376, TextMessagesInRoomRequest)                     \
    X(377, TextMessagesInRoomResponse)                    \
    X(378, TransmitVideoFrameRequest)                     \
    X(379, TransmitVideoFrameResponse)                    \
    X(380, VideoFrameEvent)                               \
    X(381, UdpPingRequest)                                \
    X(382, UdpPingResponse)                               \
    X(383, ClearStorageCacheRequest)                      \
    X(384, ClearStorageCacheResponse)                     \
    X(385, TextMessageBundleRequest)                      \
    X(386, TextMessageBundleResponse)                     \
    X(387, SetUserPushNotificationOptionsRequest)         \
    X(388, SetUserPushNotificationOptionsResponse)        \
    X(389, TelemetrySnapshotsRequest)                     \
    X(390, TelemetrySnapshotsResponse)                    \
    X(391, TelemetrySnapshotEvent)                        \
    X(392, SetTelemetryEventsEnabledRequest)              \
    X(393, SetTelemetryEventsEnabledResponse)             \
    X(394, TransmitOpusFrameCommand)                      \
    X(395, OpusFrameEvent)                                \
    X(396, SetClientDeviceTokenRequest)                   \
    X(397, SetClientDeviceTokenResponse)                  \
    X(398, FirebaseOptionsRequest)                        \
    X(399, FirebaseOptionsResponse)                       \
    X(400, FirebaseOptionsChangedEvent)                   \
    X(405, RoomPicturesChecksumRequest)                   \
    X(406, RoomPicturesChecksumResponse)                  \
    X(407, RoomPictureRequest)                            \
    X(408, RoomPictureResponse)                           \
    X(409, RoomPictureChangedEvent)                       \
    X(410, SetRoomPictureRequest)                         \
    X(411, SetRoomPictureResponse)                        \
    X(412, WebClientOptionsRequest)                       \
    X(413, WebClientOptionsResponse)                      \
    X(414, SetWebClientOptionsRequest)                    \
    X(415, SetWebClientOptionsResponse)                   \
    X(416, WebClientOptionsChangedEvent)                  \
    X(417, StartCallRequest)                              \
    X(418, StartCallResponse)                             \
    X(419, EndCallRequest)                                \
    X(420, EndCallResponse)                               \
    X(421, AcceptCallRequest)                             \
    X(422, AcceptCallResponse)                            \
    X(423, IncomingCallEvent)                             \
    X(424, CallAcceptedEvent)                             \
    X(425, CallEndedEvent)
// clang-format on

namespace client_server_protocol {

class NetworkMessageType : public EnumValue<NetworkMessageType, qint16>
{
public:
    // clang-format off
#define MESSAGE_CODE(code, Name) Name = code,
#define MESSAGE_ROW(code, Name) {code, #Name},

    enum Value : qint16 {
        Unknown = 0,
        NETWORK_MESSAGE_TYPES(MESSAGE_CODE)
        CompressionMark = 0x7f00,   // stands in front of the code of a compressed message
    };
    static constexpr EnumRow rows[] = {
        {Unknown, "Unknown"},
        NETWORK_MESSAGE_TYPES(MESSAGE_ROW)
        {CompressionMark, "NetworkMessageWithCompressedArgsDataMark"},
    };

#undef MESSAGE_CODE
#undef MESSAGE_ROW
    // clang-format on

    constexpr NetworkMessageType(Value value = Unknown) : EnumValue(value) {}

    // False for pictures and media frames, which are compressed already.
    bool isCompressionWorthIt() const;

    // The codes of all rows, as the handshake sends them.
    static const FlatSet<qint16>& all();
};

} // namespace client_server_protocol
