/*
 * Splits paths such as a.b[0] into their parts and checks the message for each kind of malformed
 * path.
 */
#include "common/json/JsonPathSplitter.h"

#include "support/LogCapture.h"
#include "support/Test.h"

TEST(JsonPathSplitter, givesKeysAndIndexesInTheirOrder)
{
    // Indexes stay text, so 007 keeps its zeros. Blanks around parts are dropped, and a blank path
    // has no parts.
    const std::pair<const char*, QStringList> cases[] = {
        {" ", {}},
        {" abc . _d3f ", {"abc", "_d3f"}},
        {"abc [ 123 ] [ 007 ].x", {"abc", "123", "007", "x"}},
        {"[0][456]", {"0", "456"}},
    };
    for (const auto& [path, parts] : cases) {
        // Success must reset an earlier error to null.
        QString errorText = "stale";
        EXPECT_EQ(JsonPathSplitter::split(path, &errorText), parts) << path;
        EXPECT_TRUE(errorText.isNull()) << path;
    }
}

TEST(JsonPathSplitter, saysWhatIsWrongWithAPath)
{
    const std::pair<QString, const char*> cases[] = {
        {"a..b", "Empty path part encountered: "},         {" a. ", "Empty path part encountered: "},
        {"a.[0]", "Empty path part before array index: "}, {"a[x]", "Positive integer expected: "},
        {"a[-1]", "Positive integer expected: "},          {"a[]", "Positive integer expected: "},
        {"a0]", R"(Invalid path format, "[" expected: )"}, {"1a", "Invalid JSON key encountered: "},
        {"a.b-c", "Invalid JSON key encountered: "},
    };
    LogCapture log;
    for (const auto& [path, problem] : cases) {
        // Without an output for the error, the problem is logged, followed by the path exactly as
        // given, and the result is empty.
        EXPECT_EQ(JsonPathSplitter::split(path), QStringList());
        EXPECT_EQ(log.take(), QStringList{problem + path});
    }
}
