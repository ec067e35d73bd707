// One member owns a great many rooms or files and does what anybody may do. Does a bystander wait for him?
#include "Figure.h"
#include "app/GreedyMember.h"
#include "app/PlainClient.h"
#include "client_server_protocol/messages/Attachments.h"
#include "client_server_protocol/messages/Login.h"
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Pictures.h"
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Presence.h"
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "client_server_protocol/messages/Users.h"
#include "support/Wait.h"
#include "support/storage/Entities.h"

using namespace client_server_protocol;

namespace {

// Large enough that any work done for each room shows in the bystander's pings.
constexpr int RoomCount = 60'000;
constexpr int UserCount = 100;

// Writes straight to the storage, so it has to run before the server starts. The ids are returned
// because many requests name all the rooms at once.
FlatSet<qint64> addRoomsOfOwner(const Company& company)
{
    const std::unique_ptr<Storage> storage = company.open();
    FlatSet<qint64> roomIds;
    for (int i = 0; i < RoomCount; ++i) {
        Room room = makeRoom(storage->roomDao()->nextRoomId());
        // Makes the later request for a new account concern all of these rooms too, not just the
        // common one.
        room.m_properties.m_autoAddNewUsersToThisRoom = true;
        storage->roomDao()->insertOrReplaceRoom(room);
        UserToRoomRelation membership = makeMembership(userIdOf(Owner), room.m_roomId);
        // The owner gets the moderator's role in each room, as he later adds somebody to all of
        // them.
        membership.m_properties.m_isModerator = true;
        storage->userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(membership);
        roomIds.insert(room.m_roomId);
    }
    return roomIds;
}

// Gives a room whose only stored member is the owner, so a message in it can be deleted along with
// the room.
qint64 addRoomOfOwner(const Company& company)
{
    const std::unique_ptr<Storage> storage = company.open();
    const qint64 roomId = addRoom(storage.get()).m_roomId;
    UserToRoomRelation membership = makeMembership(userIdOf(Owner), roomId);
    membership.m_properties.m_isModerator = true;
    storage->userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(membership);
    return roomId;
}

// The caller chooses the message's id, which must differ from call to call. The ids of the 100,000
// files are returned for requests that name them.
FlatSet<qint64> addMessageWithManyFiles(const Company& company, qint64 messageId, Who author, qint64 roomId)
{
    constexpr int FileCount = 100'000;
    const std::unique_ptr<Storage> storage = company.open();
    const TextMessage message = makeMessage(messageId, userIdOf(author), roomId);
    storage->textMessageDao()->insertTextMessage(message);
    FlatSet<qint64> fileIds;
    for (int i = 0; i < FileCount; ++i)
        fileIds.insert(addAttachment(storage.get(), message).m_attachmentId);
    return fileIds;
}

} // namespace

FIGURE(app, aMemberOfManyRooms)
{
    const Company company(UserCount, UserCount);
    company.makeAdministrator(userIdOf(Admin));
    // Filled before the server starts, which then finds 60,000 rooms waiting.
    const FlatSet<qint64> roomIds = addRoomsOfOwner(company);
    ServerProgram server = startServer(company);
    // Whoever logs in first after a start waits until the tables are loaded.
    PlainClient first(server.port());
    first.send(LoginRequest(1, "user50", "user50", ClientType::LinuxDesktop, QString(), false));
    // Without waiting here, the loading would fall into the crowd's log-in and be reported as its
    // cost.
    first.waitFor<LoginResponse>();

    Crowd crowd(server.port(), WhoCount);
    {
        // The block ends this bystander before the requests, each of which brings its own.
        Bystander bystander(server.port());
        logIn(crowd);
        bystander.reportLongestPing("log-in");
    }
    const auto ask = [&](Who who, const char* title, const auto& request) {
        reportAsking(server, crowd, who, title, request);
    };

    // Twenty equal bytes, which no real digest is likely to be, so the comparison should find a
    // difference.
    const QByteArray wrongChecksum(20, 'x');
    ask(Owner, "chart", UsersToRoomsChartRequest(1, QByteArray()));
    ask(Owner, "room", CreatePublicRoomRequest(1, "One more"));
    ask(Owner, "chart to compare", UsersToRoomsChartRequest(1, wrongChecksum));
    ask(Owner, "rooms by id", RoomsByRoomIdsRequest(1, roomIds));
    ask(Owner, "message checksums", TextMessageSummaryChecksumsRequest(1, 10));
    ask(Owner, "attachment checksums", AttachmentSummaryChecksumsRequest(1, 10));
    ask(Owner, "picture checksums of rooms", RoomPicturesChecksumRequest(1));
    ask(Owner, "picture checksums of users", UserPicturesChecksumRequest(1));
    ask(Owner, "presence", PresenceStatusesRequest(1, FlatSet<qint64>()));
    // Pinned here and unpinned after the intercom settings are stored, so both requests change
    // something.
    ask(Owner, "pin", SetRoomPinnedRequest(1, roomIds.first(), true));
    ask(Owner, "private room", CreatePrivateRoomRequest(1, 50));
    // Asks for every room from message 0 on. The map is filled before the request's bystander
    // exists, so this work is not measured.
    MinTextMessageIds minIds;
    for (const qint64 roomId : roomIds)
        minIds.insert(roomId, 0);
    ask(Owner, "bundle", TextMessageBundleRequest(1, minIds));
    // The same 60,000 ids go into all four sets, which makes 240,000 entries in one request.
    ask(Owner, "intercom everywhere", SetUserIntercomSummaryRequest(1, roomIds, roomIds, roomIds, roomIds));
    ask(Owner, "intercom of all", UserIntercomSummariesRequest(1));
    ask(Owner, "pin with intercom", SetRoomPinnedRequest(1, roomIds.first(), false));
    reportGetting(server, Owner, "rooms");

    // The newcomer's chart, his leaving and his deletion below all depend on this request, so it
    // comes first.
    ask(Owner, "adding somebody to all", AddUserToPublicRoomsRequest(1, userIdOf(Newcomer), roomIds));
    ask(Newcomer, "his chart", UsersToRoomsChartRequest(1, QByteArray()));
    // He leaves one room only and remains in the other 59,999, which his deletion has to deal
    // with.
    ask(Newcomer, "leaving one", RemoveUserFromPublicRoomRequest(1, userIdOf(Newcomer), roomIds.first()));
    ask(Admin, "a new account", CreateUserRequest(1, "newcomer", "Pass1234word", {}));
    ask(Admin, "administrator's role", SetUserAdminRoleRequest(1, userIdOf(Newcomer), true));

    // Comes after everything else that names the newcomer.
    reportDeleting(company, server, crowd, "deleting him", userIdOf(Newcomer));
}

