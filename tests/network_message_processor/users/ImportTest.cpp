/*
 * Sends lists of users to a running server as ImportUsersRequest and checks the answer, the log,
 * the stored accounts and memberships, and what the other clients are told. Short lists go through
 * import(), which waits for the answer. A long one is started by beginLongImport(), which leaves
 * the import running so that a test can post, fill the disk or restart the server in the middle of
 * it. Entries that cannot be imported are logged and passed over, so the answer to such a list
 * still carries no error.
 */
#include "../AccountFixture.h"
#include "common/DataLayerException.h"
#include "support/storage/FullDisk.h"

using namespace testing;

namespace {

UserToImport entry(const QString& userName, const QString& password = "secret",
                   const FlatSet<qint64>& regularIn = {}, const FlatSet<qint64>& moderatorIn = {})
{
    return UserToImport::of(userName, password, UserStatus::Active, false, UserProperties(), regularIn,
                            moderatorIn);
}

class Import : public AccountFixture
{
protected:
    // Empties the log first, so that a later look at m_log finds only what this import has
    // written. An empty result means success.
    QString import(const QList<UserToImport>& entries)
    {
        m_log.take();
        return outcome(roots, make<ImportUsersRequest>(entries));
    }

    User userNamed(const QString& userName) const { return users()->findUserByUserName(userName); }

    // Of a list that takes seconds on any machine. Returns when its first slice is committed.
    void beginLongImport()
    {
        // With the 99 rooms added below, each entry brings 100 memberships, so the whole list
        // makes 5000 * 100 = 500,000 of them.
        FlatSet<qint64> roomIds{roomId};
        while (roomIds.size() < 100)
            roomIds.insert(addPublicRoom({ann}).m_roomId);
        settle();
        QList<UserToImport> entries;
        while (entries.size() < LongListSize) {
            const QString name = "user" + QString::number(entries.size());
            entries.append(entry(name, /*password=*/name, roomIds));
        }

        // Only sent, not awaited: the answer is still to come when this method returns, and a test
        // may wait for it later.
        roots.send(make<ImportUsersRequest>(entries));
        ASSERT_TRUE(waitUntil([&] { return !userNamed("user0").isNull(); }));
        bobs.catchUp();
    }

