// Every rule, through its watcher, against every role, while no permission is denied.
#include "PermissionsFixture.h"

#include <source_location>

namespace organisation {
namespace {

// The order is shared with the fields of Answers and the matcher in expect(). A change in one
// place alone would compare answers with the wrong role.
constexpr std::array askers = {Stranger, Member, Moderator, Administrator, Suspended};

// Turns each rule into a table row. The template argument of expect() names the watcher, the
// braces hold the five expected answers, and the remaining arguments go to the watcher's
// constructor.
class Roles : public PermissionsFixture
{
protected:
    struct Answers
    {
        Permission stranger, member, moderator, administrator, suspended;
        // As a default member initializer this yields the place where the braces of a row are
        // written. Rows must leave it out, and the struct must stay an aggregate, since a
        // constructor would report its own position.
        std::source_location at = std::source_location::current();
    };

    template<class Watcher, class... Arguments>
    void expect(const Answers& answers, const Arguments&... arguments)
    {
        // Without this trace a failure would point only into this function, which all rows share.
        const testing::ScopedTrace trace(answers.at.file_name(), int(answers.at.line()), "this row");
        // The answers are collected first and compared together, so that a mismatch shows the
        // whole row and not just the first wrong role.
        QList<Permission> given;
        for (const qint64 asker : askers) {
            // The asker and the engine come last in the constructor, so a row lists only what
            // stands before them.
            Watcher watcher(arguments..., asker, engine.get());
            given.append(watcher.permission());
            // A clone has to carry over every argument, or its answer could differ from that of
            // its source. With the watcher as its parent it is deleted at the end of this round.
            EXPECT_EQ(watcher.clone(&watcher)->permission(), watcher.permission());
        }
        EXPECT_THAT(given, testing::ElementsAre(answers.stranger, answers.member, answers.moderator,
                                                answers.administrator, answers.suspended));
    }
};

// The reasons are spelled out because rows tell them apart: plain No is a denial made without a
// reason, and the texts below reveal which check refused the asker.
const Permission NoAdmin = no("Admin rights required");
const Permission NotActive = no("UserStatus must be active.");
const Permission NoModerator = no("Moderator or admin rights required");
const Permission NoRole = no("Room moderator or Admin privilege required");
const Permission NotAuthor = no("Requester is not the owner of this text message");
const Permission NotOwner = no("The requester user is not the owner of this attachment");
// Names the stranger's id, the default of notIn(), and so fits the first column only. Other roles
// need their own id, as in notIn(Chat, Moderator).
const Permission NotInLobby = notIn(Lobby);

// The answers are those to the stranger, the member, the moderator, the administrator and the suspended.
// clang-format off
TEST_F(Roles, decideOverUsers)
{
    expect<AdminActionPermissionWatcher>({NoAdmin, NoAdmin, NoAdmin, Yes, NoAdmin});
    expect<SearchUserPermissionWatcher>({Yes, Yes, Yes, Yes, No});
    expect<CanSeeOtherUsersPropertiesPersonalDetailsPermissionWatcher>({Yes, Yes, Yes, Yes, No});
    expect<CanRenewWebApiAccessTokenPermissionWatcher>({No, Yes, No, Yes, No}, Member);
    // The suspended user may renew no token and set no password even for himself, yet he may
    // update his own profile, as the last answer for that watcher shows.
    expect<CanRenewWebApiAccessTokenPermissionWatcher>({No, No,  No, Yes, No}, Suspended);
    expect<SetUserPasswordPermissionWatcher>          ({No, Yes, No, Yes, No}, Member);
    expect<SetUserPasswordPermissionWatcher>          ({No, No,  No, Yes, No}, Suspended);
    expect<UpdateUserProfilePermissionWatcher>        ({No, Yes, No, Yes, No}, Member);
    expect<UpdateUserProfilePermissionWatcher>        ({No, No,  No, Yes, Yes}, Suspended);
    expect<SetUserAdminRolePermissionWatcher>         ({No, No,  No, Yes, No}, Member, true);
    expect<SetUserStatusPermissionWatcher>            ({No, No,  No, Yes, No}, Suspended, UserStatus::all(),
                                                                               UserStatus::Active);
}

TEST_F(Roles, decideOverRooms)
{
    expect<CreatePrivateRoomPermissionWatcher>  ({Yes,        No,          Yes, Yes, No},        Colleague);
    expect<CreatePublicRoomPermissionWatcher>   ({Yes,        Yes,         Yes, Yes, No});
    expect<ClonePublicRoomPermissionWatcher>    ({NotInLobby, Yes,         Yes, Yes, No},        Lobby);
    // Reading needs membership but no active account, so the suspended member of Lobby keeps it.
    // Creating and moderating rooms is denied to him.
    expect<ReadRoomContentPermissionWatcher>    ({NotInLobby, Yes,         Yes, Yes, Yes},       Lobby);
    expect<ModeratePublicRoomPermissionWatcher> ({NotInLobby, NoModerator, Yes, Yes, NotActive}, Lobby);
    expect<DeleteRoomPermissionWatcher>         ({NotInLobby, NoModerator, Yes, Yes, NotActive}, Lobby);
    expect<SetRoomPinnedOrArchivedOrMutedPermissionWatcher>({No, Yes,      Yes, Yes, Yes},       Lobby);

    // The status is checked before the membership here: the suspended user is not in Chat either
    // but is told about his status. Any member may delete a private room, and so may the
    // administrator from outside.
    expect<DeleteRoomPermissionWatcher>({notIn(Chat), Yes, notIn(Chat, Moderator), Yes, NotActive}, Chat);
    // Administration gives no view into a private room: the administrator is refused like any
    // other outsider.
    expect<ReadRoomContentPermissionWatcher>({notIn(Chat), Yes, notIn(Chat, Moderator),
                                              notIn(Chat, Administrator), notIn(Chat, Suspended)}, Chat);
    expect<ModeratePublicRoomPermissionWatcher>({notIn(Chat), no("The meeting room type expected."),
                                                 notIn(Chat, Moderator), notIn(Chat, Administrator), NotActive},
                                                Chat);
}

TEST_F(Roles, decideOverMemberships)
{
    constexpr auto check = UserExistenceCheck::Made;
    expect<CanUserSelfAddToRoomPermissionWatcher>     ({No,  No,  No,  Yes, No},  Board);
    // While the room allows leaving, neither role nor status nor even membership is asked for.
    expect<CanUserSelfRemoveFromRoomPermissionWatcher>({Yes, Yes, Yes, Yes, Yes}, Lobby);
    expect<AddUserToPublicRoomPermissionWatcher>      ({No,  No,  Yes, Yes, No},  Stranger, Lobby, check);
    // Every room in the set must allow the addition. The moderator may add to Lobby, as the row
    // above shows, but Board is not his, so he is refused the pair.
    expect<AddUserToPublicRoomsPermissionWatcher>     ({No,  No,  No,  Yes, No},  Stranger,
                                                       FlatSet<qint64>{Lobby, Board}, check);
    expect<RemoveUserFromPublicRoomPermissionWatcher> ({No,  No,  Yes, Yes, No},  Colleague, Lobby);
    // The member may remove himself because Lobby allows leaving, whereas removing the colleague
    // above takes a moderator or the administrator.
    expect<RemoveUserFromPublicRoomPermissionWatcher> ({No,  Yes, Yes, Yes, No},  Member, Lobby);
    expect<SetPublicRoomModeratorPermissionWatcher>   ({NotInLobby, NoRole, Yes, Yes, NoRole},
                                                       Lobby, Member, true);

    // Flips both room settings, so the rows above must run before this point. Leaving Lobby now
    // takes a moderator or the administrator, even for the member's own removal, and joining Board
    // is open to all five.
    organisation.changeRoom(Lobby, [](RoomProperties& room) { room.m_canUserSelfRemoveFromThisRoom = false; });
    organisation.changeRoom(Board, [](RoomProperties& room) { room.m_canUserSelfAddToThisRoom = true; });
    expect<CanUserSelfRemoveFromRoomPermissionWatcher>({No,  No,  Yes, Yes, No},  Lobby);
    expect<RemoveUserFromPublicRoomPermissionWatcher> ({No,  No,  Yes, Yes, No},  Member, Lobby);
    expect<CanUserSelfAddToRoomPermissionWatcher>     ({Yes, Yes, Yes, Yes, Yes}, Board);
    expect<AddUserToPublicRoomPermissionWatcher>      ({Yes, Yes, Yes, Yes, Yes}, Stranger, Board, check);
}

TEST_F(Roles, decideOverCallsAndTheIntercom)
{
    expect<CanCallPermissionWatcher>            ({No, Yes, Yes, Yes, No}, Lobby);
    // The administrator is not in Chat and cannot call there, so his role does not replace the
    // membership.
    expect<CanCallPermissionWatcher>            ({No, Yes, No,  No,  No}, Chat);
    // These answers rest on the room permissions, which are all denied to a suspended user
    // although he is a member of Lobby.
    expect<CanSendNudgePermissionWatcher>       ({No, Yes, Yes, Yes, No}, Lobby);
    expect<ShareScreenPermissionWatcher>        ({No, Yes, Yes, Yes, No}, Lobby);
    expect<IntercomListenPermissionWatcher>     ({No, Yes, Yes, Yes, No}, Lobby);
    expect<IntercomTalkPermissionWatcher>       ({No, Yes, Yes, Yes, No}, Lobby);
    expect<IntercomWatchVideoPermissionWatcher> ({No, Yes, Yes, Yes, No}, Lobby);
    expect<IntercomStreamVideoPermissionWatcher>({No, Yes, Yes, Yes, No}, Lobby);
}

TEST_F(Roles, decideOverMessages)
{
    using Type = TextMessageType;
    expect<CreateIssuesPermissionWatcher>     ({No,        Yes,       Yes, Yes, No}, Lobby);
    expect<CreateMeetingsPermissionWatcher>   ({No,        Yes,       Yes, Yes, No}, Lobby, false);
    expect<CreateTextMessagePermissionWatcher>({No,        Yes,       Yes, Yes, No}, Lobby, true, Type::Regular);
    expect<UpdateTextMessagePermissionWatcher>({No,        Yes,       Yes, Yes, No}, Note, Type::Meeting);
    // Note is the member's own message and Issue is not, which explains his two answers here and
    // below. In Lobby the moderator may change what others wrote.
    expect<UpdateTextMessagePermissionWatcher>({NotAuthor, Yes,       Yes, Yes, NotAuthor}, Note, std::nullopt);
    expect<UpdateTextMessagePermissionWatcher>({NotAuthor, NotAuthor, Yes, Yes, NotAuthor}, Issue, Type::Regular);
    expect<DeleteTextMessagePermissionWatcher>({NotAuthor, Yes,       Yes, Yes, NotAuthor}, Note);
    // Board lies outside the moderator's reach, so he is treated like any user who did not write
    // the message.
    expect<DeleteTextMessagePermissionWatcher>({NotAuthor, NotAuthor, NotAuthor, Yes, NotAuthor}, BoardNote);
    expect<SetIssuePropertyPermissionWatcher> ({NotInLobby, Yes,      Yes, Yes, No}, Issue);
    expect<SetIssuePropertyPermissionWatcher> ({NotInLobby, Yes,      Yes, Yes, no("Issue expected")}, Note);
}

TEST_F(Roles, decideOverAttachments)
{
    using WithNewMessage = CreateAttachmentWithNewTextMessagePermissionWatcher;
    using ForOldMessage = CreateAttachmentForExistingTextMessagePermissionWatcher;
    using Move = MoveAttachmentToAnotherTextMessagePermissionWatcher;
    expect<WithNewMessage>                           ({NotInLobby, Yes,       Yes, Yes, No},        Lobby, false);
    // Attaching to an existing message follows the rule for changing it: the author, the moderator
    // and the administrator may.
    expect<ForOldMessage>                            ({NotInLobby, Yes,       Yes, Yes, NotAuthor}, Note);
    expect<ForOldMessage>                            ({NotInLobby, NotAuthor, Yes, Yes, NotAuthor}, Issue);
    expect<UploadAttachmentPermissionWatcher>        ({No,         Yes,       Yes, Yes, No},        NoteFile);
    expect<RenameOrDeleteAttachmentPermissionWatcher>({NotOwner,   Yes,       Yes, Yes, NotOwner},  NoteFile);
    expect<RenameOrDeleteAttachmentPermissionWatcher>({NotOwner, NotOwner, NotOwner, Yes, NotOwner}, BoardFile);
    expect<Move>                                     ({No,         Yes,       Yes, Yes, No}, NoteFile, Reply);
    // A move needs rights over both the file and the target message. The member owns NoteFile but
    // did not write Issue; in the next row the moderator has rights over Note but none over
    // BoardFile.
    expect<Move>                                     ({No,         No,        Yes, Yes, No}, NoteFile, Issue);
    expect<Move>                                     ({No,         No,        No,  Yes, No}, BoardFile, Note);
    // Downloading follows reading, so the suspended member may still do it while uploading is
    // denied to him.
    expect<DownloadAttachmentPermissionWatcher>      ({NotInLobby, Yes,       Yes, Yes, Yes},
                                                      FlatSet<qint64>{NoteFile, ReplyFile});
}
// clang-format on

} // namespace
} // namespace organisation
