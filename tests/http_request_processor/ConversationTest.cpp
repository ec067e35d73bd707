// Rooms, users and messages through the web API.
#include "WebApiFixture.h"

#include "client_server_protocol/messages/TextMessages.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "http_request_processor/api/JsonBody.h"
#include "support/storage/Entities.h"

#include <QJsonDocument>
#include <QTimer>

using namespace client_server_protocol;
using namespace organisation;

namespace {

// Chat is the private room that Member shares with Colleague and starts without messages, while
// Lobby already holds Note, with the comment Reply, and Issue.
class Conversation : public WebApiFixture
{
protected:
    // Checks the status itself, so that an empty list means a page without messages and not a
    // failed request.
    QList<qint64> messageIdsOf(const QString& path)
    {
        const HttpAnswer answer = m_member.get(path);
        EXPECT_EQ(outcomeOf(answer), "200");
        return numbersOf(answer.json()["messages"], "messageId");
    }

    QString postToChat(const QByteArray& body)
    {
        return outcomeOf(m_member.ask("POST", api("rooms/%1/messages", Chat), {}, body));
    }

    HttpTestClient& m_member = as(Member);
};

TEST_F(Conversation, listsRoomsAndUsersAsTheRequesterSeesThem)
{
    const QJsonValue rooms = m_member.get(api("rooms")).json().value("rooms");
    EXPECT_EQ(numbersOf(rooms, "roomId"), (QList{Lobby, Chat}));
    EXPECT_EQ(rooms[0]["lastMessage"]["messageId"], Issue);
    EXPECT_EQ(rooms[1]["displayName"], "colleague");
    EXPECT_EQ(rooms[1]["unreadMessageCount"], 0);

    addTextMessage(userOf(Colleague), engine()->roomEngine()->findRoomByRoomId(Chat));
    const auto unreadCount = [&] {
        return m_member.get(api("rooms")).json().value("rooms")[1]["unreadMessageCount"];
    };
    EXPECT_EQ(unreadCount(), 1);
    EXPECT_EQ(outcomeOf(m_member.ask("POST", api("messages/%1/read", lastMessageIn(Chat).m_textMessageId))),
              "200");
    EXPECT_EQ(unreadCount(), 0);

    EXPECT_EQ(numbersOf(m_member.get(api("users")).json()["users"], "userId"),
              (QList{Member, Moderator, Administrator, Suspended, Colleague}));
}

TEST_F(Conversation, aLongListOfRoomsShowsThemAllAsOfOneMoment)
{
    RoomEngine* rooms = engine()->roomEngine();
    for (qint64 roomId = 1000; roomId < 6000; ++roomId)
        ASSERT_TRUE(rooms->createRoom(makeRoom(roomId), {makeMembership(Member, roomId)}));
    const Room chat = rooms->findRoomByRoomId(Chat);
    const qint64 firstId = addTextMessage(userOf(Colleague), chat).m_textMessageId;

    QTimer posting;
    QObject::connect(&posting, &QTimer::timeout, [&] { addTextMessage(userOf(Colleague), chat); });
    // An interval of 0 fires whenever the event loop has nothing else to do, so messages keep
    // arriving while the request waits for its answer.
    posting.start(0);
    const QJsonValue json = m_member.get(api("rooms")).json()["rooms"][1];
    posting.stop();

    // Each of them was the last for a moment, and is one more that he has not read.
    const qint64 lastId = json["lastMessage"]["messageId"].toInteger();
    EXPECT_GT(lastId, firstId);
    // Holds as long as the ids follow one another without a gap: if the first is 20 and the last
    // shown 24, five messages are unread. A count taken later than the last message would be
    // larger.
    EXPECT_EQ(json["unreadMessageCount"].toInteger(), lastId - firstId + 1);
}

TEST_F(Conversation, showsTheServersHealthToAnAdministrator)
{
    const QJsonObject health = as(Administrator).get(api("server-health")).json();
    // QJsonObject gives its keys in sorted order, so a new one has to be added here in its
    // alphabetical place.
    EXPECT_EQ(
        health.keys().join(' '),
        "cpuUsageByCurrentProcess cpuUsageByMainThread diskSpaceUsedByAttachments diskSpaceUsedByDatabase "
        "freeRam httpStatusCode maxProtocolVersion minProtocolVersion ramUsedByCurrentProcess serverVersion "
        "timestamp totalCpuUsage totalDiskSpace totalRam uptime");
    EXPECT_EQ(health["maxProtocolVersion"], TestClient::ProtocolVersion);
}

TEST_F(Conversation, findsOrCreatesAPrivateRoom)
{
    const QString noType = "400 Invalid or missing 'roomType' parameter";
    // A type must be a number, so the text "0" is refused like the unknown 2. Without a userId the
    // lookup runs with -1.
    const std::pair<QJsonObject, QString> cases[] = {
        {{{"roomType", "0"}}, noType},
        {{{"roomType", 2}}, noType},
        {{{"roomType", 1}}, "400 Creation of Public Rooms are not yet supported"},
        {{{"roomType", 0}}, "400 User not found by userId=-1."},
        {{{"roomType", 0}, {"userId", Unknown}}, "400 User not found by userId=999."},
        {{{"roomType", 0}, {"userId", Member}}, refused("CreatePrivateRoomRequest")},
    };
    for (const auto& [body, expected] : cases)
        EXPECT_EQ(outcomeOf(m_member.postJson(api("rooms"), body)), expected);

    const auto roomWith = [&](qint64 userId) {
        return m_member.postJson(api("rooms"), {{"roomType", 0}, {"userId", userId}})
            .json()["roomId"]
            .toInteger();
    };
    // Member and Colleague share Chat already, so its id comes back and no second room is made.
    EXPECT_EQ(roomWith(Colleague), Chat);
    const qint64 created = roomWith(Stranger);
    EXPECT_GT(created, 0);
    EXPECT_EQ(created, engine()->roomEngine()->findPrivateRoomByUserIds(Member, Stranger).m_roomId);
}

TEST_F(Conversation, postsAndDeletesMessagesOfWhichBinaryClientsHear)
{
    TestClient& colleague = logIn(userOf(Colleague));
    // Posts once and waits for one event with each call, so that the events cannot be mistaken for
    // one another.
    const auto expectPosted = [&](const QString& path, qint64 roomId, qint64 parentId) {
        EXPECT_EQ(m_member.postJson(path, {{"content", "Grüße 🙂"}}).m_body,
                  "{\n    \"httpStatusCode\": 200\n}\n");
        const TextMessage message = colleague.waitFor<TextMessageCreatedEvent>().textMessage();
        EXPECT_EQ(std::tie(message.m_userId, message.m_roomId, message.m_parentTextMessageId, message.m_text),
                  std::tuple(Member, roomId, parentId, "Grüße 🙂"));
        EXPECT_EQ(message.m_textMarkupType, TextMarkupType::TextPlain);
    };
    expectPosted(api("rooms/%1/messages", Lobby), Lobby, 0);
    // A message to a user lands in the private room with him, here Chat. A comment needs no room
    // in its path, as it goes to that of its parent.
    expectPosted(api("users/%1/messages", Colleague), Chat, 0);
    expectPosted(api("messages/%1/comments", Issue), Lobby, Issue);

    EXPECT_EQ(outcomeOf(m_member.ask("DELETE", api("messages/%1", Reply))), "200");
    EXPECT_EQ(colleague.waitFor<TextMessageDeletedEvent>().textMessageId(), Reply);
}

TEST_F(Conversation, takesWhatItCanUseOfABody)
{
    const std::pair<QByteArray, QString> cases[] = {
        {"[1]", ""},
        {R"({"content": 5})", ""},
        {R"({"content": "a\ud800b\udc00\ud83d\ude42"})", "a\ufffdb\ufffd🙂"},
        {R"({"content": ")" + QByteArray(R"(\"\u00fc)").repeated(300'000) + R"("})",
         QString("\"ü").repeated(300'000)},
    };
    for (const auto& [body, text] : cases) {
        EXPECT_EQ(postToChat(body), "200");
        EXPECT_TRUE(lastMessageIn(Chat).m_text == text) << body.left(50).toStdString();
    }
}

TEST_F(Conversation, refusesABodyThatIsNoJsonOrTooMuchOfIt)
{
    const QString tooLarge = "400 JSON Parse Error: too large document";
    EXPECT_EQ(postToChat(""), "400 JSON Parse Error: illegal value");
    EXPECT_EQ(postToChat(R"({"content": "a)"), "400 JSON Parse Error: unterminated string");
    EXPECT_EQ(postToChat(QByteArray(100'000, '[')), "400 JSON Parse Error: too deeply nested document");
    // About 1.2 million bytes, half of the longest body accepted in the test before, but 300,000
    // arrays: the bytes alone do not decide what is too large.
    EXPECT_EQ(postToChat("[" + QByteArray("[0],").repeated(300'000) + "0]"), tooLarge);
    // Passes the parser and fails at the message: a text of exactly MaxAcceptedSize characters is
    // already too much.
    EXPECT_EQ(postToChat(R"({"content": ")" + QByteArray(TextMessage::MaxAcceptedSize, 'a') + R"("})"),
              "400 Request Error: TextMessage is too large.");
    EXPECT_TRUE(lastMessageIn(Chat).isNull());

    // The password alone has MaxSize characters, so the braces and the key push the body beyond
    // it. The bound holds before anyone is logged in.
    EXPECT_EQ(outcomeOf(anonymous().postJson(api("login"), {{"password", QString(JsonBody::MaxSize, 'a')}})),
              tooLarge);
    // The body is broken too, but the missing room is reported, so the room is looked up before
    // the body is parsed.
    EXPECT_EQ(outcomeOf(m_member.ask("POST", api("users/%1/messages", Stranger), {}, "{")),
              "400 Private Room not found");
}

TEST_F(Conversation, pagesThroughARoom)
{
    QList<qint64> ids;
    const Room chat = engine()->roomEngine()->findRoomByRoomId(Chat);
    for (int i = 0; i < 150; ++i) // enough for the pool
        ids.append(addTextMessage(userOf(Colleague), chat).m_textMessageId);

    const QString third = QString::number(ids[2]);
    // The cursor is exclusive: after the third message come the fourth and fifth, before it the
    // first two. Going backward picks the newest messages but still lists them oldest first.
    // Negative numbers count as not given, and Backward with a capital reads forward. A limit that
    // is no number or does not fit into 32 bits gives an empty page with status 200.
    const std::pair<QString, QList<qint64>> cases[] = {
        {"", ids},
        {"limit=-1&cursor=-1", ids},
        {"limit=2", ids.first(2)},
        {"limit=2&direction=backward", ids.last(2)},
        {"limit=2&direction=Backward", ids.first(2)},
        {"limit=2&cursor=" + third, ids.sliced(3, 2)},
        {"direction=back&cursor=" + third, ids.first(2)},
        {"direction=back&cursor=abc", {}},
        {"limit=abc", {}},
        {"limit=5000000000", {}},
    };
    for (const auto& [query, expected] : cases)
        EXPECT_EQ(messageIdsOf(api("rooms/%1/messages?", Chat) + query), expected) << query.toStdString();
}

TEST_F(Conversation, givesARoomThatNoSingleResponseCanHold)
{
    QList<qint64> ids;
    const Room chat = engine()->roomEngine()->findRoomByRoomId(Chat);
    for (char letter = 'a'; letter <= 'h'; ++letter)
        ids.append(addTextMessage(userOf(Colleague), chat, QString(2'000'000, letter)).m_textMessageId);
    const std::pair<QString, QList<qint64>> cases[] = {
        {"", ids},
        {"direction=back", ids},
        {"limit=7", ids.first(7)},
        {"direction=back&limit=7", ids.last(7)},
    };
    for (const auto& [query, expected] : cases) {
        const HttpAnswer answer = m_member.get(api("rooms/%1/messages?", Chat) + query);
        EXPECT_EQ(numbersOf(answer.json()["messages"], "messageId"), expected) << query.toStdString();
        // The body must equal what QJsonDocument writes for the same content, down to each space
        // and line break. EXPECT_TRUE keeps a failure from printing millions of characters.
        EXPECT_TRUE(answer.m_body == QJsonDocument(answer.json()).toJson());
    }
}

// Large messages and answers have but a few places. Whoever sends or reads slowly keeps nobody from them.
TEST_F(Conversation, servesLargeRequestsWhileManyOthersStandStill)
{
    const QByteArray large = R"({"content": ")" + QByteArray(2'000'000, 'a') + R"("})";
    EXPECT_EQ(postToChat(large), "200");
    const QString path = api("rooms/%1/messages", Chat);
    QList<std::pair<HttpTestClient*, QByteArray>> senders;
    // Twice as many readers, and as many senders, as there are places, so that either group would
    // block the rest if a stalled client held one.
    for (int i = 0; i < 2 * ApiServices::MaxLargeCalls; ++i) {
        HttpTestClient& reader = as(Colleague);
        reader.stopReading();
        reader.sendRaw(reader.bytesOf("GET", path));

        HttpTestClient& sender = as(Colleague);
        const QByteArray request = sender.bytesOf("POST", path, {}, large);
        // Holds back the last byte, so the server has nearly all of the request but cannot finish
        // it.
        sender.sendRaw(request.chopped(1));
        senders.append({&sender, request.last(1)});
    }
    EXPECT_EQ(postToChat(large), "200");
    // The first message and the one just posted: the unfinished requests have stored nothing yet.
    EXPECT_EQ(messageIdsOf(path).size(), 2);

    // Completes every request before waiting for the first answer, so that they compete for the
    // places.
    for (const auto& [sender, lastByte] : std::as_const(senders))
        sender->sendRaw(lastByte);
    for (const auto& [sender, lastByte] : std::as_const(senders))
        EXPECT_EQ(outcomeOf(sender->receive()), "200");
    EXPECT_EQ(messageIdsOf(path).size(), 2 + senders.size());
}

TEST_F(Conversation, keepsCommentsAndMessagesApart)
{
    const QJsonObject page = m_member.get(api("rooms/%1/messages", Lobby)).json();
    EXPECT_EQ(page.keys(), (QStringList{"httpStatusCode", "messages", "roomId"}));
    EXPECT_EQ(numbersOf(page["messages"], "messageId"), (QList{Note, Issue}));
    EXPECT_EQ(numbersOf(page["messages"], "commentCount"), (QList<qint64>{1, 0}));
    // Reply does not show up in the room's list even when its parent is given; the comments route
    // below gives it.
    EXPECT_EQ(messageIdsOf(api("rooms/%1/messages?parent=", Lobby) + QString::number(Note)), QList<qint64>());

    const QJsonObject discussion = m_member.get(api("messages/%1/comments", Note)).json();
    EXPECT_EQ(discussion["roomId"], Lobby);
    EXPECT_EQ(discussion["parentMessageId"], Note);
    EXPECT_EQ(numbersOf(discussion["messages"], "messageId"), QList{Reply});
}

TEST_F(Conversation, givesThePayloadOfAPush)
{
    // Colleague wrote Issue and Member asks, so they become sender and recipient. In the body the
    // line break turns into a space and the mention of user 103 into his name.
    m_organisation.changeMessage(Issue, [](TextMessage& message) {
        message.m_textMarkupType = TextMarkupType::TextHtml;
        message.m_text = "Ask<br>@user#103";
    });
    const QJsonValue payload = m_member.get(api("push-notification/%1", Issue)).json().value("payload");
    const QString serverId = engine()->serverPropertyEngine()->serverId().toHex();
    EXPECT_EQ(payload, (QJsonObject{{"type", 2},
                                    {"serverId", serverId},
                                    {"roomId", Lobby},
                                    {"textMessageId", Issue},
                                    {"senderUserId", Colleague},
                                    {"recipientUserId", Member},
                                    {"title", "colleague"},
                                    {"body", "Ask @moderator"}}));
}

} // namespace
