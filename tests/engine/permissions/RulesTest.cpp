// What the rules ask besides the role: that things exist, that a change makes sense, and the permissions.
#include "PermissionsFixture.h"
#include "engine/permissions/IntercomPermissionUtil.h"

namespace organisation {
namespace {

using Rules = PermissionsFixture;
using Global = GlobalPermissions;
using InRoom = RoomPermissions;

// A reason is completed to a sentence for display: "Issue expected" gets a full stop, while "Must
// be active." keeps the one it has instead of ending in two.
TEST(Permission, isDisplayedWithOneFullStop)
{
    EXPECT_EQ(Yes.displayText(), "Permission granted.");
    EXPECT_EQ(No.displayText(), "Permission denied.");
    EXPECT_EQ(no("Issue expected").displayText(), "Permission denied: Issue expected.");
    EXPECT_EQ(no("Must be active.").displayText(), "Permission denied: Must be active.");
}

// Checks are grouped by the kind of thing that is missing, since the refusal names the kind and
// the id that was looked up. Where the last group expects a bare No, the caller learns no reason.
TEST_F(Rules, nameWhatDoesNotExist)
{
    const Asker admin = as(Administrator);
    // The first three calls have an unknown target, the last three an unknown asker. All must give
    // the same text, so the asker is looked up just as the target is, even if the room or message
    // he asks about exists.
    EXPECT_THAT((QList{mayUpdateUserProfile(admin, Unknown), maySetUserAdminRole(admin, Unknown, true),
                       maySetUserStatus(admin, Unknown, UserStatus::all(), UserStatus::Active),
                       mayDeleteRoom(as(Unknown), Lobby), mayModeratePublicRoom(as(Unknown), Lobby),
                       maySetIssueProperty(as(Unknown), Issue)}),
                testing::Each(no("User not found by userId=999.")));
    EXPECT_THAT((QList{mayClonePublicRoom(admin, Unknown), mayDeleteRoom(admin, Unknown),
                       mayModeratePublicRoom(admin, Unknown), maySelfAddToRoom(admin, Unknown),
                       maySelfRemoveFromRoom(admin, Unknown)}),
                testing::Each(no("Room not found by roomId=999.")));
    EXPECT_THAT((QList{mayUpdateTextMessage(admin, Unknown), mayDeleteTextMessage(admin, Unknown),
                       maySetIssueProperty(admin, Unknown), mayAttachToExistingTextMessage(admin, Unknown)}),
                testing::Each(no("TextMessage not found by textMessageId=999.")));
    // Of the three ids passed for download the first exists and two do not. The refusal names 999
    // and not 1000, so the check stops at the first missing id in the given order.
    EXPECT_THAT((QList{mayUploadAttachment(admin, Unknown), mayRenameOrDeleteAttachment(admin, Unknown),
                       mayDownloadAttachments(admin, {NoteFile, Unknown, Unknown + 1})}),
                testing::Each(no("Attachment not found by attachmentId=999.")));
    EXPECT_THAT((QList{mayCall(admin, Unknown), mayMoveAttachment(admin, Unknown, Note),
                       mayMoveAttachment(admin, NoteFile, Unknown), maySetUserPassword(as(Unknown), Unknown),
                       mayAddUserToPublicRoom(admin, Stranger, Unknown), mayCreatePublicRoom(as(Unknown))}),
                testing::Each(No));
    // A wrong id from a client is an ordinary refusal here, so none of the calls above may leave a
    // warning in the log.
    EXPECT_THAT(log.take(QtWarningMsg), testing::IsEmpty());
}

// Here 101 is Stranger and 201 is Lobby. The critical lines are compared as whole lists, so an
// additional line breaks the test just as a missing one does.
TEST_F(Rules, logAMissingMembershipWhereTheyExpectOne)
{
    const QString notAMember = "UserToRoomRelation not found by userId=101 and roomId=201.";
    EXPECT_TRUE(mayDeleteTextMessage(as(Stranger), Note).isDenied());
    EXPECT_TRUE(mayAttachToExistingTextMessage(as(Stranger), Note).isDenied());
    // Two calls were refused, but one line is expected from both together. A change that makes
    // each of them log the missing membership would fail here.
    EXPECT_EQ(log.take(QtCriticalMsg), QStringList{notAMember});

    // The caller gets a plain No for both a missing membership and a missing room. Which of the
    // two it was can be told from the log alone, hence the check of its lines in the order of the
    // calls.
    EXPECT_EQ(maySetRoomPinnedOrArchivedOrMuted(as(Stranger), Lobby), No);
    EXPECT_EQ(maySetRoomPinnedOrArchivedOrMuted(as(Member), Unknown), No);
    EXPECT_EQ(log.take(QtCriticalMsg), (QStringList{notAMember, "Room not found by roomId=999."}));
}

TEST_F(Rules, refuseAccountChangesThatMakeNoSense)
{
    const Asker admin = as(Administrator);
    // Asker and target are the same administrator, and this is what must refuse the change, not a
    // lack of rights.
    EXPECT_EQ(maySetUserAdminRole(admin, Administrator, false),
              no("You can't enable or disable the admin role for yourself."));
    // Both calls ask for the state that already holds: Suspended is an administrator in the
    // fixture and Member is not. A role change must really change something to be allowed.
    EXPECT_EQ(maySetUserAdminRole(admin, Suspended, true), no("The user already is  admin"));
    EXPECT_EQ(maySetUserAdminRole(admin, Member, false), no("The user already is not admin"));

    // The third argument lists the current statuses from which the change is accepted. Passing all
    // of them rules that check out, so that only the rule about oneself can refuse.
    EXPECT_EQ(maySetUserStatus(admin, Administrator, UserStatus::all(), UserStatus::Suspended),
              no("You can't set user status for yourself."));
    // Only Active is accepted as the current status, but the user is Suspended, so the refusal
    // names the status that was found and not the one that was wanted.
    EXPECT_EQ(maySetUserStatus(admin, Suspended, {UserStatus::Active}, UserStatus::DeletionInProgress),
              no("Wrong current UserStatus: Suspended"));
    // The nickname looks like a placeholder of QString::arg. If the text were filled in by chained
    // arg calls, the "%2" brought in by the name would be replaced by the next value, giving "Sue
    // Suspended" instead of "Sue %2".
    organisation.changeUser(Suspended, [](User& user) { user.m_properties.m_nickname = "Sue %2"; });
    EXPECT_EQ(maySetUserStatus(admin, Suspended, UserStatus::all(), UserStatus::Suspended),
              no("Wrong user status transition for user Sue %2: from Suspended to Suspended"));

    // Once deletion has begun, the profile is closed to the administrator and to the user himself
    // alike, so neither role nor ownership outweighs the status.
    organisation.changeUser(Member, [](User& user) { user.m_status = UserStatus::DeletionInProgress; });
    EXPECT_EQ(mayUpdateUserProfile(admin, Member), no("User deletion is in progress."));
    EXPECT_EQ(mayUpdateUserProfile(as(Member), Member), no("User deletion is in progress."));
}

TEST_F(Rules, letAUserChangeThePasswordThatHeIsForcedToChange)
{
    // With the permission denied and no flag set, a user may not change even his own password.
    // This is the baseline that gives the Yes below its meaning.
    organisation.denyOnly({&Global::m_canChangePassword});
    EXPECT_EQ(maySetUserPassword(as(Member), Member), No);

    // The flag outweighs the denied permission, as he could not otherwise do what he is forced to
    // do. It works for his own account only: Colleague is still refused.
    organisation.changeUser(Member,
                            [](User& user) { user.m_properties.m_isUserForcedToChangeItsPassword = true; });
    EXPECT_EQ(maySetUserPassword(as(Member), Member), Yes);
    EXPECT_EQ(maySetUserPassword(as(Colleague), Member), No);
}

TEST_F(Rules, keepWhatIsForPublicRoomsOutOfPrivateOnes)
{
    // Member belongs to Chat, and as an administrator he has the widest role too. The refusals
    // below therefore come from the type of the room, not from a missing membership or right.
    organisation.changeUser(Member, [](User& user) { user.m_isAdmin = true; });
    const Asker admin = as(Member);
    EXPECT_EQ(mayClonePublicRoom(admin, Chat), no("Only Public room can be cloned"));
    EXPECT_EQ(maySelfAddToRoom(admin, Chat), no("Only RoomType::Public is allowed"));
    EXPECT_EQ(maySelfRemoveFromRoom(admin, Chat), no("Only RoomType::Public is allowed"));
    EXPECT_EQ(maySetPublicRoomModerator(admin, Chat, Colleague, true),
              no("Cannot set moderator for private room."));
    // These three give no reason, unlike the calls above. Leaving by oneself is refused in the
    // same way as removing the other.
    EXPECT_EQ(mayAddUserToPublicRoom(admin, Stranger, Chat), No);
    EXPECT_EQ(mayRemoveUserFromPublicRoom(admin, Member, Chat), No);
    EXPECT_EQ(mayRemoveUserFromPublicRoom(admin, Colleague, Chat), No);

    EXPECT_EQ(mayCreatePrivateRoom(admin, Member), no("Private chat with yourself"));
    // Without a particular partner the question is whether he may create private rooms at all, so
    // the rule against a chat with oneself has nothing to compare.
    EXPECT_EQ(mayCreatePrivateRoom(admin, NoParticularUserId), Yes);
}

TEST_F(Rules, refuseMembershipChangesThatMakeNoSense)
{
    const Asker admin = as(Administrator);
    EXPECT_EQ(mayAddUserToPublicRoom(admin, Unknown, Lobby), no("User is not exists"));
    // With the existence check skipped, the same unknown user is accepted. A caller who skips it
    // has to know by other means that the user exists.
    EXPECT_EQ(mayAddUserToPublicRoom(admin, Unknown, Lobby, UserExistenceCheck::Skipped), Yes);
    EXPECT_EQ(mayAddUserToPublicRooms(admin, Member, {Lobby, Chat}), no("User is already in Room"));
    // An empty list gives Yes even to Stranger, because there is no room that could refuse him.
    // Yes must not be read here as a right to add users.
    EXPECT_EQ(mayAddUserToPublicRooms(as(Stranger), Member, {}), Yes);
    EXPECT_EQ(mayRemoveUserFromPublicRoom(admin, Stranger, Lobby), notIn(Lobby));
    EXPECT_EQ(maySetPublicRoomModerator(admin, Lobby, Stranger, true), notIn(Lobby));
    EXPECT_EQ(maySetPublicRoomModerator(admin, Lobby, Moderator, true),
              no("The target user is already moderator"));
    EXPECT_EQ(maySetPublicRoomModerator(admin, Lobby, Member, false),
              no("The target user is already not moderator"));
}

TEST_F(Rules, leaveARoomItsLastModerator)
{
    // The administrator is held to the rule like the moderator himself: his role does not let him
    // leave the room without a moderator, neither by removing the user nor by taking the right
    // away.
    for (const Asker& asker : {as(Moderator), as(Administrator)}) {
        EXPECT_EQ(mayRemoveUserFromPublicRoom(asker, Moderator, Lobby),
                  no("Removing last Moderator from Public Room is forbidden"));
        EXPECT_EQ(maySetPublicRoomModerator(asker, Lobby, Moderator, false),
                  no("Cannot disable the last moderator in this room."));
    }
    // A second moderator lifts both refusals. The calls only answer a question and change nothing,
    // so after the Yes to removing Moderator he is still there for the next check, which Member
    // asks with his new right.
    organisation.changeMembership(Member, Lobby, [](auto& membership) { membership.m_isModerator = true; });
    EXPECT_EQ(mayRemoveUserFromPublicRoom(as(Moderator), Moderator, Lobby), Yes);
    EXPECT_EQ(maySetPublicRoomModerator(as(Member), Lobby, Moderator, false), Yes);
}

TEST_F(Rules, refuseTypesThatAMessageCannotHave)
{
    const Asker admin = as(Administrator);
    const Permission noMeeting = no("Creating meetings in discussion is forbidden");
    EXPECT_EQ(mayCreateTextMessage(admin, Lobby, /*isInDiscussion=*/true, TextMessageType::Meeting),
              noMeeting);
    // Reply is part of a discussion, so turning it into a meeting is refused with the same text as
    // creating one there. Otherwise an update would be a way round the rule for new messages.
    EXPECT_EQ(mayUpdateTextMessage(admin, Reply, TextMessageType::Meeting), noMeeting);
    EXPECT_EQ(mayUpdateTextMessage(admin, Issue, TextMessageType::Issue),
              no("Text message is already has the same text message type"));
}

TEST_F(Rules, leaveAnIssueToItsAuthorAndAssigneesWhateverIsDenied)
{
    // Both rights are denied that could explain a Yes, so what lets Colleague change the issue is
    // his own relation to it. Member has none yet and gets a No.
    organisation.denyOnly(
        {&InRoom::m_canChangePropertiesOfUnrelatedIssues, &InRoom::m_canSendTextMessagesInMainThread});
    EXPECT_EQ(maySetIssueProperty(as(Colleague), Issue), Yes);
    EXPECT_EQ(maySetIssueProperty(as(Member), Issue), No);

    // The assignees are replaced by two users of whom only Member is in Lobby. Being assigned is
    // enough for him, but it does not stand in for the membership that Stranger lacks.
    organisation.changeMessage(Issue, [](TextMessage& issue) {
        issue.m_properties.m_issueAssignees = {Stranger, Member};
    });
    EXPECT_EQ(maySetIssueProperty(as(Member), Issue), Yes);
    EXPECT_EQ(maySetIssueProperty(as(Stranger), Issue), notIn(Lobby));
}

TEST_F(Rules, takeHisOwnMessagesFromSomebodyWhoHasLeftTheRoom)
{
    // An assertion, since the rest would ask about a member if the removal failed. Having written
    // the message does not help him afterwards, neither with the text nor with its file.
    ASSERT_TRUE(engine.memberships()->deleteUserToRoomRelationByUserIdAndRoomId(Member, Lobby));
    EXPECT_EQ(mayUpdateTextMessage(as(Member), Note), No);
    EXPECT_EQ(mayRenameOrDeleteAttachment(as(Member), NoteFile), No);
    EXPECT_EQ(mayDownloadAttachment(as(Member), NoteFile), notIn(Lobby, Member));
}

TEST_F(Rules, allowAPrivateCallOnlyIfTheOtherCanTakePart)
{
    // Chat has Colleague as its other side, so his suspension leaves nobody to call. In Lobby the
    // suspension of one user does not matter.
    organisation.changeUser(Colleague, [](User& user) { user.m_status = UserStatus::Suspended; });
    EXPECT_EQ(mayCall(as(Member), Chat), No);
    EXPECT_EQ(mayCall(as(Member), Lobby), Yes);
}

TEST_F(Rules, sayWhyAnAuthorWhoMayNotEditMayNotAttach)
{
    // The permission to attach files stays granted. Attaching counts as updating the message, so
    // the missing right to edit is what refuses, and the text has to explain this dependency.
    organisation.denyOnly({&InRoom::m_canEditOrDeleteOwnTextMessagesInMainThread});
    EXPECT_EQ(mayAttachToExistingTextMessage(as(Member), Note),
              no("Since there is no permission to update a text message, there is no permission to add an "
                 "attachment to it."));
}

// The names of all that a plain member is denied, of things that he may do while every permission is granted.
QString deniedTo(const Asker& asker)
{
    // clang-format off
    const std::pair<const char*, Permission> actions[] = {
        {"privateRoom",   mayCreatePrivateRoom(asker, Stranger)},
        {"publicRoom",    mayCreatePublicRoom(asker)},
        {"clone",         mayClonePublicRoom(asker, Lobby)},
        {"search",        maySearchUsers(asker)},
        {"details",       maySeeOtherUsersPersonalDetails(asker)},
        {"password",      maySetUserPassword(asker, Member)},
        {"token",         mayRenewWebApiAccessToken(asker, Member)},
        {"post",          mayCreateTextMessage(asker, Lobby, false)},
        {"reply",         mayCreateTextMessage(asker, Lobby, true)},
        {"issue",         mayCreateTextMessage(asker, Lobby, false, TextMessageType::Issue)},
        {"toIssue",       mayUpdateTextMessage(asker, Note, TextMessageType::Issue)},
        {"meeting",       mayCreateTextMessage(asker, Lobby, false, TextMessageType::Meeting)},
        {"toMeeting",     mayUpdateTextMessage(asker, Note, TextMessageType::Meeting)},
        {"edit",          mayUpdateTextMessage(asker, Note)},
        {"editReply",     mayDeleteTextMessage(asker, Reply)},
        {"othersIssue",   maySetIssueProperty(asker, Issue)},
        {"sendFile",      mayAttachToNewTextMessage(asker, Lobby, false)},
        {"replyFile",     mayAttachToNewTextMessage(asker, Lobby, true)},
        {"attach",        mayAttachToExistingTextMessage(asker, Note)},
        {"attachToReply", mayAttachToExistingTextMessage(asker, Reply)},
        {"rename",        mayRenameOrDeleteAttachment(asker, NoteFile)},
        {"renameInReply", mayRenameOrDeleteAttachment(asker, ReplyFile)},
        {"upload",        mayUploadAttachment(asker, NoteFile)},
        {"uploadToReply", mayUploadAttachment(asker, ReplyFile)},
        {"download",      mayDownloadAttachment(asker, NoteFile)},
        {"call",          mayCall(asker, Lobby)},
        {"listen",        mayIntercomListen(asker, Lobby)},
        {"talk",          mayIntercomTalk(asker, Lobby)},
        {"watch",         mayIntercomWatchVideo(asker, Lobby)},
        {"stream",        mayIntercomStreamVideo(asker, Lobby)},
        {"screen",        mayShareScreen(asker, Lobby)},
        {"nudge",         maySendNudge(asker, Lobby)},
    };
    // clang-format on
    QStringList denied;
    // The answers were all worked out when the array was filled. Names are collected in the order
    // of the array, and the expected strings of the tests below must follow it: "password token"
    // matches, "token password" would not.
    for (const auto& [name, permission] : actions) {
        if (permission.isDenied())
            denied.append(name);
    }
    return denied.join(' ');
}

TEST_F(Rules, eachGlobalPermissionGuardsItsActionsAndNoOthers)
{
    // A denial alone leaves "search" allowed, whether of private or of public rooms; only both
    // together take it away, so one of the two rights is enough for searching. Denying the change
    // of passwords also denies the token, but not the other way round.
    const std::pair<QList<PermissionState Global::*>, const char*> cases[] = {
        {{&Global::m_canCreatePrivateRoom}, "privateRoom"},
        {{&Global::m_canCreatePublicRoom}, "publicRoom clone"},
        {{&Global::m_canCreatePrivateRoom, &Global::m_canCreatePublicRoom},
         "privateRoom publicRoom clone search"},
        {{&Global::m_canSeeOtherUsersPropertiesPersonalDetails}, "details"},
        {{&Global::m_canChangePassword}, "password token"},
        {{&Global::m_canRenewWebApiAccessToken}, "token"},
    };
    // Each call of denyOnly has to replace the denials of the case before. If they added up, the
    // later cases would find more denied than their row names.
    for (const auto& [permissions, actions] : cases) {
        organisation.denyOnly(permissions);
        EXPECT_EQ(deniedTo(as(Member)), actions);
    }
}

TEST_F(Rules, eachRoomPermissionGuardsItsActionsAndNoOthers)
{
    // An action may need several rights and then appears in several rows: "toIssue" needs sending,
    // editing his own messages and creating issues. "download" appears in none, so members need no
    // room permission for it. A new action in deniedTo must be added to each row whose permission
    // guards it.
    const std::pair<PermissionState InRoom::*, const char*> cases[] = {
        {&InRoom::m_canSendTextMessagesInMainThread,
         "post issue toIssue meeting toMeeting edit sendFile attach rename upload"},
        {&InRoom::m_canSendTextMessagesInDiscussion,
         "reply editReply replyFile attachToReply renameInReply uploadToReply"},
        {&InRoom::m_canEditOrDeleteOwnTextMessagesInMainThread, "toIssue toMeeting edit attach rename"},
        {&InRoom::m_canEditOrDeleteOwnTextMessagesInDiscussion, "editReply attachToReply renameInReply"},
        {&InRoom::m_canAttachOrDeleteFilesInOwnTextMessagesInMainThread, "attach rename"},
        {&InRoom::m_canAttachOrDeleteFilesInOwnTextMessagesInDiscussion, "attachToReply renameInReply"},
        {&InRoom::m_canSendFilesIntoRoomInMainThread, "sendFile"},
        {&InRoom::m_canSendFilesIntoRoomInDiscussion, "replyFile"},
        {&InRoom::m_canCreateIssues, "issue toIssue"},
        {&InRoom::m_canCreateMeetings, "meeting toMeeting"},
        {&InRoom::m_canChangePropertiesOfUnrelatedIssues, "othersIssue"},
        {&InRoom::m_canUseIntercom, "call listen talk watch stream"},
        {&InRoom::m_canIntercomListen, "call listen"},
        {&InRoom::m_canIntercomTalk, "call talk"},
        {&InRoom::m_canIntercomWatchVideo, "watch"},
        {&InRoom::m_canIntercomStreamVideo, "stream"},
        {&InRoom::m_canShareScreen, "screen"},
        {&InRoom::m_canSendNudge, "nudge"},
    };
    for (const auto& [permission, actions] : cases) {
        organisation.denyOnly({permission});
        EXPECT_EQ(deniedTo(as(Member)), actions);
    }
}

TEST_F(Rules, anIntercomSummaryKeepsTheRoomsOfEachRight)
{
    using IntercomPermissionUtil::removeNonGrantedIntercomSummary;
    // A null summary stays null, so there is nothing to filter and no empty summary is made of it.
    EXPECT_TRUE(removeNonGrantedIntercomSummary(engine.get(), UserIntercomSummary()).isNull());

    // Besides the two rooms that Member may use, the lists hold Board and a room that does not
    // exist. Both must be dropped silently, without spoiling the rest.
    const FlatSet<qint64> asked = {Lobby, Chat, Board, Unknown};
    const UserIntercomSummary summary = UserIntercomSummary::of(Member, asked, asked, asked, asked);
    const std::pair<PermissionState InRoom::*, FlatSet<qint64> UserIntercomSummary::*> cases[] = {
        {&InRoom::m_canIntercomListen, &UserIntercomSummary::m_roomIdsToReceiveAudioFrom},
        {&InRoom::m_canIntercomTalk, &UserIntercomSummary::m_roomIdsToStreamAudioTo},
        {&InRoom::m_canIntercomWatchVideo, &UserIntercomSummary::m_roomIdsToReceiveCameraFrom},
        {&InRoom::m_canIntercomStreamVideo, &UserIntercomSummary::m_roomIdsToStreamCameraTo},
    };
    // Denying one right empties just the list that belongs to it, and the other three keep Lobby
    // and Chat. This shows that each list is filtered by its own permission.
    for (const auto& [permission, roomIds] : cases) {
        const FlatSet<qint64> his = {Lobby, Chat};
        UserIntercomSummary expected = UserIntercomSummary::of(Member, his, his, his, his);
        expected.*roomIds = {};
        organisation.denyOnly({permission});
        EXPECT_EQ(removeNonGrantedIntercomSummary(engine.get(), summary), expected);
    }
}

} // namespace
} // namespace organisation
