// Every type of message against the gate: who is refused, with which text and in which form.
#include "GateFixture.h"
#include "client_server_protocol/messages/All.h"
#include "support/engine/EngineEventRecorder.h"

namespace organisation {
namespace {

using InRoom = RoomPermissions;
using MessagePointer = std::shared_ptr<const NetworkMessage>;

// A new request gets its place here, or a row in ruledCases() if what it names decides.
namespace types {

using enum NetworkMessageType::Value;
using Types = FlatSet<NetworkMessageType::Value>;

const Types BeforeLogin = {
    CheckEmailAddressVerificationCodeRequest,
    HandshakeRequest,
    InitConnectionRequest,
    IsUserNameAvailableRequest,
    LoginRequest,
    SendEmailAddressVerificationCodeRequest,
    TcpPingRequest,
    UserSelfRegistrationRequest,
    UserSelfRegistrationRequirementsRequest,
};

const Types OpenToAll = {
    AcceptInviteRequest,
    AttachmentChecksumCalculationProgressBroadcast,
    AttachmentFileInfoRequest,
    AttachmentIdToLastModifiedRequest,
    AttachmentSummaryChecksumsRequest,
    BasicGlobalPermissionsRequest,
    BasicPrivateRoomPermissionsRequest,
    BasicPublicRoomPermissionsRequest,
    CameraSnapshotBroadcast,
    DeclineInviteRequest,
    DeleteUserSessionRequest,
    EndCallRequest,
    FirebaseOptionsRequest,
    KeyFrameForScreenSharingRequiredRequest,
    LogoutRequest,
    NotifyScreenSharingFinishedCommand,
    PingScoresRequest,
    PingTimesRequest,
    PresenceStatusesRequest,
    RemoteUserInputEvent,
    RoomPictureRequest,
    RoomPicturesChecksumRequest,
    RoomsByRoomIdsRequest,
    SendInviteRequest,
    SetClientDeviceTokenRequest,
    SetIdleStateRequest,
    SetPresenceStatusRequest,
    SetPushNotificationEncryptionKeyRequest,
    SetRemoteControlEnabledRequest,
    SetTextMessagesReadTimestampsRequest,
    SetUserIntercomSummaryRequest,
    SetUserPushNotificationOptionsRequest,
    SetUserSessionDiagnosticSettingsRequest,
    SetVoIPDeviceTokenRequest,
    SvcVideoFrameEventConfirmationCommand,
    TextMessageBundleRequest,
    TextMessageIdToLastModifiedRequest,
    TextMessagePagesRequest,
    TextMessageSummaryChecksumsRequest,
    TextMessagesRequest,
    TransmitSvcVideoFrameRequest,
    TransmitVideoFrameRequest,
    UserIntercomSummariesRequest,
    UserPictureRequest,
    UserPicturesChecksumRequest,
    UserThumbnailsRequest,
    UsersByUserIdsRequest,
    UsersToRoomsChartRequest,
};

const Types AdminOnlyWithResponse = {
    DeleteServerCrashReportsRequest,       SetBasicGlobalPermissionsRequest,
    SetBasicPrivateRoomPermissionsRequest, SetBasicPublicRoomPermissionsRequest,
    SetPersonalGlobalPermissionsRequest,   SimulateServerCrashRequest,
};

const Types AdminOnlyWithEvent = {
    ClearStorageCacheRequest,
    CreateUserRequest,
    DirectoryServerOptionsRequest,
    ForceUserToChangeItsPasswordRequest,
    ImportUsersRequest,
    SendTestEmailRequest,
    ServerCrashReportsRequest,
    ServerHealthRequest,
    ServerPushNotificationOptionsRequest,
    SetDirectoryServerOptionsRequest,
    SetServerPushNotificationOptionsRequest,
    SetSmtpServerOptionsRequest,
    SetUserNameRequest,
    SetUserSelfRegistrationOptionsRequest,
    SetWebClientOptionsRequest,
    SmtpServerOptionsRequest,
    TestPushNotificationRequest,
    UserSelfRegistrationOptionsRequest,
    WebClientOptionsRequest,
};

} // namespace types

struct Case
{
    MessagePointer message;
    RefusedBy form;
    std::array<QString, 4> answers; // to the stranger, the member, the moderator and the administrator
    PermissionState InRoom::*needs = nullptr;
};

std::vector<MessagePointer> oneOfEachType()
{
#define NEW_MESSAGE(code, Name) new Name,
    const NetworkMessage* const messages[] = {NETWORK_MESSAGE_TYPES(NEW_MESSAGE)};
    return {std::begin(messages), std::end(messages)};
}

template<class Request, class... Fields>
MessagePointer make(const Fields&... fields)
{
    return std::make_shared<Request>(Request::nextRequestId(), fields...);
}

// The types that are decided by what they name.
std::vector<Case> ruledCases()
{
    using Answers = std::array<QString, 4>;
    const QString notAuthor = no("Requester is not the owner of this text message");
    const QString notOwner = no("The requester user is not the owner of this attachment");
    const QString noModerator = no("Moderator or admin rights required");

    const Answers self = {No, Yes, No, Yes};
    const Answers admin = {No, No, No, Yes};
    const Answers members = {No, Yes, Yes, Yes};
    const Answers readers = {notIn(Lobby), Yes, Yes, Yes};
    const Answers moderators = {notIn(Lobby), noModerator, Yes, Yes};
    const Answers onlyOfChat = {notIn(Chat), Yes, notIn(Chat, Moderator), notIn(Chat, Administrator)};
    const Answers chatModerators = {notIn(Chat), no("The meeting room type expected"), notIn(Chat, Moderator),
                                    notIn(Chat, Administrator)};
    const Answers chatDeleters = {notIn(Chat), Yes, notIn(Chat, Moderator), Yes};
    const Answers editors = {notAuthor, Yes, Yes, Yes};
    const Answers owners = {notOwner, Yes, Yes, Yes};
    const auto all = [](const QString& answer) { return Answers{answer, answer, answer, answer}; };

    const auto canEdit = &InRoom::m_canEditOrDeleteOwnTextMessagesInMainThread;
    const auto canAttach = &InRoom::m_canAttachOrDeleteFilesInOwnTextMessagesInMainThread;
    const auto canWrite = &InRoom::m_canSendTextMessagesInMainThread;
    const auto canChangeIssues = &InRoom::m_canChangePropertiesOfUnrelatedIssues;

    const QString text = "text";
    const QByteArray bytes = "bytes";
    const TextMarkupType plain = TextMarkupType::TextPlain;
    const TextMessageType regular = TextMessageType::Regular;
    const TextMessageType meeting = TextMessageType::Meeting;
    const FlatSet<qint64> nobody;

    // clang-format off
    std::vector<Case> cases = {
        {make<SetUserPasswordRequest>(Member, text, text),                   ServerError, self},
        {make<RenewWebApiAccessTokenRequest>(Member, 0),                     ServerError, self},
        {make<UserSessionInfosRequest>(Member),                              ServerError, self},
        {make<SetUserProfileFieldsRequest>(Member, UserProperties()),        ItsResponse, self},
        {make<SetUserPictureRequest>(Member, bytes, UserPictureProperties()), ItsResponse, self},
        {make<SetUserAdminRoleRequest>(Member, true),                        ItsResponse, admin},
        {make<SetUserStatusRequest>(Member, UserStatus::Suspended),          ItsResponse, admin},
        {make<SearchUserRequest>(text),                                      ServerError, {No, Yes, Yes, Yes}},

        {make<CreatePublicRoomRequest>(text),                                ItsResponse, {No, Yes, No, Yes}},
        {make<CreatePrivateRoomRequest>(Colleague),                          ItsResponse, {No, No, Yes, Yes}},
        {make<ClonePublicRoomRequest>(Lobby, text),                 ServerError, {notIn(Lobby), Yes, No, Yes}},
        {make<DeleteRoomRequest>(Chat),                                      ItsResponse, chatDeleters},
        {make<ClearChatHistoryRequest>(Chat, 0),                             ServerError, chatDeleters},
        {make<SetRoomArchivedRequest>(Chat, true),                           ItsResponse, {No, Yes, No, No}},
        {make<SetRoomPinnedRequest>(Chat, true),                             ItsResponse, {No, Yes, No, No}},
        {make<SetRoomNotificationsMutedRequest>(Chat, true),                 ItsResponse, {No, Yes, No, No}},

        {make<AddUserToPublicRoomRequest>(Stranger, Lobby),                  ItsResponse, {No, No, Yes, Yes}},
        {make<AddUserToPublicRoomsRequest>(Stranger, FlatSet<qint64>{Lobby, Board}), ItsResponse, admin},
        {make<RemoveUserFromPublicRoomRequest>(Colleague, Lobby),            ItsResponse, {No, No, Yes, Yes}},
        {make<SetPublicRoomModeratorRequest>(Lobby, Member, true),           ItsResponse,
         {notIn(Lobby), no("Room moderator or Admin privilege required"), Yes, Yes}},

        {make<TextMessagesInRoomRequest>(Chat, 0, 0, 9, MessageFetchDirection::Next), ServerError, onlyOfChat},
        {make<LatestTextMessagesInRoomRequest>(Chat, 0, 9),                  ServerError, onlyOfChat},
        {make<AttachmentPagesRequest>(Chat, 9),                              ServerError, onlyOfChat},

        {make<CreateTextMessageRequest>(Lobby, 0, regular, plain, text, bytes), ItsResponse, members, canWrite},
        {make<CreateTextMessageRequest>(Lobby, Note, regular, plain, text, bytes), ItsResponse, members,
         &InRoom::m_canSendTextMessagesInDiscussion},
        {make<CreateTextMessageRequest>(Lobby, 0, meeting, plain, text, bytes), ItsResponse, members,
         &InRoom::m_canCreateMeetings},
        {make<CreateTextMessageRequest>(Lobby, 0, regular, plain, QString(), bytes), ItsResponse, readers,
         &InRoom::m_canSendFilesIntoRoomInMainThread},
        {make<UpdateTextMessageRequest>(Note, regular, plain, text, bytes),  ItsResponse, editors, canEdit},
        {make<UpdateTextMessageRequest>(Note, meeting, plain, text, bytes),  ItsResponse, members,
         &InRoom::m_canCreateMeetings},
        {make<UpdateTextMessageRequest>(Unknown, regular, plain, text, bytes), ItsResponse,
         all(no("TextMessage not found by textMessageId=999"))},
        {make<SetTextMessageTypeRequest>(Note, meeting),     ItsResponse, members, &InRoom::m_canCreateMeetings},
        {make<SetMeetingDateTimeDurationRequest>(Note, DateTimeDuration::of(1, 1)), ItsResponse, editors, canEdit},
        {make<DeleteTextMessageRequest>(Note),                               ItsResponse, editors, canEdit},
        {make<SetTextMessagePriorityRequest>(Issue, TextMessagePriority()),  ItsResponse, readers, canChangeIssues},
        {make<SetIssueTypeRequest>(Issue, IssueType()),                      ItsResponse, readers, canChangeIssues},
        {make<SetIssueStatusRequest>(Issue, IssueStatus()),                  ItsResponse, readers, canChangeIssues},
        {make<SetIssueAssigneesRequest>(Issue, nobody),                      ItsResponse, readers, canChangeIssues},
        {make<SetTextMessageUserReactionRequest>(Note, text),                ItsResponse, members,
         &InRoom::m_canReactToTextMessagesWithEmojiInMainThread},
        {make<SetTextMessageUserReactionRequest>(Reply, text),               ItsResponse, members,
         &InRoom::m_canReactToTextMessagesWithEmojiInDiscussion},
        {make<SetTextMessageUserReactionRequest>(Unknown, text),             ItsResponse, all(Yes)},
        {std::make_shared<TypingStateBroadcast>(Member, Lobby, true, -1, -1), ServerError, members, canWrite},

        {make<CreateAttachmentRequest>(Lobby, Note, text, 9),                ServerError, readers, canAttach},
        {make<AppendAttachmentChunkRequest>(NoteFile, 0, bytes),             ServerError, members, canWrite},
        {make<UpdateAttachmentStateRequest>(NoteFile, AttachmentState()),    ItsResponse, members, canWrite},
        {make<SetAttachmentFileChecksumRequest>(NoteFile, bytes),            ItsResponse, members, canWrite},
        {make<SetAttachmentThumbnailRequest>(NoteFile, bytes),               ItsResponse, members, canWrite},
        {make<RenameAttachmentRequest>(NoteFile, text),                      ItsResponse, owners, canAttach},
        {make<DeleteAttachmentRequest>(NoteFile),                            ItsResponse, owners, canAttach},
        {make<MoveAttachmentToAnotherTextMessageRequest>(NoteFile, Reply),   ServerError, members, canAttach},
        {make<AttachmentChunkRequest>(NoteFile, 0, 9),                       ServerError, readers},
        {make<AttachmentThumbnailRequest>(NoteFile),                         ServerError, readers},
        {make<AttachmentsRequest>(PackedIdSet{NoteFile, ReplyFile}),         ServerError, readers},

        {make<StartCallRequest>(Lobby, nobody),              ServerError, members, &InRoom::m_canIntercomTalk},
        {make<AcceptCallRequest>(Lobby, Colleague),          ServerError, members, &InRoom::m_canIntercomListen},
        {make<SendNudgeRequest>(Lobby, nobody),              ItsResponse, members, &InRoom::m_canSendNudge},
        {make<SendScreenVideoFrameRequest>(Lobby, bytes),    ItsResponse, members, &InRoom::m_canShareScreen},
        {make<UdpPingRequest>(),                             ItsResponse, all(no("Unsupported Protocol"))},
    };

    for (const auto& [room, answers] : {std::pair(Lobby, moderators), std::pair(Chat, chatModerators)}) {
        cases.insert(cases.end(), {
            {make<RenamePublicRoomRequest>(room, text),                         ItsResponse, answers},
            {make<SetSpecificRoomPermissionsRequest>(room, InRoom()),           ItsResponse, answers},
            {make<SetPersonalRoomPermissionsRequest>(Member, room, InRoom()),   ItsResponse, answers},
            {make<SetAutoAddNewUsersToRoomRequest>(room, true),                 ServerError, answers},
            {make<SetCanUsersSelfAddToRoomRequest>(room, true),                 ServerError, answers},
            {make<SetCanUsersSelfRemoveFromRoomRequest>(room, true),            ServerError, answers},
            {make<SetRoomPictureRequest>(room, bytes, RoomPictureProperties()), ServerError, answers},
        });
    }
    // clang-format on
    return cases;
}

class GateTable : public GateFixture
{
protected:
    // The stranger may create no room at all, the moderator no public one.
    GateTable()
    {
        m_organisation.changeUser(Stranger, [](User& user) {
            user.m_properties.m_personalGlobalPermissions = GlobalPermissions::allDenied();
        });
        m_organisation.changeUser(Moderator, [](User& user) {
            user.m_properties.m_personalGlobalPermissions.m_canCreatePublicRoom = PermissionState::Denied;
        });
        settle();
    }

