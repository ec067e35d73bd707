#include "SpoolFolder.h"
#include "http_server_core/impl/HttpRequestStreamReader.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <source_location>

using namespace http_server_core_impl;

namespace {

const QByteArray FormHead = "POST / HTTP/1.1\r\nContent-Type: multipart/form-data; boundary=XyZ\r\n";
const QByteArray Form = FormHead + "\r\n";

// "METHOD target", the values of the headers called X-A, the body, and each part as <parameters|data>.
QString summaryOf(const HttpRequest& request)
{
    QString text = request.method().name() + " " + request.originalUrl().left(20);
    for (const HttpHeader& header : request.headers().all())
        text += header.hasName("X-A") ? " [" + header.value() + "]" : "";
    if (!request.body()->data().isEmpty())
        text += " " + request.body()->data();
    for (const auto& part : request.body()->parts()) {
        QStringList params;
        for (const HttpRequestParam& param : part->params())
            params += param.name() + "=" + param.value();
        text += " <" + params.join(",") + "|" + part->m_data.readAll() + ">";
    }
    return text;
}

Progress readOn(HttpRequestStreamReader& reader, std::unique_ptr<HttpRequest>* request)
{
    if (!*request) {
        if (const Progress progress = reader.readHead(); progress != Progress::Complete)
            return progress;
        *request = reader.takeRequest();
    }
    for (;;) {
        if (const Progress progress = reader.readBody(); progress != Progress::Paused)
            return progress;
    }
}

// The summaries of the requests, then "refused", "last" if no further one may be read, or "waits".
QStringList outcomeOf(const QByteArrayList& pieces, const HttpLimits& limits = {})
{
    HttpRequestStreamReader reader(nullptr, limits, std::make_shared<SpoolMemory>(limits.m_maxSizeInMemory));
    std::unique_ptr<HttpRequest> request;
    QStringList outcome;
    for (const QByteArray& piece : pieces) {
        reader.append(piece);
        for (Progress progress; (progress = readOn(reader, &request)) != Progress::Incomplete;) {
            if (progress == Progress::Failed)
                return outcome << "refused";
            outcome += summaryOf(*std::exchange(request, nullptr));
            if (!reader.isEndOfRequestCertain())
                return outcome << "last";
        }
    }
    return reader.isBetweenRequests() ? outcome : outcome << "waits";
}

// However the network cuts the bytes.
void expectRead(const QByteArray& bytes, const QStringList& expected,
                std::source_location at = std::source_location::current())
{
    const testing::ScopedTrace trace(at.file_name(), int(at.line()), "");
    const qsizetype step = 1 + bytes.size() / 1000 * 50;
    QByteArrayList crumbs;
    for (qsizetype cut = 0; cut < bytes.size(); cut += step) {
        ASSERT_EQ(outcomeOf({bytes.first(cut), bytes.sliced(cut)}), expected) << "cut at " << cut;
        crumbs += bytes.mid(cut, step);
    }
    EXPECT_EQ(outcomeOf(crumbs), expected);
}

QByteArray formOfParts(int count, const QByteArray& part = "\r\nx")
{
    return Form + ("--XyZ\r\n" + part + "\r\n").repeated(count) + "--XyZ--\r\n";
}

} // namespace

TEST(RequestReader, readsRequestsOneAfterAnother)
{
    expectRead("get /a?b=1 ANY\r\nX-A:1\r\nx-a: \t b:c \r\nX-A:\r\n\r\n", {"GET /a?b=1 [1] [b:c ] []"});
    expectRead("POST / HTTP/1.1\r\nContent-Length: 5\r\n\r\nhelloDELETE /2 HTTP/1.1\r\n\r\nGET",
               {"POST / hello", "DELETE /2", "waits"});
    expectRead("GET / HTTP/1.1\r\nContent-Length: 0\r\nContent-Type: a/b\r\n\r\n", {"GET /"});
    expectRead("DELETE /1 HTTP/1.1\r\nContent-Type: application/json\r\n\r\nGET /2 HTTP/1.1\r\n\r\n",
               {"DELETE /1", "GET /2"});
    expectRead("PUT / HTTP/1.1\r\nContent-Length: 209715200\r\n\r\nhello", {"waits"});
}

