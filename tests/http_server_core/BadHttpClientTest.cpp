/*
 * Plays clients that send broken, unfinished or oversized requests, or never read their answers,
 * and checks that the server neither hangs nor hoards. The cases write raw bytes through
 * HttpTestClient, then look at the answer, the closing of the connection, the log or the files
 * left in the spool folder. A case that needs other limits calls restart before it connects. A
 * request for /later stays open in m_unanswered until the test answers it or the server destroys
 * it, while a handler put into m_handle, such as Download, answers by itself.
 */
#include "ServedTest.h"
#include "SpoolFolder.h"

#include <QTemporaryFile>

WITH_AND_WITHOUT_TLS(BadHttpClient);

namespace {

// Far more than the network's buffers hold.
constexpr qint64 HugeSize = 1 << 30;

// Answers with a huge file of zeros.
class Download
{
public:
    // Resizing gives the file its length without writing a gigabyte of zeros.
    Download() { EXPECT_TRUE(m_stored.open() && m_stored.resize(HugeSize)); }

    void operator()(HttpRequestContext* context)
    {
        // The response takes ownership of the file it sends, so a request gets a QFile of its own
        // on the stored name.
        auto file = std::make_unique<QFile>(m_stored.fileName());
        ASSERT_TRUE(file->open(QIODevice::ReadOnly));
        // Has to be taken before the move, which leaves the unique_ptr empty.
        m_served = file.get();
        context->response()->send(std::move(file));
    }

    // Reading stops before the request goes out, or the client could start to drain the answer.
    // Returns true once the handler has opened the file.
    bool begin(HttpTestClient& client)
    {
        client.stopReading();
        client.sendRaw(client.bytesOf("GET", "/huge"));
        return waitUntil([&] { return !m_served.isNull(); });
    }

    QTemporaryFile m_stored;
    // Turns null when the server destroys the file, which is how the tests see that an answer has
    // ended or been given up.
    QPointer<QFile> m_served;
};

} // namespace

TEST_P(BadHttpClient, getsNoAnswerToAMalformedRequest)
{
    HttpTestClient client = connect();
    // The second request line lacks its HTTP version. The good request sent in the same write must
    // still be answered before the connection closes.
    client.sendRaw(client.bytesOf("POST", "/echo", {}, "fine") + "GET /echo\r\n\r\n");
    EXPECT_EQ(client.receive().m_body, "fine");
    EXPECT_TRUE(client.waitUntilClosed());
    EXPECT_EQ(client.unreadBytes(), "");
    EXPECT_EQ(m_log.take(QtWarningMsg), QStringList{"HttpRequestStreamReader error occurred."});
}

TEST_P(BadHttpClient, cannotPlantARequestInABody)
{
    HttpTestClient client = connect();
    // If the body were parsed as a request, a second answer or a context in m_unanswered would
    // give it away.
    EXPECT_EQ(client.ask("GET", "/echo", {}, client.bytesOf("GET", "/planted")).header("Connection"),
              "close");
    EXPECT_TRUE(client.waitUntilClosed());
    EXPECT_EQ(client.unreadBytes(), "");
    EXPECT_FALSE(m_unanswered);
}

TEST_P(BadHttpClient, isDroppedWhenItFallsSilentButNotWhileTheServerWorks)
{
    restart({.m_stallTimeoutMs = 1000});
    const SpoolFolder spool;
    HttpTestClient waiting = connect();
    waiting.sendRaw(waiting.bytesOf("GET", "/later"));
    ASSERT_TRUE(waitUntil([&] { return !m_unanswered.isNull(); }));

    const QByteArray form = waiting.bytesOf("POST", "/", {{"Content-Type", HttpTestClient::FormContentType}},
                                            HttpTestClient::formOf({{{}, "one"}, {{}, "two"}}));
    // One client stops within the request line, the other five bytes before the end of its form.
    // They are dropped one after the other, so the waiting client sits through both time-outs and
    // must still get its answer.
    for (const QByteArray& half : {QByteArray("GET / HT"), form.chopped(5)}) {
        HttpTestClient silent = connect();
        silent.sendRaw(half);
        EXPECT_TRUE(silent.waitUntilClosed());
    }
    EXPECT_EQ(spool.fileCount(), 0);

    m_unanswered->response()->send("at last");
    EXPECT_EQ(waiting.receive().m_body, "at last");

    // A client that has sent nothing yet falls under the idle time-out instead.
    restart({.m_idleTimeoutMs = 100});
    EXPECT_TRUE(connect().waitUntilClosed());
}

