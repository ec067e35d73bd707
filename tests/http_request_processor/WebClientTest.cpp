#include "common/files/FileUtil.h"
#include "support/http/HttpTestClient.h"
#include "support/server/ServerFixture.h"

#include <QDir>

using WebClient = ServerFixture;

TEST_F(WebClient, comesFromTheArchiveInTheProgram)
{
    HttpTestClient browser(port());
    const HttpAnswer page = browser.get("/");
    EXPECT_EQ(page.m_status, 200);
    EXPECT_TRUE(page.m_body.contains("<html"));
    EXPECT_EQ(page.header("Content-Type"), "text/html");
    EXPECT_EQ(browser.ask("POST", "/index.html?x=1").m_body, page.m_body);
    EXPECT_TRUE(browser.get("/favicon.ico").m_body.startsWith(hex("0000 0100")));

    const HttpAnswer missing = browser.get("/static/none.js");
    EXPECT_EQ(missing.m_status, 404);
    EXPECT_EQ(missing.m_body, "Resource not found: /static/none.js");
}

TEST_F(WebClient, comesFromItsDirectoryAndNowhereElse)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkpath("www/folder.html") && QDir(folder.path()).mkpath("www2"));
    for (const char* name : {"www/index.html", "www/app.js", "www/a.ico", "www/notes.txt", "www/index.HTML",
                             "www2/near.html", "secret.html"})
        ASSERT_TRUE(FileUtil::writeAll(folder.filePath(name), name));
    ASSERT_TRUE(FileUtil::writeAll(folder.filePath("www/empty.css"), ""));
    config().m_webRootDir = folder.filePath("www");
    restart();
    HttpTestClient browser(port());

    const struct
    {
        const char* path;
        const char* content;
        const char* type;
    } served[] = {{"/", "www/index.html", "text/html"},
                  {"/folder.html/..//app.js", "www/app.js", "text/javascript"},
                  {"/empty.css", "", "text/css"},
                  {"/a.ico", "www/a.ico", "image/x-icon"}};
    for (const auto& [path, content, type] : served) {
        const HttpAnswer answer = browser.get(path);
        EXPECT_EQ(answer.m_status, 200) << path;
        EXPECT_EQ(answer.m_body, content) << path;
        EXPECT_EQ(answer.header("Content-Type"), type) << path;
    }

    for (const QString& path :
         QStringList{"/../secret.html", "../secret.html", "/%2e%2e/secret.html", "/../www2/near.html",
                     "2/near.html", folder.filePath("secret.html"), "/folder.html", "/notes.txt",
                     "/index.HTML", QString("/notes.txt") + QChar(0) + ".html", "/favicon.ico"})
        EXPECT_EQ(browser.get(path).m_status, 404) << path.toStdString();

    EXPECT_EQ(browser.get("/<b>.html").m_body, "<html>\r\n<body>\r\nResource not found: /&lt;b&gt;.html<br/>"
                                                   + folder.filePath("www/&lt;b&gt;.html")
                                                   + "\r\n</body>\r\n</html>\r\n");
}
