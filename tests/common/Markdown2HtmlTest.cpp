/*
 * Checks the conversion of Markdown to HTML with the GitHub extensions, such as strikethrough,
 * bare links, tables and task lists, and its limits on empty and on exploding input.
 */
#include "common/Markdown2Html.h"

#include "support/Test.h"

TEST(Markdown2Html, speaksTheGitHubDialect)
{
    const std::pair<QString, const char*> cases[] = {
        {"**Grüße** 汉语", "<p><strong>Grüße</strong> 汉语</p>\n"},
        {"a <b>raw</b> tag", "<p>a <b>raw</b> tag</p>\n"},
        {"~~gone~~ _slanted_", "<del>gone</del> <em>slanted</em>"},
        {"https://chat.example/a", R"(<a href="https://chat.example/a">)"},
        {"www.chat.example", R"(<a href="http://www.chat.example">)"},
        {"bob@chat.example", R"(<a href="mailto:bob@chat.example">)"},
        {"a|b\n---|---\n1|2", "<td>2</td>"},
        {"- [x] done", R"(type="checkbox")"},
    };
    for (const auto& [markdown, html] : cases)
        EXPECT_THAT(Markdown2Html::convert(markdown).toStdString(), testing::HasSubstr(html));
}

TEST(Markdown2Html, nothingGivesNothing)
{
    // Null input gives a null result, while blank input gives one that compares equal to the empty
    // string.
    EXPECT_TRUE(Markdown2Html::convert(QString()).isNull());
    EXPECT_EQ(Markdown2Html::convert(QByteArray("\n \n")), "");
}

TEST(Markdown2Html, givesUpBeforeATextExplodes)
{
    // One definition with a long address is used by many short links, and each link repeats the
    // whole address in the output. With 8000 characters, 100 links make 800000 and are converted.
    // 2000 links would make 16 million and give nothing, and the last case would need 4 * 10^12.
    const auto htmlSizeOfLinks = [](int addressLength, int count) {
        const QByteArray definition = "[x]: " + QByteArray(addressLength, 'a') + "\n\n";
        return Markdown2Html::convert(definition + QByteArray("[x] ").repeated(count)).size();
    };
    EXPECT_GT(htmlSizeOfLinks(8'000, 100), 800'000);
    EXPECT_EQ(htmlSizeOfLinks(8'000, 2'000), 0);
    EXPECT_EQ(htmlSizeOfLinks(4'000'000, 1'000'000), 0);
}
