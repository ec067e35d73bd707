// The watcher of each permission rule.
#pragma once

#include "engine/permissions/AttachmentRules.h"
#include "engine/permissions/MembershipRules.h"
#include "engine/permissions/PermissionWatcher.h"
#include "engine/permissions/RealTimeRules.h"
#include "engine/permissions/RoomRules.h"
#include "engine/permissions/TextMessageRules.h"
#include "engine/permissions/UserRules.h"

using AdminActionPermissionWatcher = RuleWatcher<mayAdminister>;
using SearchUserPermissionWatcher = RuleWatcher<maySearchUsers>;
using CanSeeOtherUsersPropertiesPersonalDetailsPermissionWatcher =
    RuleWatcher<maySeeOtherUsersPersonalDetails>;
using CanRenewWebApiAccessTokenPermissionWatcher = RuleWatcher<mayRenewWebApiAccessToken>;
using SetUserPasswordPermissionWatcher = RuleWatcher<maySetUserPassword>;
using UpdateUserProfilePermissionWatcher = RuleWatcher<mayUpdateUserProfile>;
using SetUserAdminRolePermissionWatcher = RuleWatcher<maySetUserAdminRole>;
using SetUserStatusPermissionWatcher = RuleWatcher<maySetUserStatus>;

using CreatePrivateRoomPermissionWatcher = RuleWatcher<mayCreatePrivateRoom>;
using CreatePublicRoomPermissionWatcher = RuleWatcher<mayCreatePublicRoom>;
using ClonePublicRoomPermissionWatcher = RuleWatcher<mayClonePublicRoom>;
using ReadRoomContentPermissionWatcher = RuleWatcher<mayReadRoomContent>;
using ModeratePublicRoomPermissionWatcher = RuleWatcher<mayModeratePublicRoom>;
using DeleteRoomPermissionWatcher = RuleWatcher<mayDeleteRoom>;

using CanUserSelfAddToRoomPermissionWatcher = RuleWatcher<maySelfAddToRoom>;
using CanUserSelfRemoveFromRoomPermissionWatcher = RuleWatcher<maySelfRemoveFromRoom>;
using AddUserToPublicRoomPermissionWatcher = RuleWatcher<mayAddUserToPublicRoom>;
using AddUserToPublicRoomsPermissionWatcher = RuleWatcher<mayAddUserToPublicRooms>;
using RemoveUserFromPublicRoomPermissionWatcher = RuleWatcher<mayRemoveUserFromPublicRoom>;
using SetPublicRoomModeratorPermissionWatcher = RuleWatcher<maySetPublicRoomModerator>;

using CanCallPermissionWatcher = RuleWatcher<mayCall>;
using CanSendNudgePermissionWatcher = RuleWatcher<maySendNudge>;
using ShareScreenPermissionWatcher = RuleWatcher<mayShareScreen>;
using IntercomListenPermissionWatcher = RuleWatcher<mayIntercomListen>;
using IntercomTalkPermissionWatcher = RuleWatcher<mayIntercomTalk>;
using IntercomWatchVideoPermissionWatcher = RuleWatcher<mayIntercomWatchVideo>;
using IntercomStreamVideoPermissionWatcher = RuleWatcher<mayIntercomStreamVideo>;

using CreateIssuesPermissionWatcher = RuleWatcher<mayCreateIssues>;
using CreateMeetingsPermissionWatcher = RuleWatcher<mayCreateMeetings>;
using CreateTextMessagePermissionWatcher = RuleWatcher<mayCreateTextMessage>;
using UpdateTextMessagePermissionWatcher = RuleWatcher<mayUpdateTextMessage>;
using DeleteTextMessagePermissionWatcher = RuleWatcher<mayDeleteTextMessage>;
using SetIssuePropertyPermissionWatcher = RuleWatcher<maySetIssueProperty>;

using CreateAttachmentWithNewTextMessagePermissionWatcher = RuleWatcher<mayAttachToNewTextMessage>;
using CreateAttachmentForExistingTextMessagePermissionWatcher = RuleWatcher<mayAttachToExistingTextMessage>;
using UploadAttachmentPermissionWatcher = RuleWatcher<mayUploadAttachment>;
using RenameOrDeleteAttachmentPermissionWatcher = RuleWatcher<mayRenameOrDeleteAttachment>;
using MoveAttachmentToAnotherTextMessagePermissionWatcher = RuleWatcher<mayMoveAttachment>;
using DownloadAttachmentPermissionWatcher = RuleWatcher<mayDownloadAttachments>;

// Decides again only when a membership of its room is updated, since its rule logs every denial. So a grant
// outlives the membership and the room.
class SetRoomPinnedOrArchivedOrMutedPermissionWatcher : public RuleWatcher<maySetRoomPinnedOrArchivedOrMuted>
{
public:
    // The first decision is made inside the base constructor, from the arguments stored there, so
    // permission() is valid as soon as the object exists. The changed() signal of that decision
    // reaches nobody, as no one can have connected yet; read permission() once after building.
    // Without a parent the caller has to delete the watcher.
    SetRoomPinnedOrArchivedOrMutedPermissionWatcher(qint64 roomId, qint64 requesterUserId,
                                                    const Engine* engine, QObject* parent = nullptr);

    // Has to be overridden along with onEngineEvent(), or a copy would lose the narrower reaction.
    // The copy asks the rule afresh while it is built and does not take over the stored answer. So
    // it may be denied, and log that, where this watcher still holds an older grant.
    PermissionWatcher* clone(QObject* parent) const override;

private:
    // The base class connects the engine's signal to its own virtual method, so this override is
    // reached without a second connection. It must not be called for the first decision: that one
    // comes from the constructor and depends on no event. Whatever else should make the answer
    // change has to be added here, since other events go by without a new decision.
    void onEngineEvent(const EngineEvent& event) override;

    // Repeats the room id that the base class keeps in its private arguments, because the event
    // filter and clone() need it. It is set only after the base constructor has run, so the first
    // decision must not use it.
    const qint64 m_roomId;
};