TEST_P(BadHttpClient, storesNothingOfABodyThatIsRefused)
{
    restart({}, HttpServer::Dispatch::AfterHeaders);
    const SpoolFolder spool;
    const QByteArray file(8 << 20, 'x');
    const QByteArray form = HttpTestClient::formOf({{{}, file}});
    int requestCount = 0;
    m_handle = [&](HttpRequestContext* context) {
        ++requestCount;
        context->response()->send(HttpResponseStatusCode::Unauthorized, "Who are you?");
    };

    // He gets his answer at once, and also if he reads nothing before he has sent all.
    HttpTestClient client = connect();
    const QByteArray request =
        client.bytesOf("POST", "/", {{"Content-Type", HttpTestClient::FormContentType}}, form);
    // Only half of the 8 MiB form is sent, so the answer cannot depend on the whole body having
    // arrived.
    client.sendRaw(request.first(request.size() / 2));
    EXPECT_EQ(client.receive().m_body, "Who are you?");
    client.stopReading();
    // The server has to read past the rest of the refused body to find the second request, or
    // requestCount would stay at 1.
    client.sendRaw(request.sliced(request.size() / 2) + request);
    EXPECT_TRUE(waitUntil([&] { return client.socket().bytesToWrite() == 0 && requestCount == 2; }));
    EXPECT_EQ(client.receive().m_status, 401);
    EXPECT_EQ(client.get("/").m_status, 401);
    EXPECT_EQ(spool.fileCount(), 0);

    // Nobody knows where this one ends.
    HttpTestClient chunked = connect();
    // A chunked body has no length in its head, and the plain form sent here is not in chunks. The
    // server can still answer, but cannot find a next request and has to close.
    chunked.stopReading();
    chunked.sendRaw(chunked.bytesOf("POST", "/", {{"Transfer-Encoding", "chunked"}}) + form);
    EXPECT_TRUE(waitUntil([&] { return chunked.socket().bytesToWrite() == 0; }));
    EXPECT_EQ(chunked.receive().m_body, "Who are you?");
    EXPECT_TRUE(chunked.waitUntilClosed());
}

TEST_P(BadHttpClient, isToldThatTheDiskHasNoSpaceForHim)
{
    HttpTestClient client = connect();
    // Announces 1 << 60 bytes but sends a tiny form. The rest never comes, so the 500 must follow
    // from the announced length, before a handler sees the request.
    const HttpHeaders headers{{"Content-Type", HttpTestClient::FormContentType},
                              {"Content-Length", QString::number(1LL << 60)}};
    EXPECT_EQ(client.ask("POST", "/", headers, HttpTestClient::formOf({{{}, "x"}})).m_status, 500);
    EXPECT_FALSE(m_unanswered);
}

