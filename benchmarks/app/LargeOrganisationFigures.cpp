// A hundred thousand users share a room. What one of them does must hold up nobody.
#include "Figure.h"
#include "app/GreedyMember.h"
#include "client_server_protocol/messages/Calls.h"
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Login.h"
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Permissions.h"
#include "client_server_protocol/messages/Pictures.h"
#include "client_server_protocol/messages/Presence.h"
#include "client_server_protocol/messages/PushNotifications.h"
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/Users.h"
#include "common/RandomUtil.h"
#include "storage/UserSessionSnapshotDao.h"
#include "support/storage/Entities.h"

#include <QDateTime>

using namespace client_server_protocol;

namespace {

// These come on top of the first hundred users of the company.
constexpr int UserCount = 100'000;
// All of them belong to one user, the owner.
constexpr int SessionCount = 1'000;

// Every new user joins the common room. The ids are gathered in a list and turned into a set once,
// on return, instead of being inserted into one 100,000 times.
FlatSet<qint64> addUsers(const Company& company)
{
    const std::unique_ptr<Storage> storage = company.open();
    QList<qint64> ids;
    for (int i = 0; i < UserCount; ++i) {
        // The names run from member0 to member99999, which the search below relies on.
        const User user = addUser(storage.get(), QString("member%1").arg(i));
        storage->userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(
            makeMembership(user.m_userId, Company::CommonRoomId));
        ids.append(user.m_userId);
    }
    return ids;
}

// Gives the owner 1,000 stored sessions, each with a random id of 16 bytes and its own device
// token, from token0 to token999.
void addSessions(const Company& company)
{
    const std::unique_ptr<Storage> storage = company.open();
    for (int i = 0; i < SessionCount; ++i) {
        UserSessionSnapshotProperties properties;
        properties.m_clientType = ClientType::Android;
        properties.m_clientDeviceToken = QString("token%1").arg(i);
        storage->userSessionSnapshotDao()->insertUserSessionSnapshot(
            UserSessionSnapshot::of(RandomUtil::randomByteArray(16), userIdOf(Owner), properties,
                                    QDateTime::currentMSecsSinceEpoch()));
    }
}

} // namespace

FIGURE(app, aRoomOfManyMembers)
{
    // The crowd's three clients come from these hundred users. With those added below, the room
    // has 100,100 members.
    const Company company(100, 100);
    company.makeModerator(userIdOf(Owner), Company::CommonRoomId);
    company.makeAdministrator(userIdOf(Admin));
    // Holds only the added users, not the owner, the administrator or the newcomer, so members can
    // be taken from it to suspend or delete without touching the crowd.
    const FlatSet<qint64> all = addUsers(company);
    addSessions(company);
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), WhoCount);
    {
        // Nobody has logged in before, so loading the tables counts in this figure.
        Bystander bystander(server.port());
        logIn(crowd);
        bystander.reportLongestPing("first log-ins");
    }
    const auto ask = [&](Who who, const char* title, const auto& request) {
        reportAsking(server, crowd, who, title, request);
    };
    const qint64 room = Company::CommonRoomId;

    ask(Owner, "chart", UsersToRoomsChartRequest(1, QByteArray()));
    ask(Owner, "chart to compare", UsersToRoomsChartRequest(1, QByteArray(20, 'x')));
    ask(Admin, "administrator's chart", UsersToRoomsChartRequest(1, QByteArray()));
    ask(Owner, "room by id", RoomsByRoomIdsRequest(1, {room}));
    ask(Owner, "presence", PresenceStatusesRequest(1, FlatSet<qint64>()));
    ask(Admin, "presence for the administrator", PresenceStatusesRequest(1, FlatSet<qint64>()));
    ask(Owner, "intercom of all", UserIntercomSummariesRequest(1));
    ask(Owner, "users by id", UsersByUserIdsRequest(1, all));
    // Matches inside the names, not at their start. It fits every number that begins with 9, which
    // is 1 + 10 + 100 + 1,000 + 10,000 = 11,111 users.
    ask(Admin, "search", SearchUserRequest(1, "ember9"));
    ask(Owner, "picture checksums", UserPicturesChecksumRequest(1));
    ask(Owner, "thumbnails", UserThumbnailsRequest(1, all));
    // Has to come before the request that assigns everybody to message 1.
    ask(Owner, "message", typicalMessageTo(room));
    // This and the call name all 100,000 added users one by one, besides the room.
    ask(Owner, "nudge", SendNudgeRequest(1, room, all));
    ask(Owner, "call", StartCallRequest(1, room, all));
    ask(Owner, "pin", SetRoomPinnedRequest(1, room, true));
    // One of the owner's stored sessions already has this token.
    ask(Owner, "device token", SetClientDeviceTokenRequest(1, QString("token1")));
    UserProperties profile;
    profile.m_firstName = "Ann";
    ask(Owner, "profile", SetUserProfileFieldsRequest(1, userIdOf(Owner), profile));
    ask(Owner, "picture", SetUserPictureRequest(1, userIdOf(Owner), QByteArray("picture"), {}));
    ask(Owner, "picture of the room", SetRoomPictureRequest(1, room, QByteArray("picture"), {}));
    ask(Owner, "name of the room", RenamePublicRoomRequest(1, room, "Everybody"));
    ask(Owner, "permissions of the room", SetSpecificRoomPermissionsRequest(1, room, {}));
    ask(Owner, "permissions of a member", SetPersonalRoomPermissionsRequest(1, userIdOf(Newcomer), room, {}));
    // The newcomer must still be a member here, so his leaving comes afterwards.
    ask(Owner, "moderator", SetPublicRoomModeratorRequest(1, room, userIdOf(Newcomer), true));
    ask(Owner, "private room", CreatePrivateRoomRequest(1, all.first()));
    ask(Newcomer, "leaving", RemoveUserFromPublicRoomRequest(1, userIdOf(Newcomer), room));
    // Brings back the newcomer who has just left, so this order matters.
    ask(Admin, "joining", AddUserToPublicRoomRequest(1, userIdOf(Newcomer), room));
    reportGetting(server, Owner, "users");
    // This and the next request change what applies to everybody, not to one room or member.
    ask(Admin, "basic permissions", SetBasicPublicRoomPermissionsRequest(1, RoomPermissions::allGranted()));
    ask(Admin, "global permissions", SetBasicGlobalPermissionsRequest(1, GlobalPermissions::allGranted()));
    ask(Admin, "a new account", CreateUserRequest(1, "newcomer", "Pass1234word", {}));
    ask(Owner, "clone", ClonePublicRoomRequest(1, room, "Clone"));
    // A single message gets 100,000 assignees.
    ask(Owner, "message with everybody assigned", SetIssueAssigneesRequest(1, 1, all));
    ask(Admin, "suspending one of them", SetUserStatusRequest(1, all.last(), UserStatus::Suspended));
    // The same user was suspended just before, so his deletion starts from that state.
    reportDeleting(company, server, crowd, "deleting one of them", all.last());
    // The owner asks for nothing after this, and his 1,000 stored sessions make him the costly
    // case.
    ask(Admin, "suspending the user with many sessions",
        SetUserStatusRequest(1, userIdOf(Owner), UserStatus::Suspended));
    // Comes last, since nearly all requests above need the room. It still has about 100,000
    // members to be told.
    ask(Admin, "deleting the room", DeleteRoomRequest(1, room));
}
