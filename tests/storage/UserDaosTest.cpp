#include "StorageFixture.h"

#include "storage/UserSessionSnapshotDao.h"

using testing::ElementsAre;

namespace {

struct Users : StorageFixture
{
    UserDao* dao() const { return storage->userDao(); }
};

struct Memberships : StorageFixture
{
    UserToRoomRelationDao* dao() const { return storage->userToRoomRelationDao(); }
};

struct Sessions : StorageFixture
{
    UserSessionSnapshotDao* dao() const { return storage->userSessionSnapshotDao(); }

    UserSessionSnapshot addSession(const QByteArray& sessionId, const User& user)
    {
        UserSessionSnapshotProperties properties;
        properties.m_clientDeviceToken = "token";
        const auto session = UserSessionSnapshot::of(sessionId, user.m_userId, properties, 77);
        dao()->insertUserSessionSnapshot(session);
        return session;
    }
};

} // namespace

TEST_F(Users, everyFieldIsRewrittenIntoItsColumnAndOutlivesARestart)
{
    UserProperties properties;
    properties.m_nickname = "Änne";
    const User changed = User::of(1, "o'ann", "hash", UserStatus::Suspended, true, properties, 5, 6);
    addMessage(storage.get(), ann, lobby);
    dao()->insertOrReplaceUser(changed);
    storage.reopen();

    EXPECT_EQ(dao()->findUserByUserId(1), changed);
    EXPECT_EQ(dao()->findUserByUserName("o'ann"), changed);
    EXPECT_THAT(dao()->selectAllUsers(), ElementsAre(changed, bob));
    EXPECT_THAT(dao()->selectUsersByAdminRole(true), ElementsAre(changed));
    EXPECT_THAT(dao()->selectUsersByAdminRole(false), ElementsAre(bob));
    EXPECT_THAT(query("SELECT USER_NAME, PASSWORD_HASH, ACCOUNT_STATUS, IS_ADMIN, CREATED_UTC_MILLIS, "
                      "LAST_MODIFIED_UTC_MILLIS FROM USER WHERE USER_ID = 1"),
                ElementsAre("o'ann|hash|1|1|5|6"));
}

TEST_F(Users, aNameIsMatchedExactly)
{
    for (const char* name : {"Ann", "an%", "", "' OR '1' = '1"})
        EXPECT_TRUE(dao()->findUserByUserName(name).isNull()) << name;
}

TEST_F(Users, aTakenNameIsRefusedAndBothAccountsStay)
{
    const User loner = addUser(storage.get(), "loner");
    EXPECT_THROW(dao()->insertOrReplaceUser(makeUser(ann.m_userId, "loner")), DataLayerException);
    EXPECT_THROW(dao()->insertOrReplaceUser(makeUser(99, "loner")), DataLayerException);
    EXPECT_THAT(dao()->selectAllUsers(), ElementsAre(ann, bob, loner));
}

TEST_F(Users, aMemberCannotBeDeleted)
{
    EXPECT_EQ(failureOf([&] { dao()->deleteUserByUserId(ann.m_userId); }), "constraint failed");
    EXPECT_EQ(dao()->findUserByUserId(ann.m_userId), ann);
}

TEST_F(Users, aDamagedRowReadsWithDefaults)
{
    query("UPDATE USER SET ACCOUNT_STATUS = 9, IS_ADMIN = 2, PROPERTIES = x'ffff' WHERE USER_ID = 1");

    User expected = ann;
    expected.m_status = UserStatus::fromInt(9);
    expected.m_isAdmin = true;
    EXPECT_THAT(dao()->selectUsersByAdminRole(true), ElementsAre(expected));
}

