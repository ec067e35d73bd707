// The types whose handlers are not written yet. The gate guards them all the same. A row moves from here
// to its family when it gets a handler.
#include "client_server_protocol/messages/All.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {

// Ties message types to the gate rules that decide who may send them, with no handler function in
// any row. The rules are generic lambdas, so each reads its arguments from the type it is paired
// with: gate::setPassword takes userId() out of a SetUserPasswordRequest and passes it with the
// asker to maySetUserPassword. gate::adminOnly reads nothing from the message and asks
// mayAdminister about the asker alone, and gate::always grants without asking. When a row moves to
// its family, its rule has to move along unchanged, or the set of users who may send that type
// changes too.
HandlerRows rowsAwaitingHandlers()
{
    // Reading a setting and changing it can take different rules: BasicGlobalPermissionsRequest
    // passes for everybody, SetBasicGlobalPermissionsRequest only by mayAdminister. The mail,
    // directory and push options need that even for reading. A typing state is judged like a
    // message written in the room itself, as gate::typing passes false for isInDiscussion.
    return {
        // Accounts
        unhandled<CreateUserRequest>(gate::adminOnly),
        unhandled<ImportUsersRequest>(gate::adminOnly),
        unhandled<SetUserNameRequest>(gate::adminOnly),
        unhandled<ForceUserToChangeItsPasswordRequest>(gate::adminOnly),
        unhandled<SetPersonalGlobalPermissionsRequest>(gate::adminOnly),
        unhandled<SetUserPasswordRequest>(gate::setPassword),
        unhandled<SetUserProfileFieldsRequest>(gate::updateProfile),
        unhandled<SetUserPictureRequest>(gate::updateProfile),
        unhandled<SetUserAdminRoleRequest>(gate::setAdminRole),
        unhandled<SetUserStatusRequest>(gate::setUserStatus),
        unhandled<SearchUserRequest>(gate::searchUsers),
        unhandled<UserThumbnailsRequest>(gate::always),

        // Settings and diagnostics
        unhandled<BasicGlobalPermissionsRequest>(gate::always),
        unhandled<BasicPublicRoomPermissionsRequest>(gate::always),
        unhandled<BasicPrivateRoomPermissionsRequest>(gate::always),
        unhandled<SetUserSessionDiagnosticSettingsRequest>(gate::always),
        unhandled<PingScoresRequest>(gate::always),
        unhandled<PingTimesRequest>(gate::always),
        unhandled<SetBasicGlobalPermissionsRequest>(gate::adminOnly),
        unhandled<SetBasicPublicRoomPermissionsRequest>(gate::adminOnly),
        unhandled<SetBasicPrivateRoomPermissionsRequest>(gate::adminOnly),
        unhandled<DirectoryServerOptionsRequest>(gate::adminOnly),
        unhandled<SetDirectoryServerOptionsRequest>(gate::adminOnly),
        unhandled<ServerPushNotificationOptionsRequest>(gate::adminOnly),
        unhandled<SetServerPushNotificationOptionsRequest>(gate::adminOnly),
        unhandled<SmtpServerOptionsRequest>(gate::adminOnly),
        unhandled<SetSmtpServerOptionsRequest>(gate::adminOnly),
        unhandled<UserSelfRegistrationOptionsRequest>(gate::adminOnly),
        unhandled<SetUserSelfRegistrationOptionsRequest>(gate::adminOnly),
        unhandled<WebClientOptionsRequest>(gate::adminOnly),
        unhandled<SetWebClientOptionsRequest>(gate::adminOnly),
        unhandled<ServerHealthRequest>(gate::adminOnly),
        unhandled<SimulateServerCrashRequest>(gate::adminOnly),
        unhandled<ServerCrashReportsRequest>(gate::adminOnly),
        unhandled<DeleteServerCrashReportsRequest>(gate::adminOnly),
        unhandled<ClearStorageCacheRequest>(gate::adminOnly),

        // Presence
        unhandled<PresenceStatusesRequest>(gate::always),
        unhandled<SetPresenceStatusRequest>(gate::always),
        unhandled<SetIdleStateRequest>(gate::always),
        unhandled<TypingStateBroadcast>(gate::typing), // passed on only in the sender's own name
        unhandled<SendNudgeRequest>(gate::nudge),
    };
}

} // namespace handlers
