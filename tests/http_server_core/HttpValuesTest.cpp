#include "http_server_core/HttpRequest.h"
#include "http_server_core/HttpResponse.h"
#include "support/LogCapture.h"
#include "support/Test.h"

namespace {

HttpRequest requestOf(const QString& target, const HttpHeaders& headers = {})
{
    return HttpRequest(nullptr, HttpRequestMethod::Get, target, headers, std::make_shared<SpoolMemory>(0));
}

} // namespace

TEST(HttpCookie, writesItsAttributesInAFixedOrder)
{
    HttpCookie cookie("a", "1");
    EXPECT_EQ(cookie.toString(), "a=1;");
    cookie.setSameSite("Strict");
    cookie.setHttpOnly(true);
    cookie.setSecure(true);
    cookie.setMaxAge(-1);
    cookie.setDomain("chat.example");
    cookie.setExpires(QDateTime({2030, 1, 2}, {15, 4, 5}, Qt::UTC));
    cookie.setPath("/");
    EXPECT_EQ(cookie.toString(), "a=1;Path=/;Expires=Wed, 02 Jan 2030 15:04:05 GMT;Domain=chat.example;"
                                 "Max-Age=-1;Secure;HttpOnly;SameSite=Strict;");
    EXPECT_EQ(HttpCookie().toString(), "");
}

TEST(HttpHeaders, replaceOrKeepHeadersOfTheSameNameInAnyCase)
{
    HttpHeaders headers{{"Content-Type", "a/b"}, {"Set-Cookie", "1"}};
    headers.appendWithoutRewrite("Set-Cookie", "2");
    headers.append("content-type", "text/plain");
    EXPECT_EQ(headers.toByteArray(), "Set-Cookie: 1\r\nSet-Cookie: 2\r\ncontent-type: text/plain\r\n");
    EXPECT_EQ(headers.headerValue("set-cookie"), "1");
    EXPECT_TRUE(headers.headerValue("Set").isNull());
}

TEST(HttpHeaders, letNoTextAddALine)
{
    const HttpHeaders headers{{"A\nB", QString("ä\r\nSet-Cookie: x") + QChar(0)}};
    EXPECT_EQ(headers.toByteArray(), "A B: ä  Set-Cookie: x \r\n");
}

TEST(HttpHeaders, skipBadLinesOfABlock)
{
    LogCapture log;
    EXPECT_EQ(HttpHeaders::fromByteArray("A: 1\r\nbad\r\n\r\nB:  2 \r\na: 3").toByteArray(),
              "B: 2\r\na: 3\r\n");
    EXPECT_EQ(log.take(), QStringList{"Wrong http header line: \"bad\""});
}

TEST(HttpHeaders, findTheBoundaryOfAForm)
{
    const std::pair<const char*, const char*> cases[] = {
        {"multipart/form-data; boundary=abc", "abc"},
        {"MULTIPART/Form-Data;boundary=abc", "abc"},
        {"multipart/form-data; boundary=\"a=c\"", "a=c"},
        {"multipart/form-data; boundary=", ""},
        {"multipart/form-data; charset=utf-8; boundary=abc", "abc"},
        {"multipart/form-data; BOUNDARY = abc ; charset=UTF-8", "abc"},
        {"multipart/form-data; x=\"; boundary=no\"; boundary=\"a;c\"; charset=UTF-8", "a;c"},
        {"multipart/form-data; charset=UTF-8", nullptr},
        {"multipart/form-data", nullptr},
        {"multipart/form-data ; boundary=abc", nullptr},
        {"multipart/mixed; boundary=abc", nullptr},
    };
    for (const auto& [type, boundary] : cases) {
        const HttpHeaders headers{{"Content-Type", type}};
        EXPECT_EQ(headers.isMultipart(), boundary != nullptr) << type;
        EXPECT_EQ(headers.multipartBoundary(), boundary) << type;
    }
}

TEST(HttpRequest, takesItsTargetApart)
{
    const HttpRequest request = requestOf("/a%20b?x=1&x=2&y&=z&n=+a%2Bb+&e=&big=2147483648?q=1");
    EXPECT_EQ(request.path(), "/a%20b");
    EXPECT_EQ(request.query().toString(), "HttpRequestParams[x=1, x=2, =z, n=a+b, e=, big=2147483648]");
    EXPECT_EQ(request.query().toQueryItems().value(1), std::pair(QString("x"), QString("2")));
    EXPECT_EQ(request.query().value("e", "default"), "");
    EXPECT_EQ(request.query().value("X", "default"), "default");

    qint32 small = 7;
    qint64 large = 7;
    EXPECT_FALSE(request.query().value("big", &small));
    EXPECT_FALSE(request.query().value("n", &large));
    EXPECT_EQ(small + large, 14);
    EXPECT_TRUE(request.query().value("big", &large));
    EXPECT_EQ(large, 2147483648);
}

