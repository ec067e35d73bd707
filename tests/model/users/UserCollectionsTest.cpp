/*
 * Checks the operations on groups of users: clearing sensitive fields in a list, sorting it,
 * selecting from a set and ranking the hits of a search. The helper makes active users that differ
 * only in id, names and admin role, so results can mostly be compared by their ids. Null users in
 * a list must survive untouched.
 */
#include "model/users/UserList.h"
#include "model/users/UserSearchFilter.h"
#include "model/users/UserSet.h"
#include "support/Test.h"

using testing::ElementsAre;

namespace {

User user(qint64 userId, const QString& userName, const QString& nickname = QString(), bool isAdmin = false)
{
    UserProperties properties;
    properties.m_nickname = nickname;
    return User::of(userId, userName, "c0ffee", UserStatus::Active, isAdmin, properties, 1, 2);
}

} // namespace

TEST(UserList, clearsPasswordHashesAndNothingElse)
{
    User expected = user(1, "ann", "Annie");
    UserList list({expected, User()});
    list.clearPasswordHashesForAllUsers();

    expected.m_passwordHash.clear();
    EXPECT_THAT(list.toList(), ElementsAre(expected, User()));
}

TEST(UserList, clearsThePersonalDetailsOfAllButTheGivenUsers)
{
    const auto withDetails = [](User user, const QString& text, const QStringList& texts, QDate date) {
        // The permissions and the two flags are the same in every call, so the comparison with a
        // cleared bob also shows that clearing leaves them alone.
        user.m_properties =
            UserProperties::of(text, text, text, text, text, date, text, text, text, texts, QStringList{text},
                               texts, texts, GlobalPermissions::allDenied(), true, true);
        return user;
    };
    const User ann = withDetails(user(1, "ann"), "x", {"y"}, QDate(2000, 1, 1));
    const User bob = withDetails(user(2, "bob"), "x", {"y"}, QDate(2000, 1, 1));
    UserList list({bob, User(), ann});
    // Id 9 is not in the list and has no effect, while id 1 spares ann.
    list.clearPersonalDetailsForAllUsers({9, 1});

    EXPECT_THAT(list.toList(), ElementsAre(withDetails(bob, "", {}, QDate()), User(), ann));
}

TEST(UserList, sortsByDisplayNameWithCapitalsFirst)
{
    UserList list({user(1, "ann"), user(2, "abe", "zed"), user(3, "zoe", "Zoe")});
    list.sortByUserDisplayName();
    // The names compared are ann, zed and Zoe. Upper case letters have the lower character codes,
    // so Zoe comes first.
    EXPECT_THAT(list.userIds(), ElementsAre(3, 1, 2));
}

TEST(UserSet, selectsAndPrintsOnlyIds)
{
    const UserSet users{user(9, "root", "", true), user(7, "ann"), user(8, "bob")};
    EXPECT_EQ(users.usersByAdminRole(true).toString(), "QString UserSet[9]");
    EXPECT_EQ(users.usersByAdminRole(false).toString(), "QString UserSet[7, 8]");
    EXPECT_EQ(users.usersByUserIds({1}).toString(), "QString UserSet[]");
    EXPECT_TRUE(users.findByUserId(1).isNull());
}

TEST(UserSearchFilter, ranksByWhereThePhraseStands)
{
    const QList<User> users{
        user(1, "joanna"),          user(2, "bob"),
        user(3, "mary.ann", "Ann"), // the user name counts, although the nickname would rank better
        user(4, "a.k", "Anna"),     user(5, "hANNah"),
    };
    const auto found = [&](const QString& phrase, int maxCount) {
        return UserList(UserSearchFilter::filteredAndSortedBySearchPhrase(users, phrase, maxCount)).userIds();
    };
    // The phrase is trimmed and its case ignored. It stands at index 0 in Anna, 1 in hANNah, 2 in
    // joanna and 5 in mary.ann. The nickname of user 4 counts because a.k does not contain the
    // phrase.
    EXPECT_THAT(found(" ANN ", 10), ElementsAre(4, 5, 1, 3));
    EXPECT_THAT(found("ann", 2), ElementsAre(4, 5));
    EXPECT_THAT(found("ann", 0), ElementsAre());
    EXPECT_THAT(found("ann", -1), ElementsAre());
    // A blank phrase finds nobody rather than everybody.
    EXPECT_THAT(found("  ", 10), ElementsAre());
    EXPECT_THAT(found("a nn", 10), ElementsAre());
}
