// The texts of messages. They are not for the log alone: a client that is refused gets to see them.
#include "client_server_protocol/messages/All.h"
#include "support/Test.h"

#include <QScopeGuard>

#include <source_location>

using namespace client_server_protocol;

// clang-format off
namespace {

const QByteArray data = hex("0aff");
const QString answered = "m_requestId=7, m_error=ResponseError[m_errorCode=0, m_errorText=], ";

void expectPairs(const NetworkMessage& message, const QString& pairs,
                 std::source_location at = std::source_location::current())
{
    const testing::ScopedTrace trace(at.file_name(), int(at.line()), "");
    EXPECT_EQ(message.toString(), message.type().name() + "[" + pairs + "]");
}

} // namespace

TEST(MessageText, beginsInOneOfSeveralWays)
{
    expectPairs(SendInviteRequest(7, 12, 3), "requestId()=7, m_roomId=12, m_recipientUserId=3");
    expectPairs(SendInviteRequest(), "Null");
    expectPairs(AddUserToPublicRoomRequest(7, 3, 12), "m_userId=3, m_roomId=12");
    expectPairs(AddUserToPublicRoomRequest(), "Null");
    expectPairs(AcceptCallRequest(7, 12, 3), "m_requestId=7, m_roomId=12, m_callerUserId=3");
    expectPairs(AcceptCallRequest(), "Null, m_roomId=0, m_callerUserId=0");
    expectPairs(SetIssueTypeRequest(), "requestId()=0, m_textMessageId=-1, m_issueType.name()=Task");
    expectPairs(SetTextMessageUserReactionRequest(7, 5, "x"), "m_requestId=7, m_textMessageId=5, m_reactionUnicodeText=x");
    expectPairs(TestPushNotificationRequest(), "isNull=true, requestId=0, target=SenderOnly");
    expectPairs(SetUserNameResponse(7, 3), answered + "m_userId=3");
    expectPairs(SetUserNameResponse(), "Null, m_userId=0");
    expectPairs(DeleteAttachmentResponse(), "Null");
    expectPairs(ServerCrashReportsResponse(7, QStringList{"a"}),
                answered + "error()=ResponseError[m_errorCode=0, m_errorText=], m_crashReports.size()=1");
    expectPairs(CallEndedEvent(12, 4, CallEndReason::CalleeIsBusy, 3),
                "m_roomId=12, m_callEnderUserId=4, m_callEndReason.name()=CalleeIsBusy, m_callerUserId=3");
    expectPairs(CallEndedEvent(), "Null");
    expectPairs(WebClientOptionsChangedEvent(), "webClientOptions()=QString WebClientOptions[Null]");
}

TEST(MessageText, hasSomeFieldsInAnotherOrderOrNotAtAll)
{
    expectPairs(CreateAttachmentRequest(7, 12, 5, "a", 300),
                "requestId()=7, m_textMessageId=5, m_roomId=12, m_fileName=a, m_fileSize=300");
    expectPairs(SetPersonalRoomPermissionsRequest(7, 3, 12, {}),
                "m_roomId=12, m_userId=3, m_personalRoomPermissions=" + RoomPermissions().toString());
    expectPairs(TypingStateBroadcast(3, 12, true, 5, 6), "m_userId=3, m_roomId=12, m_isTyping=true, m_editingTextMessageId=5");
    expectPairs(ClearChatHistoryRequest(7, 12, 1000),
                "m_roomId=12, m_topLevelTextMessageCreatedTimeRange=" + TimeRange().toString());
    expectPairs(LoginRequest(7, "ann", "pw", ClientType::Web, "", true),
                "requestId()=7, m_userName=ann, m_clientType.name()=Web, m_clientDeviceToken.size()=0, "
                "m_isClientSignedByProductionCertificate=true");
}

TEST(MessageText, hasOnlyTheSizeOfWhatIsSecretOrLarge)
{
    expectPairs(LoginResponse(7, LoginResponseStatus::Success, data, 3, false),
                answered + "m_status.name()=Success, m_userSessionId.size()=2, m_userId=3, m_isCloudModeEnabled=false");
    expectPairs(SetUserPasswordRequest(7, 3, "", "äbc"), "m_userId=3, m_currentPassword.length()=0, m_newPassword.length()=3");
    expectPairs(UserSelfRegistrationRequest(7, "ann", "pw", "a@b", "123"),
                "requestId()=7, m_userName=ann, m_password.size()=2, m_emailAddress=a@b, m_verificationCode.size()=3");
    expectPairs(SetPushNotificationEncryptionKeyRequest(7, data), "requestId()=7, m_encryptionKey.size()=2");
    expectPairs(ImportUsersRequest(7, QList<UserToImport>(3)), "m_usersToImport.size()=3");
    expectPairs(UserThumbnailsResponse(7, {{3, data}}), answered + "m_userThumbnails.count()=1");
    expectPairs(ScreenVideoFrameEvent(12, 3, data), "m_roomId=12, m_screenPublisherUserId=3, m_screenVideoFrameData.length()=2");
    expectPairs(RemoteUserInputEvent(12, 3, 4, data), "m_roomId=12, m_masterUserId=3, m_slaveUserId=4, m_eventData=QByteArray[size=2]");
    expectPairs(SetRoomPictureRequest(7, 12, data, {}),
                "requestId()=7, roomId()=12, roomPictureData().size()=2, roomPictureProperties()=" + RoomPictureProperties().toString());

    const auto user = UserToImport::of("ann", "pw", UserStatus::Suspended, true, UserProperties(), FlatSet<qint64>{3, 5}, FlatSet<qint64>());
    EXPECT_EQ(user.toString(), "QString UserToImport[m_userName=ann, m_password.size()=2, m_userStatus=1, m_isAdmin=true, "
                               "m_properties=" + UserProperties().toString() + ", m_regularInRooms={3,5}, m_moderatorInRooms={}]");
}