FIGURE(app, aMemberWithManyFiles)
{
    // Many more members than the three that connect, so a change in the common room concerns
    // 10,000 users.
    constexpr int MemberCount = 10'000;
    const Company company(MemberCount, MemberCount);
    company.makeAdministrator(userIdOf(Admin));
    company.makeModerator(userIdOf(Owner), Company::CommonRoomId);
    // Three messages with 100,000 files each are set up for three ways to go: message 1 is deleted
    // itself, message 2 goes with its room and message 3 with its author.
    const FlatSet<qint64> fileIds = addMessageWithManyFiles(company, 1, Owner, Company::CommonRoomId);
    const qint64 otherRoomId = addRoomOfOwner(company);
    addMessageWithManyFiles(company, 2, Owner, otherRoomId);
    addMessageWithManyFiles(company, 3, Newcomer, addRoomOfOwner(company));
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), WhoCount);
    logIn(crowd);
    // Everything here is asked by the owner, who wrote the first two messages and moderates their
    // rooms.
    const auto ask = [&](const char* title, const auto& request) {
        reportAsking(server, crowd, Owner, title, request);
    };

    ask("first checksums", AttachmentSummaryChecksumsRequest(1, 10));
    // The first file is read here and deleted below, while the last one is moved, so neither
    // request meets a file that the other has taken away.
    ask("one file", AttachmentsRequest(1, PackedIdSet{fileIds.first()}));
    // Names all 100,000 files in one request.
    ask("files by id", AttachmentsRequest(1, PackedIdSet(fileIds.toList())));
    // The limit of 10 counts messages, not files: the one message on this page brings 100,000
    // files with it.
    ask("the page with the message",
        TextMessagesInRoomRequest(1, Company::CommonRoomId, 0, 0, 10, MessageFetchDirection::Next));
    ask("one more file", CreateAttachmentRequest(1, 1, Company::CommonRoomId, "one.more", 1));
    // Message 2 is in the other room, so the file changes both its message and its room.
    ask("moving one file", MoveAttachmentToAnotherTextMessageRequest(1, fileIds.last(), 2));
    ask("deleting one file", DeleteAttachmentRequest(1, fileIds.first()));
    // Asked anew after a file was added, one moved and one deleted.
    ask("checksums again", AttachmentSummaryChecksumsRequest(1, 10));
    // Has to come while message 1 and its files are still there.
    ask("cloning the room", ClonePublicRoomRequest(1, Company::CommonRoomId, "Clone"));
    ask("deleting the message", DeleteTextMessageRequest(1, 1));
    // Message 1 is gone by now, so this shows the room's own cost. The next request deletes a room
    // that still has its message with all the files.
    ask("deleting the room", DeleteRoomRequest(1, Company::CommonRoomId));
    ask("deleting a room with such a message", DeleteRoomRequest(1, otherRoomId));
    // The newcomer is the author of message 3, so its files are left for his deletion.
    reportDeleting(company, server, crowd, "deleting him", userIdOf(Newcomer));
}
