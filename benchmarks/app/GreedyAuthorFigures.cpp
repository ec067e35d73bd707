// One member has written 100,000 replies to a message, which a thousand others see. What he and they can do
// with them must hold up nobody.
#include "Figure.h"
#include "app/GreedyMember.h"
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "client_server_protocol/messages/Users.h"
#include "storage_cache/Organisation.h"
#include "support/storage/Entities.h"

#include <numeric>

using namespace client_server_protocol;

namespace {

constexpr int MemberCount = 1'000;
// The message itself and 100,000 replies.
constexpr qint64 MessageCount = 100'001;

// Message 1 has no parent, and messages 2 to 100,001 are replies to it. The requests in the figure
// rely on these ids.
void addThread(const Company& company)
{
    // Closed again on return, before the server is started on the same data.
    const std::unique_ptr<Storage> storage = company.open();
    for (qint64 id = 1; id <= MessageCount; ++id) {
        TextMessage message = Organisation::message(id, userIdOf(Owner), Company::CommonRoomId);
        message.m_parentTextMessageId = id == 1 ? 0 : 1;
        storage->textMessageDao()->insertTextMessage(message);
    }
}

// With 1 this answers the message itself, with 2 one of its replies.
CreateTextMessageRequest replyTo(qint64 id)
{
    return CreateTextMessageRequest(1, Company::CommonRoomId, id, TextMessageType::Regular,
                                    TextMarkupType::TextPlain, "Indeed",
                                    TextMessageProperties().toByteArray());
}

UpdateTextMessageRequest rewriting(qint64 id)
{
    return UpdateTextMessageRequest(1, id, TextMessageType::Regular, TextMarkupType::TextPlain, "Indeed not",
                                    TextMessageProperties().toByteArray());
}

} // namespace

FIGURE(app, aMemberWithManyReplies)
{
    const Company company(MemberCount, MemberCount);
    company.makeModerator(userIdOf(Owner), Company::CommonRoomId);
    addThread(company);
    company.makeAdministrator(userIdOf(Admin));
    ServerProgram server = startServer(company);
    // Only the three clients of Who connect, though the room has 1,000 members.
    Crowd crowd(server.port(), WhoCount);
    logIn(crowd);
    const auto ask = [&](Who who, const char* title, const auto& request) {
        reportAsking(server, crowd, who, title, request);
    };
    const qint64 room = Company::CommonRoomId;
    // The parent 1 selects the replies. A limit of 50 asks for one page, -1 for all of them.
    const auto pageOf = [=](qint64 parentId, int limit) {
        return TextMessagesInRoomRequest(1, room, parentId, 0, limit, MessageFetchDirection::Next);
    };
    QList<qint64> ids(MessageCount);
    // Counts from 1 to 100,001, just the ids that addThread gave out.
    std::iota(ids.begin(), ids.end(), 1);
    UserProperties profile;
    profile.m_firstName = "Ann";

    ask(Owner, "a page of replies", pageOf(1, 50));
    ask(Owner, "all replies", pageOf(1, -1));
    ask(Owner, "a reply", replyTo(1));
    ask(Owner, "a reply to a reply", replyTo(2));
    ask(Owner, "rewriting a reply", rewriting(2));
    ask(Owner, "rewriting the message", rewriting(1));
    ask(Owner, "a reaction", SetTextMessageUserReactionRequest(1, 1, "x"));
    // Reply 2 was answered and rewritten above, so it may go only now. It stays in ids, so the
    // later requests by id name it as well.
    ask(Owner, "deleting the first reply", DeleteTextMessageRequest(1, 2));
    ask(Owner, "a reply after that", replyTo(1));
    ask(Owner, "pages of one message", TextMessagePagesRequest(1, room, 1));
    ask(Owner, "messages by id", TextMessagesRequest(1, PackedIdSet(ids)));
    reportGetting(server, Newcomer, "rooms"); // with the first summary of what he has not read
    // One request carries all 100,001 ids.
    ask(Newcomer, "marking all as read", SetTextMessagesReadTimestampsRequest(1, ids, {}));
    ask(Owner, "chart", UsersToRoomsChartRequest(1, QByteArray()));
    ask(Owner, "changing his profile", SetUserProfileFieldsRequest(1, userIdOf(Owner), profile));
    // Everything that he does in the room has to come before this, and the next chart shows the
    // room without him.
    ask(Admin, "removing him from the room", RemoveUserFromPublicRoomRequest(1, userIdOf(Owner), room));
    ask(Newcomer, "chart without him", UsersToRoomsChartRequest(1, QByteArray()));
    // Comes last because the other requests need his account.
    reportDeleting(company, server, crowd, "deleting him", userIdOf(Owner));
}