    // A refusal is seen on the connection, and must change nothing. What passes is not carried out here.
    void expectAnswers(const Case& row)
    {
        SCOPED_TRACE(row.message->toString().toStdString());
        EngineEventRecorder changes(engine());
        for (size_t role = 0; role < Roles.size(); ++role) {
            const QString answer = row.answers[role] == Yes ? verdict(Roles[role], *row.message)
                                                            : refusalOf(Roles[role], *row.message, row.form);
            EXPECT_EQ(answer, row.answers[role]) << "for user " << Roles[role];
        }
        EXPECT_THAT(changes.take(), testing::IsEmpty());
    }
};

TEST_F(GateTable, decidesByWhatAMessageNames)
{
    for (const Case& row : ruledCases())
        expectAnswers(row);
}

TEST_F(GateTable, refusesAMemberWithoutThePermissionThatAMessageNeeds)
{
    for (const Case& row : ruledCases()) {
        if (!row.needs)
            continue;
        m_organisation.denyOnly({row.needs});
        EXPECT_NE(verdict(Member, *row.message), Yes) << row.message->toString().toStdString();
        EXPECT_EQ(verdict(Administrator, *row.message), Yes) << row.message->toString().toStdString();
    }
}

TEST_F(GateTable, everyOtherTypeIsOpenToAllOrForAdministratorsOrUnexpected)
{
    types::Types elsewhere = types::BeforeLogin;
    for (const Case& row : ruledCases())
        elsewhere.insert(row.message->type().value());

    const QString noAdmin = no("Admin rights required");
    for (const MessagePointer& message : oneOfEachType()) {
        const NetworkMessageType::Value type = message->type().value();
        if (types::OpenToAll.contains(type)) {
            expectAnswers({message, ServerError, {Yes, Yes, Yes, Yes}});
        } else if (types::AdminOnlyWithResponse.contains(type)) {
            expectAnswers({message, ItsResponse, {noAdmin, noAdmin, noAdmin, Yes}});
        } else if (types::AdminOnlyWithEvent.contains(type)) {
            expectAnswers({message, ServerError, {noAdmin, noAdmin, noAdmin, Yes}});
        } else if (!elsewhere.contains(type)) {
            const auto received = NetworkMessage::createFromArgs(message->type(), message->toArgs());
            EXPECT_EQ(refusalOf(Administrator, *message, ServerError),
                      no("PermissionManager: Unexpected NetworkMessage: " + received->toString()))
                << "If a handler serves it, say at the top of this file who may send it.";
        }
    }
}

TEST_F(GateTable, nothingButTheWayInPassesBeforeLogin)
{
    TestClient& anonymous = connectClient();
    for (MessagePointer message : oneOfEachType()) {
        if (types::BeforeLogin.contains(message->type().value()))
            continue;
        if (message->as<SetMeetingDateTimeDurationRequest>()) // unreadable without a time
            message = make<SetMeetingDateTimeDurationRequest>(Note, DateTimeDuration::of(1, 1));
        EXPECT_THAT(anonymous.askForServerError(*message).toStdString(),
                    testing::StartsWith("You need to login first to perform this action: "
                                        + message->type().name().toStdString()));
    }
    EXPECT_THAT(anonymous.takeEverything(), testing::IsEmpty());
}

} // namespace
} // namespace organisation
