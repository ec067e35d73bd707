/*
 * Checks the text helpers: class names from signatures, trimming, hashing, line and camel case
 * splitting, HTML to plain text, and edit distances. Many cases fix behaviour at the edges, such
 * as a null result instead of an empty one, or an output left alone on failure. The HTML scanner
 * is also compared with a plain reference made of two regular expressions.
 */
#include "common/StringUtil.h"

#include "support/LogCapture.h"
#include "support/Test.h"

#include <QRandomGenerator>
#include <QRegularExpression>

using namespace StringUtil;

TEST(StringUtil, takesClassNamesFromSignatures)
{
    // Without a namespace the return type stays in front of the class name; with one, just the
    // part between the last two double colons is kept.
    EXPECT_EQ(shortClassNameFromFullMethodName("QString HostPort::toString() const"), "QString HostPort");
    EXPECT_EQ(shortClassNameFromFullMethodName("virtual QString ns::Reply::toString() const"), "Reply");
    EXPECT_EQ(fullClassNameFromFullMethodName("ns::Worker::Worker()"), "ns::Worker");
}

TEST(StringUtil, complainsOfASignatureWithoutAClass)
{
    LogCapture log;
    EXPECT_TRUE(shortClassNameFromFullMethodName("").isNull());
    // Nothing stands before the double colon, so there is no class to name. The result is null and
    // the signature is logged.
    EXPECT_TRUE(shortClassNameFromFullMethodName("::Foo").isNull());
    EXPECT_TRUE(fullClassNameFromFullMethodName("Foo").isNull());
    EXPECT_EQ(log.take(QtCriticalMsg),
              QStringList({"fullMethodName is empty", R"(Wrong fullMethodName: "::Foo")",
                           R"(Wrong fullMethodName: "Foo")"}));
}

TEST(StringUtil, trimsEitherEnd)
{
    EXPECT_EQ(trimmedLeft(" \t a b "), "a b ");
    // The no-break space counts as white space too.
    EXPECT_EQ(trimmedRight(" a b\u00a0\n"), " a b");
    // The second argument is a set of characters, not a prefix: slash and minus go in any order,
    // and the blank before them then ends the trimming on the right.
    EXPECT_EQ(trimmed("/-a/b -/", "-/"), "a/b ");
    // When nothing is left, the result is null and not just empty.
    EXPECT_TRUE(trimmedLeft("  ").isNull());
    EXPECT_TRUE(trimmedRight("--", "-").isNull());
}

TEST(StringUtil, findsAndComparesCharacters)
{
    EXPECT_TRUE(contains("abc", u'b'));
    EXPECT_FALSE(contains("abc", u'B'));
    EXPECT_TRUE(containsAnyOfChars("abc", "xc"));
    EXPECT_FALSE(containsAnyOfChars("abc", ""));
    EXPECT_TRUE(equalsCaseInsensitive("Ärger", "äRGER"));
    EXPECT_FALSE(equalsCaseInsensitive("a", "a "));
    EXPECT_EQ(reversed("abc"), "cba");
}

TEST(StringUtil, hashesWrapAroundAtTheirWidth)
{
    EXPECT_EQ(hashCode(""), 0);
    EXPECT_EQ(hashCode("abc"), 96354);
    // The character counts as unsigned; as a signed 16-bit number it would give -1.
    EXPECT_EQ(hashCode(QChar(0xffff)), 65535);
    // The sum has passed the 32-bit range and wrapped to a negative number.
    EXPECT_EQ(hashCode("Hello World"), -862545276);
    EXPECT_EQ(int64HashCode("The quick brown fox"), 2875674288777844387);
}

TEST(StringUtil, splitsLinesAtEveryKindOfBreak)
{
    // A carriage return with a line feed is one break, and a break at the end opens a last, empty
    // line.
    EXPECT_EQ(splitTextToLines("a\r\nb\rc\n"), QStringList({"a", "b", "c", ""}));
    EXPECT_EQ(splitTextToTrimmedNonBlankLines(" a \r\n \nb\rc\n"), QStringList({"a", "b", "c"}));
    EXPECT_EQ(joinLinesToText({"a", "", "b"}), "a\n\nb");
}

TEST(StringUtil, changesEveryElementOfAList)
{
    const QStringList texts{" Ab ", ""};
    EXPECT_EQ(toLowerAll(texts), QStringList({" ab ", ""}));
    EXPECT_EQ(toUpperAll(texts), QStringList({" AB ", ""}));
    EXPECT_EQ(trimmedAll(texts), QStringList({"Ab", ""}));
    EXPECT_EQ(trimmedLeftAll(texts), QStringList({"Ab ", ""}));
    EXPECT_EQ(trimmedRightAll(texts), QStringList({" Ab", ""}));
    EXPECT_EQ(removeEmptyStrings(texts), QStringList{" Ab "});
}

TEST(StringUtil, replacesEntitiesInAFixedOrder)
{
    EXPECT_EQ(fromHtmlEscaped("&lt;a&gt;&nbsp;&amp;&quot;"), "<a> &\"");
    // The order shows here: &amp; is replaced after &lt;, so the first text stops at "&lt;", but
    // before &quot;, so the second goes on to a quotation mark.
    EXPECT_EQ(fromHtmlEscaped("&amp;lt; &amp;quot;"), "&lt; \"");
}

