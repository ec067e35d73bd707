/*
 * Checks what clients that keep to HTTP get from the server: connection reuse, answers in order,
 * file ranges, failures in a handler, bodies received on demand and sessions. The TEST_P cases
 * talk to a running server through HttpTestClient, while the last two tests use HttpSessionPool
 * and the listener directly. Where a test wants to act in the middle of a request, it asks for
 * /later, waits until m_unanswered is set and then works on that context itself. That pointer
 * turns null when the server destroys the context, so it has to be waited for again before the
 * next use.
 */
#include "ServedTest.h"
#include "common/RandomUtil.h"
#include "http_server_core/impl/HttpSessionPool.h"

#include <QTemporaryFile>

WITH_AND_WITHOUT_TLS(HttpConnection);

TEST_P(HttpConnection, staysOpenOnlyIfBothSidesSaySo)
{
    // The fixture answers /echo even while m_handle is set, so only /closing gets this header.
    m_handle = [](HttpRequestContext* context) {
        context->response()->headers().append("Connection", "Close");
        context->response()->send();
    };
    HttpTestClient kept = connect();
    // The token has to be found in a list and in any case of letters. Comparing the whole head
    // also shows that no other header slips in.
    EXPECT_EQ(kept.get("/echo", {{"Connection", "Keep-Alive, Upgrade"}}).m_head,
              "HTTP/1.1 200 OK\r\nConnection: keep-alive\r\nContent-Length: 0\r\n\r\n");
    EXPECT_TRUE(isServed(kept));
    // The handler's word is enough to close, although this client asked for keep-alive before.
    EXPECT_EQ(kept.get("/closing").header("Connection"), "Close");
    EXPECT_TRUE(kept.waitUntilClosed());

    HttpTestClient silent = connect();
    // Without the header the server answers close: keep-alive has to be asked for.
    silent.removeHeader("Connection");
    EXPECT_EQ(silent.get("/echo").header("Connection"), "close");
    EXPECT_TRUE(silent.waitUntilClosed());
}

TEST_P(HttpConnection, answersRequestsSentAheadInTheirOrder)
{
    HttpTestClient client = connect();
    QByteArray requests = client.bytesOf("GET", "/later");
    // The bodies differ in content and length, 500 bytes for 7 and 1500 for 123, so a swapped or
    // cut answer shows.
    for (int number = 0; number < 500; ++number)
        requests += client.bytesOf("POST", "/echo", {}, QByteArray::number(number).repeated(500));
    client.sendRaw(requests);
    ASSERT_TRUE(waitUntil([&] { return !m_unanswered.isNull(); }));
    EXPECT_TRUE(isNewcomerServed());

    m_unanswered->response()->send("first");
    // A second send must do nothing. Otherwise "never" would arrive in place of the echo of number
    // 0.
    m_unanswered->response()->send("never");
    EXPECT_EQ(client.receive().m_body, "first");
    for (int number = 0; number < 500; ++number)
        ASSERT_EQ(client.receive().m_body, QByteArray::number(number).repeated(500));
}