TEST(MessageText, namesEnumerationsAndBytesInSeveralWays)
{
    expectPairs(InitConnectionResponse(7, InitConnectionStatus::StatusLoginRequired), answered + "m_status=1");
    expectPairs(SimulateServerCrashRequest(7, SimulateServerCrashRequest::NewThread), "requestId()=7, m_crashThreadType=1");
    expectPairs(TestPushNotificationRequest(7, PushNotificationTarget(2)), "isNull=false, requestId=7, target=Unknown");
    expectPairs(UserPictureResponse(7, PictureStatus::StatusNotFound, 3, {}),
                answered + "displayName(m_status)=StatusNotFound, m_userId=3, m_userPicture=QString UserPicture[Null]");
    expectPairs(RoomPictureResponse(7, PictureStatus::StatusNotModified, 12, {}),
                answered + "m_status=StatusNotModified, m_roomId=12, m_roomPicture=QString RoomPicture[Null]");
    expectPairs(AppendAttachmentChunkResponse(7, 9, AppendAttachmentChunkError::FileWriteError),
                answered + "m_attachmentId=9, m_error.name()=FileWriteError");
    expectPairs(TextMessagesInRoomRequest(7, 12, 0, 100, 20, MessageFetchDirection::Previous),
                "requestId()=7, m_roomId=12, m_parentTextMessageId=0, m_boundaryTextMessageId=100, "
                "m_maxTextMessagesLimit=20, m_direction=Previous");
    expectPairs(DeleteUserSessionRequest(7, data), "requestId()=7, userSessionIdHash=0aff");
    expectPairs(SetMeetingDateTimeDurationRequest(),
                "requestId()=0, m_textMessageId=-1, m_meetingDateTimeDuration.toDebugString()=" + DateTimeDuration().toDebugString());
}

TEST(MessageText, hasAFormForEachKindOfCollection)
{
    expectPairs(HandshakeRequest(7, 21, HostPort(), {32512, 1}),
                "requestId()=7, m_clientProtocolVersion=21, m_tarnelServerHostPort=QString HostPort[Null], "
                "m_networkMessageTypesSupportedByClient={1,32512}");
    expectPairs(AddUserToPublicRoomsResponse(7, QList<qint64>{5, 3, 5}), answered + "m_userAddedToRoomIds={5,3,5}");
    expectPairs(SetRemoteControlEnabledRequest(7, 12, {9, 4}), "requestId()=7, m_roomId=12, m_enabledUserIds=[4,9]");
    expectPairs(TextMessageBundleRequest(7, {{10, 100}, {11, 5}}), "requestId()=7, m_roomIdToMinTextMessageIdMap=[10=100, 11=5]");
    expectPairs(PresenceStatusChangedEvent({{7, PresenceStatus::Available}, {9, PresenceStatus::Away}}),
                "m_presenceStatuses={7:Available, 9:Away}");
    expectPairs(AttachmentSummaryChecksumsResponse(7, {{11, data}, {12, data}}), answered + "m_roomIdToChecksumMap={11:0aff, 12:0aff}");

    const PingScore score = PingScore::of(40, 2);
    expectPairs(PingScoresResponse(7, {{3, score}, {4, score}}), answered + "3=" + score.toString() + ", 4=" + score.toString());
    expectPairs(PingScoresResponse(7, PingScores()), answered.chopped(2));

    const QString summary = UserIntercomSummary().toString();
    expectPairs(UserIntercomSummariesResponse(7, QList<UserIntercomSummary>(2)),
                answered + "m_userIntercomSummaries={" + summary + ", " + summary + "}");
}
// clang-format on

TEST(StatusOfAResponse, isNamedAsItIsSpelled)
{
    EXPECT_EQ(InitConnectionResponse::statusName(InitConnectionResponse::castToStatus(1)),
              "StatusLoginRequired");
    EXPECT_EQ(RoomPictureResponse::displayName(RoomPictureResponse::castToStatus(2)), "CreatedOrUpdated");
}

TEST(LoginResponseStatus, sendsTheUserToHisAdministratorWhereOnlyHeCanHelp)
{
    EXPECT_EQ(LoginResponseStatus::fromInt(2).explanationText(), "Invalid password");
    EXPECT_EQ(LoginResponseStatus::fromInt(9).explanationText(),
              "User have duplicates on Directory server\nContact your Administrator to resolve this issue");
    for (const LoginResponseStatus status : LoginResponseStatus::all())
        EXPECT_EQ(status.explanationText().contains("Administrator"), status.value() >= 8)
            << int(status.value());
}

TEST(CallEndReason, isDisplayedInTheDisplayLanguageOrByItsName)
{
    EXPECT_EQ(CallEndReason(CallEndReason::CalleeIsBusy).displayText(), "The callee is busy");

    const auto restore = qScopeGuard([] { Tr::setDisplayLanguage(Tr::English); });
    Tr::setDisplayLanguage(Tr::French);
    EXPECT_EQ(CallEndReason(CallEndReason::CallCompleted).displayText(),
              "Le correspondant a mis fin à l’appel");
    EXPECT_EQ(CallEndReason(CallEndReason::CalleeIsWrongError).displayText(), "CalleeIsWrongError");
}
