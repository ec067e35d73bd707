// What happens to a request before a route sees it, and to its answer afterwards.
#include "WebApiFixture.h"

#include "support/storage/FullDisk.h"

using namespace organisation;
using namespace testing;

namespace {

using Pipeline = WebApiFixture;

const QByteArray CommonHeaders = "Connection: keep-alive\r\n"
                                 "Access-Control-Allow-Headers: Authorization, Origin, X-Requested-With, "
                                 "Content-Type, Accept, X-Filter\r\n"
                                 "Access-Control-Allow-Methods: HEAD, GET, OPTIONS, POST, PUT, DELETE\r\n"
                                 "Cache-Control: private, max-age=0, s-maxage=0, no-cache, no-store\r\n";

TEST_F(Pipeline, refusesARequestWithoutAHost)
{
    HttpTestClient& client = as(Member);
    client.removeHeader("Host");
    EXPECT_EQ(client.get(api("status")).m_head,
              "HTTP/1.1 400 Bad Request\r\nConnection: keep-alive\r\nContent-Length: 0\r\n\r\n");
}

TEST_F(Pipeline, sendsPlainHttpToHttps)
{
    HttpTestClient client(port(), HttpTestClient::Plain);
    EXPECT_EQ(client.get(api("rooms?x=1"), {{"Host", "h:8443"}}).m_head,
              "HTTP/1.1 301 Moved Permanently\r\nConnection: keep-alive\r\n"
              "Location: https://h:8443/api/v1/rooms?x=1\r\nContent-Length: 0\r\n\r\n");
}

TEST_F(Pipeline, answersOptionsForAnyPathWithoutAllowingAnOrigin)
{
    switchOn(/*webApi=*/false, /*webClient=*/false);
    EXPECT_EQ(anonymous().ask("OPTIONS", api("rooms"), {{"Origin", "https://elsewhere.example"}}).m_head,
              "HTTP/1.1 200 OK\r\n" + CommonHeaders + "Content-Length: 0\r\n\r\n");
}

TEST_F(Pipeline, writesAnErrorAsIndentedJson)
{
    const HttpAnswer answer = anonymous().get("/api/v2/anything");
    EXPECT_EQ(answer.m_head, "HTTP/1.1 400 Bad Request\r\n" + CommonHeaders
                                 + "Content-Type: application/json\r\nContent-Length: 69\r\n\r\n");
    EXPECT_EQ(answer.m_body,
              "{\n    \"errorText\": \"Wrong request path\",\n    \"httpStatusCode\": 400\n}\n");
}

TEST_F(Pipeline, matchesMethodAndWholePath)
{
    HttpTestClient& client = as(Member);
    for (const auto& [method, path] : {std::pair{"PUT", "rooms"},
                                       {"GET", "login"},
                                       {"GET", "rooms/"},
                                       {"GET", "attachments/401/"},
                                       {"GET", "attachments/401/a/b"},
                                       {"GET", "rooms/-1/messages"},
                                       {"GET", "x/api/v1/status"}})
        EXPECT_EQ(outcomeOf(client.ask(method, api(path))), "400 Wrong request path") << path;
    EXPECT_EQ(client.get("/API/v1/status").m_status, 404);
}

TEST_F(Pipeline, answersANumberBeyond64Bits)
{
    HttpTestClient& client = as(Member);
    const QString huge = "99999999999999999999";
    EXPECT_EQ(outcomeOf(client.get(api("room-permissions/" + huge))), "400 Cannot parse roomId");
    EXPECT_EQ(
        outcomeOf(client.postForm(api("messages/" + huge + "/attachments"), {FormPart::file("a", "a")})),
        "400 Message ID required");
    const QString path = api("rooms/" + huge + "/messages");
    EXPECT_EQ(outcomeOf(client.get(path)), "500 Cannot create Request for " + path);
}

TEST_F(Pipeline, judgesAnUploadByItsHeaders)
{
    const QByteArray form = HttpTestClient::formOf({FormPart::file("a.txt", "a")});
    const HttpHeaders headers{{"Content-Type", HttpTestClient::FormContentType},
                              {"Content-Length", QString::number(1LL << 60)}};
    const auto begin = [&](HttpTestClient& client, const QString& path) {
        return outcomeOf(client.ask("POST", path, headers, form));
    };
    const QString shareFiles = api("share-files?roomId=%1", Lobby);
    EXPECT_EQ(begin(anonymous(), shareFiles),
              "400 The Authorization HTTP-header or TarnelUserSessionId cookie expected");
    EXPECT_EQ(begin(anonymous(), api("login")), "400 JSON Parse Error: illegal value");
    EXPECT_EQ(begin(as(Member), shareFiles), "500 Too little disk space on the server");
}

TEST_F(Pipeline, leavesOnlyWhatPhonesNeedWhileTheApiIsOff)
{
    switchOn(/*webApi=*/false, /*webClient=*/true);
    for (const char* path : {"status", "rooms", "attachments/401", "nothing"})
        EXPECT_EQ(outcomeOf(as(Member).get(api(path))), "closed") << path;
    EXPECT_EQ(outcomeOf(anonymous().postJson(api("login"), {{"userName", "member"}, {"password", "member"}})),
              "closed");

    EXPECT_EQ(outcomeOf(as(Member).get(api("push-notification/%1", Note))), "200");
    EXPECT_FALSE(upload(FormPart::file("a.txt", "a")).isNull());
    EXPECT_EQ(anonymous().get(api("push-notification/%1", Note)).m_status, 400);
    EXPECT_NE(anonymous().get("/index.html").m_status, 0);

    switchOn(/*webApi=*/true, /*webClient=*/false);
    EXPECT_EQ(anonymous().get("/index.html").m_status, 0);
    EXPECT_EQ(outcomeOf(as(Member).get(api("status"))), "200");
}

TEST_F(Pipeline, reportsAFailureIfTheWritesAreLostAndGoesOn)
{
    HttpTestClient& client = as(Member);
    const auto post = [&] { return client.postJson(api("rooms/%1/messages", Chat), {{"content", "Hello"}}); };
    ASSERT_EQ(outcomeOf(client.get(api("status"))), "200");
    {
        const FullDisk fullDisk;
        EXPECT_THAT(outcomeOf(post()).toStdString(), EndsWith("Internal server error."));

        // A write of the route's own: the server's id is made when it is first asked for.
        EXPECT_EQ(outcomeOf(client.get(api("push-notification/%1", Note))), "500 Internal server error.");
    }
    EXPECT_TRUE(lastMessageIn(Chat).isNull());
    EXPECT_EQ(outcomeOf(post()), "200");
}

TEST_F(Pipeline, survivesClientsThatHangUpWhileTheirRequestsAreAtWork)
{
    const QByteArray login = R"({"userName": "member", "password": "member"})";
    const QByteArray forThePool = R"({"content": ")" + QByteArray(100'000, 'a') + R"("})";
    for (const auto& [path, body] :
         {std::pair{api("login"), login}, {api("rooms/%1/messages", Chat), forThePool}}) {
        HttpTestClient& client = as(Member);
        client.sendRaw(client.bytesOf("POST", path, {}, body));
        client.socket().disconnectFromHost();
        ASSERT_TRUE(client.waitUntilClosed());
    }
    EXPECT_EQ(outcomeOf(as(Member).get(api("rooms"))), "200");
}

} // namespace
