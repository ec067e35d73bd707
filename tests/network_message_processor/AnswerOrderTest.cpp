// Clients that send many requests at once.
#include "client_server_protocol/messages/Pictures.h"
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "client_server_protocol/messages/Users.h"
#include "support/server/AttachmentFixture.h"

using namespace client_server_protocol;

using AnswerOrder = AttachmentFixture;

// But for the few that wait for other threads or other servers.
TEST_F(AnswerOrder, isThatOfTheRequests)
{
    // The requests below name rows that exist: bob's room, one attachment hanging on a message,
    // and the message itself.
    const qint64 roomId = room.m_roomId;
    attachments()->createAttachment(messageId, "a.txt", 1);
    // Empties bob's inbox first, so that nothing from the setup is counted among the answers.
    bobs.takeEverything();

    QList<qint32> asked;
    // The request type cannot be deduced from the arguments, hence the calls through operator().
    // The id is noted before the request is built from it, so the list is in the order of sending.
    const auto ask = [&]<class Request>(const auto&... fields) {
        asked.append(Request::nextRequestId());
        bobs.send(Request(asked.last(), fields...));
    };
    // The requests go out back to back, with no wait for an answer in between.
    ask.operator()<AttachmentSummaryChecksumsRequest>(10);
    ask.operator()<AttachmentPagesRequest>(roomId, 10);
    ask.operator()<AttachmentIdToLastModifiedRequest>(roomId, EntityIdRange::of(0, 9));
    ask.operator()<AttachmentsRequest>(PackedIdSet{1});
    ask.operator()<TextMessageSummaryChecksumsRequest>(10);
    ask.operator()<TextMessageIdToLastModifiedRequest>(roomId, EntityIdRange::of(0, 9));
    ask.operator()<TextMessagesRequest>(PackedIdSet{messageId});
    ask.operator()<TextMessagesInRoomRequest>(roomId, 0, 0, 10, MessageFetchDirection::Next);
    ask.operator()<LatestTextMessagesInRoomRequest>(roomId, 0, 10);
    ask.operator()<SetTextMessagesReadTimestampsRequest>(QList{messageId}, QList<qint64>());
    ask.operator()<UsersByUserIdsRequest>(FlatSet{bob.m_userId});
    ask.operator()<RoomsByRoomIdsRequest>(FlatSet{roomId});
    ask.operator()<UserPicturesChecksumRequest>();

    QList<qint32> answered;
    for (const auto& message : bobs.takeEverything()) {
        // Events that the server sends of its own accord carry no request id and are passed over.
        if (message->isResponse())
            answered.append(static_cast<const Response&>(*message).requestId());
    }
    // Compares whole lists, so a missing, doubled or swapped answer fails: ids 5, 6, 7 answered as
    // 5, 7, 6 are not equal.
    EXPECT_EQ(answered, asked);
}