TEST_P(BadHttpClient, neitherFillsTheMemoryWithBodiesNorKeepsOthersFromSendingTheirs)
{
    restart({.m_maxSizeInMemory = 4 << 20});
    const SpoolFolder spool;
    const QByteArray body((1 << 20) + (64 << 10), 'x');
    HttpTestClient hog = connect();
    hog.sendRaw(hog.bytesOf("POST", "/later", {}, body));
    ASSERT_TRUE(waitUntil([&] { return !m_unanswered.isNull(); }));
    EXPECT_EQ(spool.fileCount(), 0);

    // There is no room left for this one.
    HttpTestClient slow = connect();
    const QByteArray request = slow.bytesOf("POST", "/echo", {}, body);
    slow.sendRaw(request);
    // Compared within EXPECT_TRUE so that a failure does not print both megabyte bodies.
    EXPECT_TRUE(slow.receive().m_body == body);
    EXPECT_TRUE(isServed(slow));
    EXPECT_EQ(spool.fileCount(), 0);

    // Once the hog's request is gone its memory must be free again: the same body, now one byte
    // short, is held without a file and does not keep a newcomer waiting.
    hog.socket().abort();
    ASSERT_TRUE(waitUntil([&] { return m_unanswered.isNull(); }));
    slow.sendRaw(request.chopped(1));
    EXPECT_TRUE(isNewcomerServed());
    EXPECT_EQ(spool.fileCount(), 0);
}

TEST_P(BadHttpClient, isNotReadWhileItsRequestWaits)
{
    HttpTestClient client = connect();
    // A request takes at least 23 bytes, so this is more than 4.6 MB, far above the 256 KiB
    // allowed below.
    client.sendRaw(client.bytesOf("GET", "/later").repeated(200'000));
    ASSERT_TRUE(waitUntil([&] { return !m_unanswered.isNull(); }));
    // Serving newcomers gives the server several chances to read more from the waiting client, if
    // it were going to.
    for (int turn = 0; turn < 5; ++turn)
        EXPECT_TRUE(isNewcomerServed());
    EXPECT_LT(m_unanswered->request()->tcpSocket()->bytesAvailable(), 256 << 10);
}

TEST_P(BadHttpClient, thatNeverReadsHoldsLittleAndNotForEver)
{
    restart({.m_unreadAnswerTimeoutMs = 1000});
    Download download;
    m_handle = std::ref(download);
    HttpTestClient client = connect();
    ASSERT_TRUE(download.begin(client));

    qint64 bytesRead = 0;
    EXPECT_TRUE(waitUntil([&] {
        // The position is lost with the file, so the last one seen is kept. Reading 32 MiB of the
        // 1 GiB would already be too much.
        bytesRead = download.m_served ? download.m_served->pos() : bytesRead;
        return download.m_served.isNull();
    }));
    EXPECT_LT(bytesRead, 32 << 20);
}

TEST_P(BadHttpClient, mayPauseADownloadForLongerThanARequest)
{
    restart({.m_stallTimeoutMs = 200});
    Download download;
    m_handle = std::ref(download);
    HttpTestClient paused = connect();
    ASSERT_TRUE(download.begin(paused));

    // Serves as a clock: when this client is dropped, the 200 ms have passed for the paused
    // download too, which began earlier.
    HttpTestClient silent = connect();
    silent.sendRaw("GET / HT");
    EXPECT_TRUE(silent.waitUntilClosed());
    EXPECT_TRUE(download.m_served);
}

TEST_P(BadHttpClient, thatHangsUpInMidAnswerLeavesNothingBehind)
{
    Download download;
    m_handle = std::ref(download);
    HttpTestClient client = connect();
    ASSERT_TRUE(download.begin(client));
    EXPECT_TRUE(isNewcomerServed());

    // The file is far from sent, so only the hang-up can make the server let go of it.
    client.socket().abort();
    EXPECT_TRUE(waitUntil([&] { return download.m_served.isNull(); }));
}

TEST_P(BadHttpClient, neverTakesTheNextAnswerForTheRestOfAFileCutShort)
{
    Download download;
    m_handle = std::ref(download);
    HttpTestClient client = connect();
    ASSERT_TRUE(download.begin(client));
    // Waits behind the download. Were it answered after the file is cut short, the client would
    // count that answer towards the length promised for the file.
    client.sendRaw(client.bytesOf("GET", "/echo"));

    ASSERT_TRUE(download.m_stored.resize(0));
    EXPECT_TRUE(client.waitUntilClosed());
    EXPECT_EQ(client.unreadBytes().count("HTTP/1.1"), 1);
    EXPECT_TRUE(m_log.contains("HttpResponseStreamWriter error occured."));
}