TEST_F(Memberships, areFoundFromEitherSide)
{
    const UserToRoomRelation annInLobby = makeMembership(1, 1);
    const UserToRoomRelation annInAttic = addMembership(storage.get(), ann, attic);
    UserToRoomRelation bobInLobby = makeMembership(2, 1);
    bobInLobby.m_properties.m_isModerator = true;
    dao()->insertOrReplaceUserToRoomRelation(bobInLobby);

    EXPECT_EQ(dao()->findUserToRoomRelationByUserIdAndRoomId(2, 1), bobInLobby);
    EXPECT_TRUE(dao()->findUserToRoomRelationByUserIdAndRoomId(2, 2).isNull());
    EXPECT_THAT(dao()->selectUserToRoomRelationsByUserId(1), ElementsAre(annInLobby, annInAttic));
    EXPECT_THAT(dao()->selectUserToRoomRelationsByRoomId(1), ElementsAre(annInLobby, bobInLobby));
    EXPECT_THAT(dao()->selectUserToRoomRelationsByRoomIds({1, 2, 9}),
                ElementsAre(annInLobby, annInAttic, bobInLobby));
    EXPECT_THAT(dao()->selectUserToRoomRelationsByRoomIds({2}), ElementsAre(annInAttic));
    EXPECT_THAT(dao()->selectUserToRoomRelationsByRoomIds({}), ElementsAre());

    dao()->deleteUserToRoomRelationByUserIdAndRoomId(1, 2);
    EXPECT_THAT(dao()->selectAllUserToRoomRelations(), ElementsAre(annInLobby, bobInLobby));
    EXPECT_THAT(log.take().join('|').toStdString(),
                testing::MatchesRegex("Reading 2 user-to-room relations...\\|2 - 100.00%\\|"
                                      "Done. Read 2 user-to-room relations in [0-9]+ millis."));
}

TEST_F(Memberships, needTheirUserAndTheirRoom)
{
    EXPECT_THROW(dao()->insertOrReplaceUserToRoomRelation(makeMembership(9, 1)), DataLayerException);
    EXPECT_THROW(dao()->insertOrReplaceUserToRoomRelation(makeMembership(1, 9)), DataLayerException);
}

TEST_F(Memberships, mutualRoomsAlwaysIncludeTheUserHimself)
{
    const User cy = addUser(storage.get(), "cy");
    EXPECT_EQ(dao()->userIdsByMutualRooms(3), Ids{3});

    addRoom(storage.get(), {bob, cy});
    EXPECT_EQ(dao()->userIdsByMutualRooms(1), (Ids{1, 2}));
    EXPECT_EQ(dao()->userIdsByMutualRooms(2), (Ids{1, 2, 3}));
}

TEST_F(Sessions, areStoredUnderTheHexDigitsOfTheirId)
{
    const UserSessionSnapshot first = addSession(hex("00ff10"), ann);
    const UserSessionSnapshot second = addSession(hex("ab"), bob);
    EXPECT_THROW(addSession(hex("ab"), ann), DataLayerException);
    EXPECT_THAT(dao()->allUserSessionSnapshots(), ElementsAre(first, second));

    dao()->deleteUserSessionSnapshotByUserSessionId(hex("ab"));
    EXPECT_THAT(query("SELECT quote(USER_SESSION_ID), USER_ID, LAST_ACCESSED_BY_CLIENT_UTC_MILLIS FROM "
                      "USER_SESSION_SNAPSHOT"),
                ElementsAre("X'303066663130'|1|77"));

    dao()->deleteAllUserSessionSnapshots();
    EXPECT_THAT(dao()->allUserSessionSnapshots(), ElementsAre());
}

TEST_F(Sessions, goWithTheirUser)
{
    const User cy = addUser(storage.get(), "cy");
    const UserSessionSnapshot kept = addSession(hex("01"), ann);
    addSession(hex("02"), cy);

    storage->userDao()->deleteUserByUserId(cy.m_userId);
    EXPECT_TRUE(storage->userDao()->findUserByUserId(cy.m_userId).isNull());
    EXPECT_THAT(dao()->allUserSessionSnapshots(), ElementsAre(kept));
}

TEST_F(Sessions, aDamagedIdIsNeitherRestoredNorLogged)
{
    const UserSessionSnapshot sound = addSession(hex("01"), ann);
    query("INSERT INTO USER_SESSION_SNAPSHOT SELECT 'c0ffeeX', 2, PROPERTIES, 0 FROM USER_SESSION_SNAPSHOT");
    query("INSERT INTO USER_SESSION_SNAPSHOT SELECT '', 2, PROPERTIES, 0 FROM USER_SESSION_SNAPSHOT LIMIT 1");

    EXPECT_THAT(dao()->allUserSessionSnapshots(), ElementsAre(sound));
    EXPECT_TRUE(log.contains("Cannot parse userSessionIdHex:"));
    EXPECT_FALSE(log.contains("c0ffee"));
}