TEST(HttpRequest, readsTheCookiesOfTheFirstHeader)
{
    const HttpRequest request =
        requestOf("/", {{"Cookie", "a=1; b = 2 ;; c; t=abc==; a=3"}, {"Cookie", "d=4"}});
    EXPECT_EQ(request.cookies().toString(), "HttpCookieList[a=1;, b=2;, a=3;]");
    EXPECT_EQ(request.cookie("a").value(), "1");
    EXPECT_TRUE(request.cookie("A").isNull());
}

TEST(HttpRequest, readsANumberOutOfItsPath)
{
    const std::pair<const char*, qint64> cases[] = {
        {"/api/v1/rooms/42/messages", 42},
        {"/api//v1/rooms/42?x=1", 42},
        {"/api/v1/rooms/abc", -1},
        {"/api/v1/rooms", -1},
        {"/api/v1/rooms/9223372036854775808", -1},
    };
    for (const auto& [path, expected] : cases) {
        qint64 number = -1;
        EXPECT_EQ(requestOf(path).requestPathSegmentAsInt64(3, &number), expected != -1) << path;
        EXPECT_EQ(number, expected) << path;
    }
}

TEST(HttpRequest, takesTheClientsAddressFromAProxy)
{
    EXPECT_EQ(requestOf("/", {{"X-Forwarded-For", "1.2.3.4"}, {"x-real-ip", "10.0.0.7"}}).clientIP(),
              "10.0.0.7");
    EXPECT_EQ(requestOf("/", {{"X-Forwarded-For", "1.2.3.4 , 5.6.7.8"}}).clientIP(), "1.2.3.4");
    EXPECT_EQ(requestOf("/", {{"X-Forwarded-For", "1.2.3.4"}, {"X-Client-IP", "nobody"}}).clientIP(), "");
}

TEST(HttpRequestMethod, takesAnImpossibleValueForTheDefaultOne)
{
    LogCapture log;
    EXPECT_EQ(HttpRequestMethod(HttpRequestMethod::Value(99)).name(), "GET");
    EXPECT_EQ(log.take(), QStringList{"Unhandled case: \"99\""});
}

TEST(HttpRequest, keepsCredentialsOutOfItsLogText)
{
    EXPECT_EQ(
        requestOf("/p?a=1", {{"Authorization", "Bearer secret"}, {"Cookie", "s=secret"}}).toString(),
        "HttpRequest[m_tcpSocket=0, m_method=GET, m_path=/p, m_originalUrl=/p?a=1, m_headers=HttpHeaders["
        "HttpHeader[Authorization: ***], HttpHeader[Cookie: ***]], m_query=HttpRequestParams[a=1], "
        "m_cookies=HttpCookieList[s=***;], m_body=]");
}

TEST(HttpResponse, namesItsStatus)
{
    const std::pair<int, const char*> cases[] = {{200, "HTTP/1.1 200 OK"},
                                                 {416, "HTTP/1.1 416 Requested range not satisfiable"},
                                                 {418, "HTTP/1.1 418 Client-Error"},
                                                 {599, "HTTP/1.1 599 Server-Error"}};
    for (const auto& [code, line] : cases) {
        HttpResponse response;
        response.setStatusCode(HttpResponseStatusCode::Value(code));
        EXPECT_EQ(response.statusLine(), line);
    }
}

TEST(HttpResponse, isSentOnceAndChangesNoMore)
{
    int count = 0;
    HttpResponse response([&] { ++count; });
    response.send(std::unique_ptr<QFile>());
    EXPECT_EQ(count, 0);
    response.redirect("/there", HttpResponseStatusCode::Ok);
    response.setContentType("text/plain");
    response.send(HttpResponseStatusCode::NotFound, "late");
    EXPECT_EQ(count, 1);
    EXPECT_EQ(
        response.toString(),
        "HttpResponse[m_statusCode=HttpResponseStatusCode[m_value=303 (SeeOther)], m_headers=HttpHeaders["
        "HttpHeader[Connection: keep-alive], HttpHeader[Location: /there]], m_body=nullptr]");
}
