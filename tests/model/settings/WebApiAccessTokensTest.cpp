/*
 * Checks a table of access tokens that is searched both by user and by token hash, and its byte
 * form. Two hand-written items serve as the expected output of one test and the input of the next.
 * The later tests check that both lookups stay in step when a token is removed, replaced or
 * refused.
 */
#include "model/settings/WebApiAccessTokens.h"
#include "model/ByteForm.h"

namespace {

WebApiAccessToken token(qint64 userId, const char* hash)
{
    return WebApiAccessToken::of(userId, WebApiAccessToken::NeverExpires, hash);
}

WebApiAccessTokens tableOf(const QList<WebApiAccessToken>& tokens)
{
    WebApiAccessTokens table;
    for (const WebApiAccessToken& token : tokens)
        table.insert(token);
    return table;
}

// The length 0x18 is 24: 9 bytes each for the user id and the expiry, 5 for the header of the hash
// and 1 for the hash.
const QByteArray itemOfUser3 = hex("1818000000 080300000000000000 08ffffffffffffffff 1801000000 61");
const QByteArray itemOfUser9 = hex("1818000000 080900000000000000 08ffffffffffffffff 1801000000 62");

} // namespace

TEST(WebApiAccessTokens, areWrittenInTheOrderOfTheirUsers)
{
    expectByteForm(tableOf({token(9, "b"), token(3, "a")}), itemOfUser3 + itemOfUser9);
    expectByteForm(WebApiAccessTokens(), {});
}

TEST(WebApiAccessTokens, findUserAndToken)
{
    const auto table = WebApiAccessTokens::fromByteArray(itemOfUser3 + itemOfUser9);
    EXPECT_EQ(table.userIdByTokenDataHash("b"), 9);
    EXPECT_EQ(table.userIdByTokenDataHash("c"), -1);
    EXPECT_EQ(table.userIdByTokenDataHash(""), -1);
    EXPECT_EQ(table.findByUserId(3), token(3, "a"));
    EXPECT_TRUE(table.findByUserId(4).isNull());
    EXPECT_EQ(table.toString(), "QString WebApiAccessTokens[m_userIdToTokenMap.size()=2]");
}

TEST(WebApiAccessTokens, areRemovedWithTheirDigest)
{
    WebApiAccessTokens table = tableOf({token(3, "a"), token(9, "b")});
    table.removeByUserId(9);
    table.removeByUserId(4);
    EXPECT_EQ(table, tableOf({token(3, "a")}));
    EXPECT_EQ(table.userIdByTokenDataHash("b"), -1);
}

TEST(WebApiAccessTokens, forgetAReplacedTokenAtOnce)
{
    // User 3 comes twice and the later token wins. The first hash must go with its token, or it
    // would still lead to the user.
    const WebApiAccessTokens table = tableOf({token(3, "old"), token(9, "b"), token(3, "a")});
    EXPECT_EQ(table.userIdByTokenDataHash("old"), -1);
    EXPECT_EQ(table.userIdByTokenDataHash("a"), 3);
    EXPECT_EQ(table.toByteArray(), itemOfUser3 + itemOfUser9);
}

TEST(WebApiAccessTokens, dropADamagedTokenButRefuseADamagedTable)
{
    expectRead(hex("1800000000") + itemOfUser3 + hex("1802000000 0101"), tableOf({token(3, "a")}),
               {"Wrong args", "Wrong args"});
    expectRefused<WebApiAccessTokens>(hex("ff"), {"Wrong args"});

    LogCapture log;
    WebApiAccessTokens table = tableOf({token(9, "b")});
    // An item of another type behind a good one fails the whole read, and the target keeps what it
    // held.
    EXPECT_FALSE(WebApiAccessTokens::fromByteArray(itemOfUser3 + hex("080000000000000000"), &table));
    table.insert(WebApiAccessToken());
    EXPECT_EQ(table, tableOf({token(9, "b")}));
    EXPECT_THAT(log.take(), testing::ElementsAre("Wrong args", "token.isNull()"));
}
