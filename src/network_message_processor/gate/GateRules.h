// The gate decides whether a logged-in user may send a message at all, before any handler sees it. Each type
// of message has one of these rules, which takes the ids out of the message and asks a permission rule:
//
//     gate::moderateRoom(asker, renamePublicRoomRequest)      // mayModeratePublicRoom(asker, its roomId())
//
// A rule fits every message that has the fields it reads, and does not compile with any other.
#pragma once

#include "engine/permissions/AttachmentRules.h"
#include "engine/permissions/MembershipRules.h"
#include "engine/permissions/RealTimeRules.h"
#include "engine/permissions/RoomRules.h"
#include "engine/permissions/TextMessageRules.h"
#include "engine/permissions/UserRules.h"
#include "network_message_processor/gate/SpecialRules.h"

namespace gate {

// The arguments that follow the asker are written in terms of the message m.
#define GATE_RULE(name, rule, ...)                                                                           \
    inline constexpr auto name = [](const Asker& asker, [[maybe_unused]] const auto& m) -> Permission {      \
        return rule(asker __VA_OPT__(, ) __VA_ARGS__);                                                       \
    }

// Admits everybody. Where such a message names a room or a user, it is for its handler to show no more than
// the sender may see.
inline constexpr auto always = [](const Asker&, const auto&) { return Permission::granted(); };

inline constexpr auto udpOnly = [](const Asker&, const auto&) {
    return Permission::denied("Unsupported Protocol");
};

// clang-format off
GATE_RULE(adminOnly,            mayAdminister);
GATE_RULE(searchUsers,          maySearchUsers);
GATE_RULE(listSessions,         mayListSessions,             m.userId());
GATE_RULE(renewToken,           mayRenewWebApiAccessToken,   m.targetUserId());
GATE_RULE(setPassword,          maySetUserPassword,          m.userId());
GATE_RULE(updateProfile,        mayUpdateUserProfile,        m.userId());
GATE_RULE(setAdminRole,         maySetUserAdminRole,         m.userId(), m.isAdmin());
GATE_RULE(setUserStatus,        maySetUserStatus,            m.userId(), UserStatus::all(), m.userStatus());

GATE_RULE(createPrivateRoom,    mayCreatePrivateRoom,        m.userId());
GATE_RULE(createPublicRoom,     mayCreatePublicRoom);
GATE_RULE(cloneRoom,            mayClonePublicRoom,          m.roomIdToBeCloned());
GATE_RULE(readRoom,             mayReadRoomContent,          m.roomId());
GATE_RULE(moderateRoom,         mayModeratePublicRoom,       m.roomId());
GATE_RULE(deleteRoom,           mayDeleteRoom,               m.roomId());
GATE_RULE(pinArchiveOrMute,     maySetRoomPinnedOrArchivedOrMuted, m.roomId());

GATE_RULE(addToRoom,            mayAddUserToPublicRoom,      m.userId(), m.roomId());
GATE_RULE(addToRooms,           mayAddUserToPublicRooms,     m.userId(), m.roomIds());
GATE_RULE(removeFromRoom,       mayRemoveUserFromPublicRoom, m.userId(), m.roomId());
GATE_RULE(setModerator,         maySetPublicRoomModerator,   m.roomId(), m.targetUserId(), m.isModerator());

GATE_RULE(call,                 mayCall,                     m.roomId());
GATE_RULE(nudge,                maySendNudge,                m.roomId());
GATE_RULE(shareScreen,          mayShareScreen,              m.roomId());

GATE_RULE(typing,               mayCreateTextMessage,        m.roomId(), /*isInDiscussion=*/false);
GATE_RULE(createMessage,        mayPost,                     m);
GATE_RULE(rewriteMessage,       mayRewrite,                  m.textMessageId(), m.textMessageType());
GATE_RULE(changeMessageType,    mayUpdateTextMessage,        m.textMessageId(), m.textMessageType());
GATE_RULE(setMeetingTime,       mayUpdateTextMessage,        m.textMessageId());
GATE_RULE(setIssueProperty,     maySetIssueProperty,         m.textMessageId());
GATE_RULE(deleteMessage,        mayDeleteTextMessage,        m.textMessageId());
GATE_RULE(react,                mayReact,                    m.textMessageId());

GATE_RULE(createAttachment,     mayAttach,                   m.roomId(), m.textMessageId());
GATE_RULE(uploadAttachment,     mayUploadAttachment,         m.attachmentId());
GATE_RULE(changeAttachment,     mayRenameOrDeleteAttachment, m.attachmentId());
GATE_RULE(moveAttachment,       mayMoveAttachment,           m.attachmentIdToBeMoved(),
                                                             m.textMessageIdToMoveInto());
GATE_RULE(downloadAttachment,   mayDownloadAttachment,       m.attachmentId());
GATE_RULE(downloadAttachments,  mayDownloadFirstAttachment,  m.attachmentIds());
// clang-format on

#undef GATE_RULE

} // namespace gate
