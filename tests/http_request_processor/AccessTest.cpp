// Every route that names something of the Lobby, asked by those who have no business there.
#include "WebApiFixture.h"

using namespace organisation;

namespace {

using Access = WebApiFixture;

// One request and its expected outcome for a stranger, written as the status with the text of the
// refusal, if there is one.
struct Case
{
    // Besides real HTTP methods this may be "FORM", which the function ask turns into a form
    // upload.
    QByteArray m_method;
    QString m_path;
    QString m_forStranger;
};

// Shared by two tests, so a new row is also checked without credentials and for a suspended user.
// A row with "200" does not mean that something happened: the count of engine events has to stay
// zero for it too.
const Case Cases[] = {
    {"GET", api("server-health"), refused("ServerHealthRequest")},
    {"GET", api("rooms/%1/messages", Lobby), refused("TextMessagesInRoomRequest")},
    {"GET", api("messages/%1/comments", Note), refused("TextMessagesInRoomRequest")},
    {"GET", api("push-notification/%1", Note), "404 TextMessage not found"},
    {"GET", api("rooms/%1/avatar.jpg", Chat), "404"},
    {"GET", api("attachments/%1", NoteFile), refused("AttachmentsRequest")},
    {"GET", api("attachments/%1/a.txt", NoteFile), refused("AttachmentsRequest")},
    {"POST", api("rooms/%1/messages", Lobby), refused("CreateTextMessageRequest")},
    {"POST", api("users/%1/messages", Member), "400 Private Room not found"},
    {"POST", api("messages/%1/comments", Note), refused("CreateTextMessageRequest")},
    {"POST", api("messages/%1/read", Note), "200"},
    {"FORM", api("share-files?roomId=%1", Lobby), refused("CreateTextMessageRequest")},
    {"FORM", api("messages/%1/attachments", Note), refused("CreateAttachmentRequest")},
    {"DELETE", api("messages/%1", Note), refused("DeleteTextMessageRequest")},
    {"DELETE", api("attachments/%1", NoteFile), refused("DeleteAttachmentRequest")},

    // They tell him of his own things only.
    {"GET", api("status"), "200"},
    {"GET", api("rooms"), "200"},
    {"GET", api("users"), "200"},
    {"GET", api("room-permissions/%1", Lobby), "200"},
    {"POST", api("rooms"), "400 Invalid or missing 'roomType' parameter"},
    {"POST", api("logout"), "200"},
};

// The same small body goes to each JSON route, whether it fits or not. That is why creating a room
// is refused for its missing roomType. Methods other than these two are sent as they stand,
// without a body.
HttpAnswer ask(HttpTestClient& client, const Case& request)
{
    if (request.m_method == "FORM")
        return client.postForm(request.m_path, {FormPart::file("a.txt", "a")});
    if (request.m_method == "POST")
        return client.postJson(request.m_path, {{"content", "Hello"}});
    return client.ask(request.m_method, request.m_path);
}

TEST_F(Access, aStrangerGetsWhatTheGateGivesHimAndChangesNothing)
{
    int changeCount = 0;
    // The context object of the connection. It is declared after the counter and so destroyed
    // before it, which cuts the connection while the counter that the lambda refers to still
    // exists.
    const QObject listener;
    QObject::connect(engine(), &Engine::engineEvent, &listener, [&] { ++changeCount; });

    HttpTestClient& stranger = as(Stranger);
    for (const Case& request : Cases)
        EXPECT_EQ(outcomeOf(ask(stranger, request)), request.m_forStranger) << request.m_path.toStdString();
    EXPECT_EQ(changeCount, 0);

    // The two lists answered 200 above, so their contents are checked as well: no rooms, and no
    // user but himself.
    EXPECT_EQ(stranger.get(api("rooms")).json()["rooms"], QJsonArray());
    EXPECT_EQ(numbersOf(stranger.get(api("users")).json()["users"], "userId"), QList{Stranger});
}

TEST_F(Access, aStrangerIsRefusedBeforeHeSendsWhatNobodyWants)
{
    const QString noMessage = refused("CreateTextMessageRequest");
    // A repeated roomId must not get him further than a single one, and an id that is no number is
    // refused as missing.
    const std::pair<QString, QString> cases[] = {
        {api("rooms/%1/messages", Lobby), noMessage},
        {api("users/%1/messages", Member), "400 Private Room not found"},
        {api("messages/%1/comments", Note), noMessage},
        {api("share-files?roomId=%1&roomId=1", Lobby), noMessage},
        {api("share-files?roomId=x"), "400 Room ID required"},
        {api("messages/%1/attachments", Note), refused("CreateAttachmentRequest")},
    };
    for (const char* type : {"application/json", HttpTestClient::FormContentType}) {
        for (const auto& [path, refusal] : cases) {
            // A new client for each request, because the announced body is never sent and the old
            // connection would still be waiting for it.
            HttpTestClient& stranger = as(Stranger);
            // Seven million bytes are announced and none follow, so an answer can come only if the
            // server decides from the head of the request. A check made after the body would leave
            // the test waiting.
            const HttpHeaders head{{"Content-Type", type}, {"Content-Length", "7000000"}};
            EXPECT_EQ(outcomeOf(stranger.ask("POST", path, head)), refusal) << path.toStdString();
        }
    }
}

// He may have lost the right while he was sending.
TEST_F(Access, whoMayPostIsAskedAgainAfterTheBody)
{
    HttpTestClient &member = as(Member), &other = as(Member);
    const auto isServed = [](HttpTestClient& client) { return client.get(api("status")).m_status == 200; };
    // Both clients are served once beforehand, so neither has still to be accepted when the
    // half-sent request is under way.
    ASSERT_TRUE(isServed(member) && isServed(other));
    const QByteArray request =
        member.bytesOf("POST", api("rooms/%1/messages", Lobby), {}, R"({"content": "Hello"})");
    // Only the closing brace of the JSON body is held back. The request is incomplete, but its
    // head and path are there for the first check.
    member.sendRaw(request.chopped(1));
    ASSERT_TRUE(isServed(other)); // he has been let in by now
    m_organisation.denyOnly({&RoomPermissions::m_canSendTextMessagesInMainThread});
    // The permission was withdrawn between the two parts, so this refusal can come only from a
    // second check, made when the body is complete.
    member.sendRaw(request.last(1));
    EXPECT_EQ(outcomeOf(member.receive()), refused("CreateTextMessageRequest"));
}

TEST_F(Access, noRouteButTheLoginIsOpenWithoutProof)
{
    HttpTestClient &nobody = anonymous(), &suspended = as(Suspended);
    QList<Case> cases(std::begin(Cases), std::end(Cases));
    // The avatar is not in the shared table, but it needs proof as well. Its expected outcome
    // stays empty because this test does not read it.
    cases.append({"GET", api("users/%1/avatar.jpg", Member), {}});
    for (const Case& request : cases) {
        // Proof is asked for before anything else is looked at: even the request without a
        // roomType gets this answer and not the one about its parameter.
        EXPECT_EQ(outcomeOf(ask(nobody, request)),
                  "400 The Authorization HTTP-header or TarnelUserSessionId cookie expected");
        EXPECT_EQ(outcomeOf(ask(suspended, request)),
                  "401 User status must be active for user \"suspended\"");
    }
}

TEST_F(Access, whatDoesNotExistIsRefusedLikeWhatIsNotOnesOwn)
{
    // A member of Lobby, so the refusals are due to the unknown ids. They read like those a
    // stranger gets for existing things, and thus do not tell which ids exist.
    HttpTestClient& member = as(Member);
    EXPECT_EQ(outcomeOf(member.get(api("messages/%1/comments", Unknown))),
              refused("TextMessagesInRoomRequest"));
    EXPECT_EQ(outcomeOf(member.postJson(api("messages/%1/comments", Unknown), {{"content", "Hello"}})),
              refused("CreateTextMessageRequest"));
    EXPECT_EQ(outcomeOf(member.get(api("attachments/%1", Unknown))), refused("AttachmentsRequest"));
}

TEST_F(Access, aMemberIsBoundByHisPermissionsAndIsToldThem)
{
    m_organisation.denyOnly({&RoomPermissions::m_canSendTextMessagesInDiscussion});
    HttpTestClient& member = as(Member);
    EXPECT_EQ(outcomeOf(member.postJson(api("messages/%1/comments", Note), {{"content", "Hello"}})),
              refused("CreateTextMessageRequest"));
    EXPECT_EQ(outcomeOf(member.ask("DELETE", api("messages/%1", Issue))),
              refused("DeleteTextMessageRequest"));

    const auto permissionsIn = [&](qint64 roomId) {
        const QJsonValue json =
            member.get(api("room-permissions/%1", roomId)).json().value("roomPermissions");
        // EXPECT works in a lambda that returns a value, whereas ASSERT would not compile there,
        // as it returns without one.
        EXPECT_EQ(json["roomId"], roomId);
        return json["permissions"];
    };
    // Compared with true and false as JSON values: a key that is missing gives an undefined value,
    // which equals neither, so it cannot pass for a denial.
    EXPECT_EQ(permissionsIn(Lobby)["canSendMessagesInMainThread"], true);
    EXPECT_EQ(permissionsIn(Lobby)["canSendMessagesInDiscussion"], false);
    EXPECT_EQ(permissionsIn(Board)["canSendMessagesInMainThread"], false);
}

} // namespace