    // Also the upper bound in the test with the full disk, where fewer users than this must have
    // got in.
    static constexpr int LongListSize = 5000;
};

TEST_F(Import, storesTidiedAccountsAndTellsEverybodyOnceBeforeTheAnswer)
{
    // New users would now join this room by themselves. Imported ones must not, hence the check
    // below that zoe is in no room.
    ASSERT_EQ(outcome(anns, make<SetAutoAddNewUsersToRoomRequest>(roomId, true)), "");
    settle();
    // A password of nothing but blanks. It must not end up as the hash of the empty password,
    // which is checked below.
    UserToImport chief = entry("Chief Officer", "  ");
    chief.m_isAdmin = true;
    chief.m_userStatus = UserStatus::Suspended;
    chief.m_properties.m_nickname = "Boss";

    EXPECT_EQ(import({entry("  Zoe ", " two words "), chief}), "");

    // Looked at before any waiting for late events, so this one message came ahead of the answer.
    EXPECT_THAT(roots.inbox(), SizeIs(1));
    waitForLateEvents();
    for (TestClient* client : {&roots, &anns, &annsPhone, &eves})
        EXPECT_THAT(client->takeAll<DataSyncRequiredEvent>(), SizeIs(1));
    EXPECT_EQ(tryLogin("zoe", "two words"), LoginResponseStatus::Success);
    EXPECT_THAT(memberships()->roomIdsByUserId(userNamed("zoe").m_userId), SizeIs(0));
    const User stored = userNamed("chief officer");
    EXPECT_TRUE(stored.m_isAdmin);
    EXPECT_EQ(stored.m_status, UserStatus::Suspended);
    EXPECT_EQ(stored.m_properties, chief.m_properties);
    EXPECT_NE(stored.m_passwordHash, User::passwordHash(""));

    EXPECT_EQ(outcome(anns, posting(roomId, "The engine is heard again")), "");
    EXPECT_EQ(whoHeard<TextMessageCreatedEvent>(), theMembers);
}

TEST_F(Import, passesOverWhatCannotBeImported)
{
    UserToImport large = entry("large");
    large.m_properties.m_title = QString(300'000, 'x');

    // In turn: a name that is empty once trimmed, one that differs from bob only by case, a good
    // one, the same again within this list, and one with a title of 300,000 characters. Only the
    // third is stored, which makes 4 + 1 = 5 users.
    EXPECT_EQ(import({entry(" "), entry("BOB"), entry("zoe"), entry("Zoe "), large}), "");

    EXPECT_THAT(m_log.take(QtCriticalMsg),
                ElementsAre("The userName required", R"(The user "bob" already exists. Ignored.)",
                            R"(The user "zoe" already exists. Ignored.)",
                            R"(The user "large" is too large. Ignored.)"));
    EXPECT_THAT(users()->allUsers(), SizeIs(5));
    EXPECT_EQ(storedUser(bob), bob);
}

TEST_F(Import, makesModeratorsOfPublicRoomsOnly)
{
    const qint64 privateId = addPrivateRoom(ann, bob).m_roomId;

    // A moderator's place in the private room is refused, and max does not become a regular member
    // there either, although the first set names that room too. As a regular member zoe gets into
    // it, and only the unknown room is left out for her.
    EXPECT_EQ(import({entry("max", "x", {roomId, privateId}, {roomId, privateId}),
                      entry("zoe", "x", {roomId, privateId, NoSuchId})}),
              "");

    EXPECT_THAT(m_log.take(QtCriticalMsg), ElementsAre("Public room expected", "No such Room: 999999999"));
    EXPECT_THAT(memberships()->roomIdsByUserId(userNamed("max").m_userId), ElementsAre(roomId));
    EXPECT_TRUE(membershipOf(userNamed("max"), roomId).m_isModerator);
    EXPECT_THAT(memberships()->roomIdsByUserId(userNamed("zoe").m_userId), ElementsAre(roomId, privateId));
    EXPECT_FALSE(membershipOf(userNamed("zoe"), roomId).m_isModerator);
}

TEST_F(Import, ofALongListLetsOthersTalkAndReportsADiskThatFillsUp)
{
    beginLongImport();
    TestClient& newcomer = logIn(userNamed("user0")); // he has not seen those who come after him
    // Must be answered while the import is still at work.
    EXPECT_EQ(outcome(bobs, posting(roomId, "Meanwhile")), "");
    EXPECT_EQ(anns.waitFor<TextMessageCreatedEvent>().textMessage().m_text, "Meanwhile");

    // The disk is full only within this block. Whether the wait ends normally or by an exception,
    // fullDisk is gone before the checks below read from the database.
    try {
        const FullDisk fullDisk; // for no longer, since it may fail even reads
        EXPECT_TRUE(waitUntil([&] { return m_log.contains("disk is full"); })); // at a commit
    } catch (const DataLayerException&) {                                       // or at a write
    }

    EXPECT_TRUE(roots.waitFor<ImportUsersResponse>().error().hasError());
    // The slices committed before the failure stay, so all clients must fetch their data anew
    // although the import ended with an error.
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), everybody);
    newcomer.waitFor<DataSyncRequiredEvent>();
    const qsizetype importedCount = users()->allUsers().size() - 4;
    EXPECT_THAT(importedCount, AllOf(Gt(0), Lt(LongListSize)));
    // Ann and bob were in the room before. If 1200 users got in, it must have 1202 members: no
    // user is stored without his membership.
    EXPECT_EQ(memberships()->userIdsByRoomId(roomId).size(), 2 + importedCount);
}

TEST_F(Import, waitsForTheNameOfSomebodyWhoIsBeingDeleted)
{
    User leaving = eve;
    leaving.m_status = UserStatus::DeletionInProgress;
    ASSERT_TRUE(users()->updateUser(leaving));

    // The old eve still holds the name when the request arrives. The answer may come only when a
    // new account with another id has taken it.
    EXPECT_EQ(import({entry("eve"), entry("zoe")}), "");
    EXPECT_EQ(userNamed("eve").m_status, UserStatus::Active);
    EXPECT_NE(userNamed("eve").m_userId, eve.m_userId);
    EXPECT_FALSE(userNamed("zoe").isNull());
}

TEST_F(Import, endsEvenIfItBringsSomebodyWhoIsToBeDeleted)
{
    // The first entry takes the name while already marked for deletion, and the second needs the
    // same name. The import must get past its own entry instead of waiting for ever.
    UserToImport doomed = entry("zoe");
    doomed.m_userStatus = UserStatus::DeletionInProgress;
    EXPECT_EQ(import({doomed, entry("zoe")}), "");
    EXPECT_EQ(userNamed("zoe").m_status, UserStatus::Active);
}

TEST_F(Import, thatIsUnderWayDoesNotKeepTheServerFromStopping)
{
    beginLongImport();
    restart();
    // The slice with user0 was committed before the restart, so his account must have outlived it.
    EXPECT_EQ(tryLogin("user0", "user0"), LoginResponseStatus::Success);
}

} // namespace