TEST_P(HttpConnection, framesAFileWholeOrFromAByte)
{
    // Random bytes, so that a body taken from a wrong offset does not match by chance.
    const QByteArray content = RandomUtil::randomByteArray(300'000);
    QTemporaryFile stored;
    ASSERT_TRUE(stored.open() && stored.write(content) && stored.flush());
    m_handle = [&](HttpRequestContext* context) {
        auto file = std::make_unique<QFile>(stored.fileName());
        ASSERT_TRUE(file->open(QIODevice::ReadOnly));
        HttpResponse* response = context->response();
        // Must not reach the client: the file goes out with a Content-Length, and the head
        // compared below has no Transfer-Encoding.
        response->headers().append("Transfer-Encoding", "chunked");
        response->setContentType(context->request()->path() == "/page" ? "text/html"
                                                                       : "application/octet-stream");
        if (context->request()->path() == "/missing")
            response->setStatusCode(HttpResponseStatusCode::NotFound);
        response->send(std::move(file));
    };
    HttpTestClient client = connect();

    const HttpAnswer whole = client.get("/file");
    const QString tag = whole.header("ETag");
    EXPECT_EQ(whole.m_head,
              "HTTP/1.1 200 OK\r\nConnection: keep-alive\r\nContent-Type: application/octet-stream\r\nETag: "
                  + tag + "\r\nContent-Length: 300000\r\nAccept-Ranges: bytes\r\n\r\n");
    EXPECT_EQ(tag.size(), 40);
    // HEAD must promise the same as GET, including the length of a body that is not sent.
    EXPECT_EQ(client.ask("HEAD", "/file").m_head, whole.m_head);

    // A range counts only from its first byte: "bytes=299999-5, 7-8" gives the last byte, its end
    // and second part being ignored. Byte 300000 is one past the end, hence 416. A suffix such as
    // -500, or a number beyond 64 bits, gets the whole file. If-Range lets the range through only
    // if it equals the ETag, so a date or an empty value gives 200, and a 404 stays a 404.
    const struct
    {
        const char* path;
        HttpHeaders headers;
        int status;
        // The expected body runs from here to the end of the file. For 416 it is 300000, which
        // leaves an empty body.
        int firstByte;
    } cases[] = {
        {"/file", {{"Range", "bytes=1000-"}}, 206, 1000},
        {"/page", {{"Range", "bytes=299999-5, 7-8"}}, 206, 299'999},
        {"/file", {{"Range", "bytes=300000-"}}, 416, 300'000},
        {"/file", {{"Range", "bytes=-500"}}, 200, 0},
        {"/file", {{"Range", "bytes=99999999999999999999-"}}, 200, 0},
        {"/missing", {{"Range", "bytes=1000-"}}, 404, 0},
        {"/file", {{"Range", "bytes=1000-"}, {"If-Range", tag}}, 206, 1000},
        {"/file", {{"Range", "bytes=1000-"}, {"If-Range", "Wed, 02 Jan 2030 15:04:05 GMT"}}, 200, 0},
        {"/page", {{"Range", "bytes=1000-"}, {"If-Range", ""}}, 200, 0},
    };
    for (const auto& [path, headers, status, firstByte] : cases) {
        SCOPED_TRACE(headers.toString().toStdString());
        const HttpAnswer answer = client.get(path, headers);
        EXPECT_EQ(answer.m_status, status);
        EXPECT_TRUE(answer.m_body == content.sliced(firstByte));
        // For a first byte of 1000 this is "bytes 1000-299999/300000". Answers other than 206 have
        // no such header, not even 416.
        EXPECT_EQ(answer.header("Content-Range"),
                  status == 206 ? QString("bytes %1-299999/300000").arg(firstByte) : "");
    }
}

TEST_P(HttpConnection, failsARequestWhoseWorkThrows)
{
    HttpTestClient client = connect();
    client.sendRaw(client.bytesOf("GET", "/later"));
    ASSERT_TRUE(waitUntil([&] { return !m_unanswered.isNull(); }));

    // Leaves a cookie behind before it throws. The head expected below has no Set-Cookie, so what
    // was half done must be thrown away.
    const auto step = [&] {
        m_unanswered->response()->addCookie({"half", "done"});
        throw std::runtime_error("disk");
    };
    // The exception still reaches the caller after the request has been failed with a 500.
    EXPECT_THROW(m_unanswered->run(step), std::runtime_error);
    // Comes after the 500 and must be ignored, or the length would not be 0.
    m_unanswered->response()->send("late");

    EXPECT_EQ(client.receive().m_head,
              "HTTP/1.1 500 Internal Server Error\r\nConnection: keep-alive\r\nContent-Length: 0\r\n\r\n");
    EXPECT_TRUE(isServed(client));
}

TEST_P(HttpConnection, dropsTheRequestOfAPeerThatHasGone)
{
    HttpTestClient client = connect();
    client.sendRaw(client.bytesOf("GET", "/later"));
    ASSERT_TRUE(waitUntil([&] { return !m_unanswered.isNull(); }));
    // No answer was sent, so only the lost connection can end the context.
    client.socket().abort();
    EXPECT_TRUE(waitUntil([&] { return m_unanswered.isNull(); }));
}

TEST_P(HttpConnection, canBeAbortedInPlaceOfAnAnswer)
{
    m_handle = [this](HttpRequestContext* context) {
        // Kept so that the test can see the context go. The context must outlive abortConnection,
        // as send is still called on it.
        m_unanswered = context;
        context->abortConnection();
        context->response()->send("too late");
    };
    HttpTestClient client = connect();
    EXPECT_EQ(client.get("/").m_status, 0);
    EXPECT_EQ(client.unreadBytes(), "");
    EXPECT_TRUE(waitUntil([&] { return m_unanswered.isNull(); }));
}

TEST_P(HttpConnection, canHandOverARequestBeforeItsBody)
{
    restart({}, HttpServer::Dispatch::AfterHeaders);
    HttpTestClient client = connect();
    const auto begin = [&] {
        // Holds back "lo", so the handler is called while only "hel" of the body can have arrived.
        client.sendRaw(client.bytesOf("POST", "/later", {}, "hello").chopped(2));
        return waitUntil([&] { return !m_unanswered.isNull(); });
    };
    const auto sendBody = [&] { m_unanswered->response()->send(m_unanswered->request()->body()->data()); };

    ASSERT_TRUE(begin());
    EXPECT_TRUE(isNewcomerServed());
    m_unanswered->receiveBody(sendBody);
    // The callback has not run and the data stays null until the body is complete.
    EXPECT_TRUE(m_unanswered->request()->body()->data().isNull());
    client.sendRaw("lo");
    EXPECT_EQ(client.receive().m_body, "hello");

    // What is left of a body that nobody waited for is no request.
    ASSERT_TRUE(waitUntil([&] { return m_unanswered.isNull(); }) && begin());
    // Answers without receiveBody, so there is no data to send although part of the body came in.
    sendBody();
    EXPECT_EQ(client.receive().m_body, "");
    // The late "lo" belongs to the answered POST. The server has to skip it, or it would read a
    // method "loGET".
    client.sendRaw("lo" + client.bytesOf("GET", "/later"));
    // m_unanswered may still point to the POST, so its being set is not enough.
    ASSERT_TRUE(waitUntil(
        [&] { return m_unanswered && m_unanswered->request()->method() == HttpRequestMethod::Get; }));
    // A request without a body must get its callback too.
    m_unanswered->receiveBody([&] { m_unanswered->response()->send("at once"); });
    EXPECT_EQ(client.receive().m_body, "at once");
}

TEST_P(HttpConnection, tellsAClientThatWaitsToSendItsBody)
{
    restart({}, HttpServer::Dispatch::AfterHeaders);
    m_handle = [](HttpRequestContext* context) {
        if (context->request()->path() == "/refused")
            return context->response()->send(HttpResponseStatusCode::Forbidden);
        context->receiveBody([context] { context->response()->send(context->request()->body()->data()); });
    };
    const HttpHeaders waits{{"Expect", "100-Continue"}};
    HttpTestClient client = connect();
    // Cuts off the five bytes of "hello", leaving a head that still announces them.
    const auto headOf = [&](const QString& path) {
        return client.bytesOf("POST", path, waits, "hello").chopped(5);
    };
    client.sendRaw(headOf("/"));
    // The handler's receiveBody brings this about; a refused request below gets no 100.
    EXPECT_EQ(client.receive().m_head, "HTTP/1.1 100 Continue\r\n\r\n");
    client.sendRaw("hello");
    EXPECT_EQ(client.receive().m_body, "hello");

    // Nobody else is told.
    EXPECT_EQ(client.ask("POST", "/", waits, "hello").m_status, 200);
    EXPECT_EQ(client.ask("POST", "/", waits, "").m_status, 200);
    client.sendRaw(headOf("/").replace("HTTP/1.1", "HTTP/1.0"));
    // Gives the server time to handle the head alone. A 100 wrongly sent to an HTTP/1.0 client
    // would then be received before the 200.
    EXPECT_TRUE(isNewcomerServed());
    client.sendRaw("hello");
    EXPECT_EQ(client.receive().m_status, 200);

    client.sendRaw(headOf("/refused"));
    EXPECT_EQ(client.receive().m_status, 403);
    // The client may or may not send the announced body after a refusal, so the connection cannot
    // be used for another request.
    EXPECT_TRUE(client.waitUntilClosed());
}

TEST_P(HttpConnection, findsASessionAgainByItsCookie)
{
    restart({.m_maxSessionCount = 2});
    m_handle = [](HttpRequestContext* context) {
        // Asks for the session twice in one request, which must neither create two nor set two
        // cookies.
        context->session();
        context->response()->send(context->session()->sessionId());
    };
    HttpTestClient client = connect();
    // Returns the given id if its session was found, otherwise the id of a new one.
    const auto sessionFor = [&](const QString& id) {
        return QString(client.get("/", {{"Cookie", "SessionId=" + id}}).m_body);
    };

    const HttpAnswer answer = client.get("/");
    const QString first = answer.m_body;
    EXPECT_EQ(answer.m_head.count("Set-Cookie"), 1);
    EXPECT_EQ(answer.header("Set-Cookie"), "SessionId=" + first + ";Path=/;"
                                               + (GetParam() == HttpTestClient::Tls ? "Secure;" : "")
                                               + "HttpOnly;SameSite=Strict;");

    // Ids are compared with regard to case, so this creates the second session and fills the pool.
    const QString second = sessionFor(first.toUpper());
    EXPECT_NE(second, first);
    // Finding the first session sets no new cookie, but makes the second the one unused for
    // longest.
    EXPECT_EQ(client.get("/", {{"Cookie", "SessionId=" + first}}).cookie("SessionId"), "");

    // A third pushes out the one unused for longest.
    sessionFor("unknown");
    // Has to come before the lookup of the second, which creates a session again and would push
    // out the first, by then the older of the two left.
    EXPECT_EQ(sessionFor(first), first);
    EXPECT_NE(sessionFor(second), second);
}

TEST(HttpSessionPool, dropsASessionAfterHalfAnHour)
{
    http_server_core_impl::HttpSessionPool pool(10);
    const auto session = std::make_shared<HttpSession>();
    pool.registerSession(session);
    // The time is passed in, so nothing has to wait. At exactly 1,800,000 ms, 30 minutes, the
    // session stays; one millisecond more removes it.
    pool.removeIdleSessions(session->lastUseMs() + 1'800'000);
    EXPECT_EQ(pool.findSessionBySessionId(session->sessionId()), session);
    // The last use is read again, as finding the session may have moved it.
    pool.removeIdleSessions(session->lastUseMs() + 1'800'001);
    EXPECT_EQ(pool.findSessionBySessionId(session->sessionId()), nullptr);
}

TEST(HttpListener, isStartedOnceAndEndsTheProcessIfItsPortIsTaken)
{
    HttpServer server;
    {
        LogCapture log;
        // Port 0 lets the system choose a free one, which listenerPort then reports. The second
        // call only logs that there is a listener.
        server.startHttpListener("127.0.0.1", 0);
        server.startHttpListener("127.0.0.1", 0);
        EXPECT_EQ(log.take(),
                  (QStringList{"Starting listening at: 127.0.0.1:" + QString::number(server.listenerPort()),
                               "HttpListener is waiting for incoming connections.",
                               "TcpListener is already exist."}));
    }
    // In this style the child process runs the test again from the top, so its own server holds
    // the port that the second one then asks for. The log capture has ended by then, as the
    // message is looked for on stderr.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(HttpServer().startHttpListener("127.0.0.1", server.listenerPort()),
                testing::ExitedWithCode(1), "Cannot listen at: 127.0.0.1:");
}