TEST(StringUtil, plainTextIsWhatTheTwoPatternsWouldLeave)
{
    EXPECT_EQ(htmlToPlainText("<p>a &amp;\n <b>b</b></p>\n"), " a &amp; b ");

    // These two patterns, applied one after the other, define the expected result: a tag becomes a
    // blank, then each run of white space becomes one.
    const QRegularExpression tag("<[^>]*>");
    const QRegularExpression whiteSpace("\\s+");
    // The brackets are doubled to make tags likely in short texts. QChar::isSpace() accepts U+0085
    // and U+00A0 but \s without Unicode properties does not, so a scanner built on isSpace() would
    // differ.
    const QString alphabet = "<<>>ab \n\v\u0085\u00a0";
    QRandomGenerator random(1);
    for (int round = 0; round < 2000; ++round) {
        QString html;
        for (int length = random.bounded(12); length > 0; --length)
            html += alphabet[random.bounded(alphabet.size())];
        ASSERT_EQ(htmlToPlainText(html), QString(html).replace(tag, " ").replace(whiteSpace, " "));
    }
}

TEST(StringUtil, tagsThatNeverCloseCostOnePass)
{
    // Searching for a closing bracket from each of the 4 million opening ones would take about 8 *
    // 10^12 steps, so a failed search must not be repeated.
    const QString hostile(4'000'000, u'<');
    EXPECT_TRUE(htmlToPlainText(hostile) == hostile);
}

TEST(StringUtil, splitsCamelCaseBeforeACapitalThatFollowsASmallLetter)
{
    EXPECT_EQ(splitCamelCase("userPictureId"), QStringList({"user", "Picture", "Id"}));
    // A capital after a digit starts no new part, nor does one after another capital, as the next
    // case shows. Letters outside ASCII count like the others.
    EXPECT_EQ(splitCamelCase("großÜber2Go"), QStringList({"groß", "Über2Go"}));
    EXPECT_EQ(splitCamelCase("HTMLText"), QStringList{"HTMLText"});
    EXPECT_EQ(splitCamelCase(""), QStringList());
}

TEST(StringUtil, editDistanceCountsASwapOnce)
{
    // From "ca" to "abc" costs 3, not 2: swapped letters may not be edited again, so swapping to
    // "ac" and then inserting b does not count.
    const std::tuple<const char*, const char*, int> cases[] = {
        {"ab", "ba", 1}, {"ca", "abc", 3},         {"", "abc", 3},          {"abc", "", 3},
        {"A", "a", 1},   {"kitten", "sitting", 3}, {"abcdef", "badcfe", 3}, {"same", "same", 0},
    };
    for (const auto& [first, second, distance] : cases)
        EXPECT_EQ(damerauLevenshteinDistance(first, second), distance) << first << ", " << second;
}

TEST(StringUtil, findsTheClosestPartOfAText)
{
    const struct
    {
        const char* text;
        const char* pattern;
        int maxDistance;
        // The match is as long as the pattern and is measured back from the place where it ends:
        // "wrld" ends at 10 in "hello world", which gives "orld" at 7. A start of -1 is kept and
        // the match is cut to the text, as in "b" for "xb". Beyond the maximum the distance is
        // still returned, with an empty match and -1.
        std::tuple<int, QString, int> distanceMatchPosition;
    } cases[] = {
        {"xxabcxx", "abc", 0, {0, "abc", 2}},
        {"xxabxx", "abc", 0, {1, "", -1}},
        {"ab ab", "ab", 0, {0, "ab", 0}},
        {"hello world", "wrld", 2, {1, "orld", 7}},
        {"xxacbdxx", "abcd", 1, {1, "acbd", 2}},
        {"b", "xb", 1, {1, "b", -1}},
        {"abc", "c", 0, {0, "c", 2}},
        {"", "abc", 9, {3, "", -1}},
        {"ab", "", 9, {2, "", -1}},
    };
    for (const auto& [text, pattern, maxDistance, expected] : cases) {
        // Stale values show that both outputs are overwritten even when there is no match.
        QString match = "stale";
        int position = 99;
        const int distance =
            damerauLevenshteinDistanceSubstringMatch(text, pattern, &match, &position, maxDistance);
        EXPECT_EQ(std::tuple(distance, match, position), expected) << pattern << " in " << text;
    }
}

TEST(StringUtil, aMatchThatWouldStartFarBeforeTheTextIsNone)
{
    LogCapture log;
    QString match;
    // Counted back from its end, this match would start at -2. The distance is within the maximum,
    // yet the match stays null and the case is logged. The position may be left out.
    EXPECT_EQ(damerauLevenshteinDistanceSubstringMatch("b", "xyb", &match, nullptr, 2), 2);
    EXPECT_TRUE(match.isNull());
    EXPECT_EQ(log.take(), QStringList{"Something went wrong"});
}

TEST(StringUtil, loadsAResourceAsUtf8)
{
    LogCapture log;
    QString text;
    EXPECT_TRUE(loadFromResource(":/greeting.txt", &text));
    // The failed load leaves the text of the first one in place.
    EXPECT_FALSE(loadFromResource(":/missing", &text));
    EXPECT_EQ(text, "Grüße\n");
    EXPECT_EQ(log.take(), QStringList{R"(Cannot load QString by resourcePathName= ":/missing")"});
}
