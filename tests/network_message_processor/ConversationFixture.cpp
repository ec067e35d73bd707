/*
 * Builds requests with fresh ids, boils the server's reply down to one text, and puts messages
 * into the store without a client sending them. Small numbers of messages go through the engine of
 * the running server, while very many are written by SQL between a stop and a restart. A request
 * can take two ways: through a client's connection, or straight into its handler from the
 * HandlerTable. Both ways report in the same words, so tests can compare them.
 */
#include "ConversationFixture.h"

#include "network_message_processor/HandlerTable.h"
#include "support/storage/Entities.h"

CreateTextMessageRequest posting(qint64 roomId, const QString& text, qint64 parentId,
                                 const TextMessageProperties& properties)
{
    return make<CreateTextMessageRequest>(roomId, parentId, TextMessageType(), TextMarkupType(), text,
                                          properties.toByteArray());
}

UpdateTextMessageRequest editing(qint64 textMessageId, const QString& text,
                                 const TextMessageProperties& properties)
{
    return make<UpdateTextMessageRequest>(textMessageId, TextMessageType(), TextMarkupType(), text,
                                          properties.toByteArray());
}

QString outcome(TestClient& client, const Request& request)
{
    // Stays empty until a reply comes, which keeps "no reply yet" apart from the empty text of a
    // success.
    std::optional<QString> text;
    // Request ids are not compared: whichever response or ServerErrorEvent comes next is taken for
    // the outcome. The client should therefore have no other request open.
    client.setMessageHandler([&](const NetworkMessage& message) {
        if (message.type() == ServerErrorEvent::Type)
            text = "event: " + message.as<ServerErrorEvent>()->explanation();
        else if (message.isResponse())
            text = static_cast<const Response&>(message).error().errorText();
        else
            return false;
        return true;
    });
    client.send(request);
    const bool isAnswered = waitUntil([&] { return text.has_value(); });
    // The handler holds a reference to the local text, so it has to go before this function
    // returns, also when the wait ran out.
    client.setMessageHandler({});
    return isAnswered ? *text : "no answer";
}

ConversationFixture::ConversationFixture()
{
    // The member initialisers in the header have already stored ann and the room with her in it,
    // so her membership is updated here and not created.
    UserToRoomRelation moderator = makeMembership(ann.m_userId, roomId);
    moderator.m_properties.m_isModerator = true;
    memberships()->updateUserToRoomRelation(moderator);
    settle();
}

TextMessage ConversationFixture::stored(qint64 textMessageId) const
{
    return messages()->findTextMessageByTextMessageId(textMessageId);
}

UserToRoomRelationProperties ConversationFixture::membershipOf(const User& user, qint64 inRoomId) const
{
    const auto membership = memberships()->findUserToRoomRelationByUserIdAndRoomId(user.m_userId, inRoomId);
    // A missing membership marks the test as failed but does not end it; the caller then gets the
    // properties of a null relation.
    EXPECT_FALSE(membership.isNull());
    return membership.m_properties;
}

qint64 ConversationFixture::store(qint64 inRoomId, const QString& text, qint64 parentId)
{
    // Ann is the author whatever the room, even one she is not in, because the engine is called
    // directly and no request is made.
    const qint64 id = messages()->nextTextMessageId();
    EXPECT_TRUE(messages()->createTextMessage(makeMessage(id, ann.m_userId, inRoomId, text, parentId)));
    return id;
}

Ids ConversationFixture::storeMany(int count, qint64 inRoomId, const QString& text)
{
    Ids ids;
    // The ids are in the order of storing; a count of 0 gives an empty list.
    while (ids.size() < count)
        ids.append(store(inRoomId, text));
    return ids;
}

void ConversationFixture::disconnectAll()
{
    for (const auto& [name, client] : namedClients())
        disconnect(*client);
}

void ConversationFixture::restartWithEmptyMessages(qint64 count)
{
    // The rows are written past the engine, so the server is down meanwhile and comes up again
    // with them in place.
    stop();
    // The recursion starts at 1 and adds 1 while the id is below the count, so 3 gives 1, 2, 3.
    // The first row comes without a condition, so a count of 0 still gives id 1. OR IGNORE keeps
    // messages that already have one of these ids.
    database().query(
        QString("WITH RECURSIVE n(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM n WHERE id < %1) "
                "INSERT OR IGNORE INTO TEXT_MESSAGE SELECT id, %2, %3, 0, 0, 1, x'', x'', id, id FROM n")
            .arg(count)
            .arg(ann.m_userId)
            .arg(roomId));
    restart();
}

QString ConversationFixture::outcomeBehindGate(const User& user, const Request& request)
{
    // Shared with the receiver, since a handler may answer after this function has returned; a
    // late answer then writes to a string that still exists.
    const auto text = std::make_shared<QString>("no answer");
    const auto receive = [text](const RequestResult& result) {
        *text = result.m_response ? result.m_response->error().errorText() : "event: " + result.m_errorText;
    };
    // The request's type must have a row in the table, as the row is used at once.
    const HandlerRow* row = HandlerTable::global().find(request.type());
    row->m_handler(
        *row, request, RequestContext(server(), HandlerServices(), nullptr, user.m_userId, QByteArray()),
        AnyReply(receive, request.requestId(), row->m_createErrorResponse, /*commitQueue=*/nullptr));
    return *text;
}

QList<std::pair<QString, TestClient*>> ConversationFixture::namedClients()
{
    // whoHeard() lists names in this order, so expected lists such as theMembers have to keep to
    // it.
    return {{"ann", &anns}, {"annsPhone", &annsPhone}, {"bob", &bobs}, {"eve", &eves}};
}
