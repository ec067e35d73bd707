/*
 * Checks that request ids are unique across threads and that errors and responses cope with
 * missing, odd or damaged input. Input that cannot be read must leave a usable object and a log
 * line that does not quote it.
 */
#include "client_server_protocol/Lists.h"
#include "client_server_protocol/messages/Login.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <future>

using namespace client_server_protocol;
using namespace testing;

TEST(Request, getsAnIdOfItsOwnOnAnyThread)
{
    constexpr int Count = 20000;
    const auto draw = [] {
        QList<qint32> ids(Count);
        std::generate(ids.begin(), ids.end(), Request::nextRequestId);
        return ids;
    };

    const qint32 first = Request::nextRequestId();
    auto other = std::async(std::launch::async, draw);
    QList<qint32> ids = draw();
    ids += other.get();
    // The set drops repeats, so it holds 40000 ids if no id was given to both threads or twice to
    // one.
    EXPECT_EQ(FlatSet<qint32>(ids).size(), 2 * Count);
    // The 40000 ids between make the next one first + 40001, which holds as long as nothing else
    // in the process draws ids meanwhile.
    EXPECT_EQ(Request::nextRequestId(), first + 2 * Count + 1);
}

TEST(ResponseError, isNoBytesUnlessItHasACode)
{
    EXPECT_EQ(ResponseError().toByteArray(), "");
    EXPECT_EQ(ResponseError("").toByteArray(), hex("0201 1a00000000"));
    // A code of 0 means no error, so the text that came with it is not written out again.
    EXPECT_EQ(ResponseError::fromByteArray(hex("0200 1a0100000061")).toByteArray(), "");
}

TEST(ResponseError, keepsAnyCodeThatAPeerSends)
{
    // The code byte ff is read as the signed number -1, and the bytes after the text leave no
    // trace in either field.
    const ResponseError error = ResponseError::fromByteArray(hex("02ff 1a0100000061 0607000000"));

    EXPECT_TRUE(error.hasError());
    EXPECT_EQ(error.toString(), "ResponseError[m_errorCode=-1, m_errorText=a]");
}

TEST(Response, hasNoErrorIfThatCannotBeRead)
{
    const std::pair<const char*, const char*> cases[] = {
        {"ff", "Invalid serializedResponseError"},
        {"1a06000000736563726574", "Wrong args; it=ArgReader["},
    };
    LogCapture log;
    for (const auto& [error, line] : cases) {
        const LogoutResponse response = LogoutResponse::fromArgs(listOf(7, hex(error)));
        EXPECT_EQ(response.toString(),
                  "LogoutResponse[m_requestId=7, m_error=ResponseError[m_errorCode=0, m_errorText=]]");
        // The second case spells this word in its bytes. The check must come before take(), which
        // empties the log for the next case.
        EXPECT_FALSE(log.contains("secret"));
        EXPECT_TRUE(log.take().join('\n').startsWith(line)) << line;
    }
}

TEST(Response, keepsNothingOfAListThatItCouldNotRead)
{
    LogCapture log;
    // The list has the id 7 but no error element, and the id is not kept either.
    const LogoutResponse response = LogoutResponse::fromArgs(listOf(7));

    EXPECT_TRUE(response.isNull());
    EXPECT_EQ(response.requestId(), 0);
    EXPECT_EQ(response.toString(), "LogoutResponse[Null]");
}