TEST(RequestReader, refusesWhatIsMalformed)
{
    expectRead("PROPFIND / HTTP/1.1\r\n", {"refused"});
    expectRead("GET  / HTTP/1.1\r\n", {"refused"});
    expectRead("GET /\r\n", {"refused"});
    expectRead("GET / HTTP/1.1\r\nno colon\r\n", {"refused"});
    expectRead("GET / HTTP/1.1\r\nA:\n", {"refused"});
    expectRead("GET / HTTP/1.1\r\nA: 1\r\n\n", {"refused"});
    expectRead("POST / HTTP/1.1\r\nContent-Length: 1\r\n\r\nx\r\n", {"POST / x", "refused"});
    expectRead("POST / HTTP/1.1\r\nContent-Type: a/b\r\nTransfer-Encoding: chunked\r\n\r\n", {"refused"});
    expectRead("POST / HTTP/1.1\r\nContent-Length: 209715201\r\n\r\n", {"refused"});
    expectRead("POST / HTTP/1.1\r\nContent-Length: -5\r\n\r\n", {"refused"});
}

TEST(RequestReader, limitsTheRequestLineAndTheHeaders)
{
    const auto line = [](int size) { return "GET /" + QByteArray(size - 16, 'a') + " HTTP/1.1\r\n\r\n"; };
    const auto block = [](int size) {
        return "GET / HTTP/1.1\r\nA: 1\r\nB: " + QByteArray(size - 13, 'b') + "\r\n\r\n";
    };
    expectRead(line(32'768), {"GET /aaaaaaaaaaaaaaaaaaa"});
    expectRead(line(32'769), {"refused"});
    expectRead(block(32'768), {"GET /"});
    expectRead(block(32'769), {"refused"});
    expectRead(QByteArray(32'769, 'G'), {"refused"});
    expectRead(Form + QByteArray(32'769, '-'), {"refused"});
    expectRead(Form + "--XyZ\r\n" + QByteArray(32'769, 'A'), {"refused"});
}

TEST(RequestReader, readsNothingThatMayHaveBeenPlantedInABody)
{
    const QByteArray planted = "GET /planted HTTP/1.1\r\n\r\n";
    expectRead("GET / HTTP/1.1\r\nContent-Length: 25\r\n\r\n" + planted, {"GET /", "last"});
    for (const char* headers :
         {"Transfer-Encoding: chunked", "Content-Length: 0\r\n Transfer-Encoding : chunked",
          "Content-Length: 0\r\nContent-Length: 25", "Content-Length: 25x", "Content-Length : 25",
          "Content-Length: -1", "Content-Length: +0", "Content-Length: 025\nA: 1\r\nContent-Length: 0",
          "A: 1\rContent-Length: 25"}) {
        SCOPED_TRACE(headers);
        const QByteArray request = "POST / HTTP/1.1\r\n" + QByteArray(headers) + "\r\n\r\n" + planted;
        const QStringList outcome = outcomeOf({request});
        EXPECT_THAT(outcome, testing::ElementsAre(testing::_, "last"));
        expectRead(request, outcome);
    }
    const QByteArray body = "\r\n--XyZ\r\n\r\nx\r\n--XyZ--\r\n";
    expectRead(FormHead + "Content-Length: 46\r\n" + body + planted, {"POST / <|x>", "last"});
    expectRead(FormHead + "Content-Length: 21\r\n" + body + planted, {"POST / <|x>", "GET /planted"});
}

TEST(RequestReader, findsTheNextRequestBehindABodyThatNobodyWants)
{
    const QByteArray next = "GET /next HTTP/1.1\r\n\r\n";
    const QByteArray body = "--XyZ\r\n\r\nGET /planted HTTP/1.1\r\n\r\n\r\n--XyZ--\r\n";
    const QByteArray length = "Content-Length: " + QByteArray::number(body.size()) + "\r\n";
    const std::pair<QByteArray, bool> cases[] = {
        {"POST / HTTP/1.1\r\n" + length, true},
        {FormHead + length, true},
        {FormHead, false},
        {FormHead + length + "Expect: 100-continue\r\n", false}, // he may send it or not
        {FormHead + length + "Transfer-Encoding: chunked\r\n", false},
    };
    for (const auto& [head, isFound] : cases) {
        SCOPED_TRACE(head.toStdString());
        const QByteArray bytes = head + "\r\n" + body + next;
        for (qsizetype cut = head.size() + 2; cut < bytes.size() - next.size(); ++cut) {
            HttpRequestStreamReader reader(nullptr, {}, std::make_shared<SpoolMemory>(1 << 20));
            reader.append(bytes.first(cut));
            ASSERT_EQ(reader.readHead(), Progress::Complete);
            const std::unique_ptr<HttpRequest> unwanted = reader.takeRequest();
            ASSERT_EQ(reader.readBody(), Progress::Incomplete);

            EXPECT_EQ(reader.isEndOfRequestCertain(), isFound);
            EXPECT_EQ(reader.discardBody(), Progress::Incomplete);
            reader.append(bytes.sliced(cut));
            ASSERT_EQ(reader.discardBody(), isFound ? Progress::Complete : Progress::Incomplete);
            if (isFound) {
                ASSERT_EQ(reader.readHead(), Progress::Complete);
                EXPECT_EQ(reader.takeRequest()->path(), "/next");
            }
        }
    }
}

TEST(RequestReader, readsTheParts)
{
    expectRead(
        Form
            + "--XyZ\r\nContent-Disposition: form-data; name=\"f\"; filename = \"a.txt\"; x=a=b\r\n\r\nhello"
              "\r\n--XyZ\r\n\r\n\r\n--XyZ--\r\nGET /next HTTP/1.1\r\n\r\n",
        {"POST / <name=f,filename=a.txt|hello> <|>", "GET /next"});
    const QByteArray nearMisses =
        "\r\r\n\r\n-\r\n--Xy\r\n--XyZ \r\n--XyZ-\r\n--XyZ--x\r\n--XyZ\r\r\n--XyZ--\r";
    expectRead(formOfParts(1, "\r\n" + nearMisses), {"POST / <|" + nearMisses + ">"});
    expectRead(formOfParts(1).replace("=XyZ", "=\"XyZ\""), {"POST / <|x>"});
    expectRead(FormHead + "Content-Length: 0\r\n\r\n", {"POST /"});
    expectRead(formOfParts(1).chopped(2), {"waits"});
    expectRead(FormHead + "Content-Length: 19\r\n\r\n--XyZ\r\n\r\nx\r\n--XyZ--", {"POST / <|x>"});
}

TEST(RequestReader, refusesAMalformedForm)
{
    expectRead(Form + "preamble\r\n--XyZ\r\n", {"refused"});
    expectRead(Form + "--XyZ--\r\n", {"refused"});
    expectRead(Form + "--XyZ\r\nno colon\r\n", {"refused"});
}

TEST(RequestReader, limitsWhatAFormTakes)
{
    const SpoolFolder spool;
    const LogCapture log;
    EXPECT_NE(outcomeOf({formOfParts(1'000)}), QStringList{"refused"});
    EXPECT_EQ(outcomeOf({formOfParts(1'001)}), QStringList{"refused"});
    EXPECT_EQ(outcomeOf({formOfParts(20, QByteArray("a:\r\n").repeated(1'000) + "\r\n")},
                        {.m_maxSizeInMemory = 1 << 20}),
              QStringList{"refused"});
    EXPECT_EQ(spool.fileCount(), 0);
}

// A file for each small part would hold up everybody, and so would a thousand parts in one turn.
TEST(RequestReader, takesAFormOfManySmallPartsWithoutFilesAndInTurns)
{
    const SpoolFolder spool;
    HttpRequestStreamReader reader(nullptr, {}, std::make_shared<SpoolMemory>(1 << 20));
    reader.append(formOfParts(1'000));
    ASSERT_EQ(reader.readHead(), Progress::Complete);
    const std::unique_ptr<HttpRequest> request = reader.takeRequest();
    int turnCount = 1;
    while (reader.readBody() == Progress::Paused)
        ++turnCount;
    EXPECT_EQ(request->body()->parts().size(), 1'000);
    EXPECT_GE(turnCount, 20);
    EXPECT_EQ(spool.fileCount(), 0);

    // Whoever needs a file gets one.
    QFile file(request->body()->parts().last()->m_data.path());
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "x");
}

TEST(RequestReader, keepsALargePartOnDiskWithoutADescriptorWhileAnybodyHoldsIt)
{
    const SpoolFolder spool;
    const auto descriptorCount = [] { return QDir("/proc/self/fd").count(); };
    const auto descriptorsBefore = descriptorCount();
    const QByteArray data(100'000, 'x');
    HttpRequestStreamReader reader(nullptr, {}, std::make_shared<SpoolMemory>(0));
    reader.append(formOfParts(15, "\r\n" + data));
    std::unique_ptr<HttpRequest> request;
    ASSERT_EQ(readOn(reader, &request), Progress::Complete);
    EXPECT_EQ(spool.fileCount(), 15);
    EXPECT_EQ(descriptorCount(), descriptorsBefore);

    std::shared_ptr<HttpPart> part = std::exchange(request, nullptr)->body()->parts().last();
    EXPECT_EQ(spool.fileCount(), 1);
    EXPECT_TRUE(part->m_data.readAll() == data);
    EXPECT_EQ(descriptorCount(), descriptorsBefore);
    part.reset();
    EXPECT_EQ(spool.fileCount(), 0);
}

TEST(SpooledBytes, cannotBeFinishedWithoutTheirFolder)
{
    const SpoolFolder spool;
    SpooledBytes bytes(std::make_shared<SpoolMemory>(0));
    ASSERT_TRUE(bytes.append(QByteArray(100'000, 'x')));
    ASSERT_TRUE(QDir(QDir::tempPath()).removeRecursively());
    EXPECT_FALSE(bytes.finish());
}
