/*
 * Checks what administrators and users can do to accounts: create, rename, suspend and delete
 * them, change passwords, profiles and permissions, and search. Requests go out over the
 * connections of the fixture's users, and outcome() turns the answer into a text that is empty on
 * success. The tests then compare three things: the stored user, the clients that were told to
 * synchronise, and whether the old or the new credentials still log in. Where the preparation
 * itself causes events, settle() comes before the step under test.
 */
#include "../AccountFixture.h"
#include "client_server_protocol/messages/Presence.h"
#include "engine/users/UserPictureEngine.h"
#include "network_message_processor/NetworkMessageProcessor.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSessionPool.h"

using namespace testing;

namespace {

using Status = LoginResponseStatus;

class Accounts : public AccountFixture
{
protected:
    int sessionCountOf(const User& user) const
    {
        return int(server()->userSessionPool()->userSessionsByUserId(user.m_userId).size());
    }

    // Both of ann's connections have to close and her sessions have to go. Bob's single session
    // shows that nobody else was logged out with her.
    void expectAnnIsLoggedOut()
    {
        EXPECT_TRUE(anns.waitUntilClosed());
        EXPECT_TRUE(annsPhone.waitUntilClosed());
        EXPECT_EQ(sessionCountOf(ann), 0);
        EXPECT_EQ(sessionCountOf(bob), 1);
    }
};

// Serves both as what is sent and as what is expected back, so a field that got lost on the way
// would show up in a comparison of the whole profile.
UserProperties fullProfile()
{
    UserProperties profile;
    profile.m_title = "Dr";
    profile.m_firstName = "Ann";
    profile.m_middleName = "B.";
    profile.m_lastName = "Smith";
    profile.m_nickname = "Annie";
    profile.m_dateOfBirth = QDate(1990, 5, 17);
    profile.m_jobTitle = "Chemist";
    profile.m_jobDepartment = "Research";
    profile.m_jobDescription = "Mixes things";
    profile.m_phoneNumbers = {"1", "2"};
    profile.m_emailAddresses = {"ann@example.org", "smith@example.org"};
    profile.m_socialProfileUrls = {"https://example.org/ann"};
    profile.m_postalAddresses = {"High Street"};
    return profile;
}

TEST_F(Accounts, aCreatedUserCanLogInAndJoinsTheRoomsForNewcomers)
{
    ASSERT_EQ(outcome(anns, make<SetAutoAddNewUsersToRoomRequest>(roomId, true)), "");
    settle();

    const User created = roots.ask<CreateUserRequest>("Ann", "s3cret!", fullProfile()).createdUser();

    // The new id follows that of root. The time of creation cannot be known beforehand and is
    // taken from the answer, but using it twice demands that a new user was last modified when he
    // was created.
    EXPECT_EQ(created,
              User::of(root.m_userId + 1, "Ann", User::passwordHash("s3cret!"), UserStatus::Active, false,
                       fullProfile(), created.m_createdUtcMillis, created.m_createdUtcMillis));
    EXPECT_THAT(memberships()->roomIdsByUserId(created.m_userId), ElementsAre(roomId));
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), theMembers);
    // Creating the user and adding him to the room are two changes, but the client is told only
    // once.
    EXPECT_THAT(roots.takeAll<DataSyncRequiredEvent>(), SizeIs(1));
    EXPECT_EQ(tryLogin("Ann", "s3cret!"), Status::Success);
}

TEST_F(Accounts, badInputGetsItsTextAndChangesNobody)
{
    const UserProperties none;
    UserProperties longText;
    longText.m_jobDescription = QString(300'000, 'x');
    UserProperties longList;
    // The 40'000 entries are empty strings, so the list is refused for their number and not for
    // any text in them.
    longList.m_phoneNumbers.resize(40'000);
    const QString tooLong(129, 'x');
    const QString missing = "User not found by userId=999999999.";
    const UserSet before = users()->allUsers();

    const auto expect = [&](TestClient& client, const Request& request, const QString& text) {
        // The text of a request may contain the 300'000 characters from above; a failure prints
        // only its beginning.
        EXPECT_EQ(outcome(client, request), text) << qPrintable(request.toString().left(200));
    };
    expect(roots, make<CreateUserRequest>("", "", none), "Must be at least 1 characters");
    expect(roots, make<CreateUserRequest>(tooLong, "x", none), "Must be max 128 characters long");
    expect(roots, make<CreateUserRequest>("a b", "a b", none), "Use ASCII printable characters only");
    expect(roots, make<CreateUserRequest>("bob", "x", none), R"(The "bob" username is already taken)");
    expect(roots, make<CreateUserRequest>("new", "a b", none),
           "Use Latin letters, numbers, and special characters");
    expect(roots, make<CreateUserRequest>("new", "x", longText), "Profile is too large.");
    // A user's present name counts as taken for himself too.
    expect(roots, make<SetUserNameRequest>(bob.m_userId, "bob"), R"(The "bob" username is already taken)");
    // The empty name and, further down, the overlong password would be errors as well. That the
    // user does not exist is reported first.
    expect(roots, make<SetUserNameRequest>(NoSuchId, ""), missing);
    expect(roots, make<SetUserPasswordRequest>(NoSuchId, "", ""), missing);
    expect(roots, make<SetUserPasswordRequest>(bob.m_userId, "", tooLong), "Must be max 128 characters long");
    expect(roots, make<ForceUserToChangeItsPasswordRequest>(NoSuchId), missing);
    expect(roots, make<SetPersonalGlobalPermissionsRequest>(NoSuchId, GlobalPermissions()), missing);
    // Whoever changes his own password has to give the current one.
    expect(bobs, make<SetUserPasswordRequest>(bob.m_userId, "wrong", ""),
           "Provided current password and real current password do not match.");
    expect(bobs, make<SetUserProfileFieldsRequest>(bob.m_userId, longText), "Profile is too large.");
    expect(bobs, make<SetUserProfileFieldsRequest>(bob.m_userId, longList), "Profile is too large.");

    // Compares the complete set of users, so a request that was refused after it had changed
    // something would be noticed.
    EXPECT_EQ(users()->allUsers(), before);
    EXPECT_THAT(whoHeard<DataSyncRequiredEvent>(), IsEmpty());
}

TEST_F(Accounts, aRenamedUserMustLogInAgain)
{
    const auto response = roots.ask<SetUserNameRequest>(ann.m_userId, "Anna");

    EXPECT_FALSE(response.error().hasError());
    EXPECT_EQ(response.userId(), ann.m_userId);
    expectAnnIsLoggedOut();
    EXPECT_EQ(tryLogin("ann", "ann"), Status::NoSuchUserError);
    EXPECT_EQ(tryLogin("Anna", "ann"), Status::Success);
}

TEST_F(Accounts, whoChangesHisPasswordIsAnsweredAndThenLoggedOut)
{
    // The empty outcome means that the answer came through before the connection was closed.
    EXPECT_EQ(outcome(anns, make<SetUserPasswordRequest>(ann.m_userId, "ann", "better")), "");

    expectAnnIsLoggedOut();
    EXPECT_EQ(tryLogin("ann", "ann"), Status::InvalidPasswordError);
    EXPECT_EQ(tryLogin("ann", "better"), Status::Success);
}

TEST_F(Accounts, aResetPasswordIsTemporaryUntilAnotherIsSet)
{
    const QString temporary =
        roots.ask<ForceUserToChangeItsPasswordRequest>(ann.m_userId).newTemporaryPassword();

    // The temporary password is 32 upper-case hexadecimal digits.
    EXPECT_THAT(temporary.toStdString(), MatchesRegex("[0-9A-F]{32}"));
    EXPECT_TRUE(storedUser(ann).m_properties.m_isUserForcedToChangeItsPassword);
    expectAnnIsLoggedOut();
    EXPECT_EQ(tryLogin("ann", temporary), Status::Success);
    EXPECT_FALSE(m_log.contains(temporary));

    // The administrator does not have to know the current password: "not asked" is wrong and is
    // accepted. Setting a password also lifts the duty to change it.
    EXPECT_EQ(outcome(roots, make<SetUserPasswordRequest>(ann.m_userId, "not asked", "chosen")), "");
    EXPECT_FALSE(storedUser(ann).m_properties.m_isUserForcedToChangeItsPassword);
    EXPECT_EQ(tryLogin("ann", "chosen"), Status::Success);
}

TEST_F(Accounts, noPasswordIsResetWhileTheDirectoryIsInUse)
{
    DirectoryServerOptions options = settings()->directoryServerOptions();
    options.m_isDirectoryServerEnabled = true;
    settings()->setDirectoryServerOptions(options);

    // The unknown id gets the same text as ann, so the directory is checked before the user is
    // looked up.
    for (const qint64 userId : {ann.m_userId, NoSuchId}) {
        const auto response = roots.ask<ForceUserToChangeItsPasswordRequest>(userId);
        EXPECT_EQ(response.error().errorText(),
                  "User password reset is not available when using Directory Server");
        EXPECT_EQ(response.userId(), userId);
        EXPECT_EQ(response.newTemporaryPassword(), "");
    }
    EXPECT_EQ(storedUser(ann), ann);
}

TEST_F(Accounts, aSuspendedUserGoesOfflineAndStaysOutUntilHeIsActiveAgain)
{
    EXPECT_EQ(outcome(roots, make<SetUserStatusRequest>(ann.m_userId, UserStatus::Suspended)), "");

    // Holds as soon as the request is answered, whether or not her connections have closed by
    // then. A message still on its way from her is therefore refused.
    EXPECT_TRUE(networkMessageProcessor()->checkPermission(posting(roomId, "Hi"), ann.m_userId).isDenied());
    expectAnnIsLoggedOut();
    // Waits for an event that contains ann alone and as offline; others that may arrive before it
    // are passed over.
    bobs.waitFor<PresenceStatusChangedEvent>([&](const auto& event) {
        return event.presenceStatuses() == PresenceStatuses{{ann.m_userId, PresenceStatus::Offline}};
    });
    EXPECT_EQ(tryLogin("ann", "ann"), Status::AccountIsNotActiveError);

    EXPECT_EQ(outcome(roots, make<SetUserStatusRequest>(ann.m_userId, UserStatus::Active)), "");
    EXPECT_EQ(tryLogin("ann", "ann"), Status::Success);
}

TEST_F(Accounts, aUserWithLiveAndSavedSessionsIsDeletedWithAllThatIsHis)
{
    // Gives ann a third session that has no connection. It has to be deleted too, although there
    // is no client to log out.
    disconnect(logIn(ann, ClientType::iOS, "token"));
    // The message, the private room, and the picture are things that refer to ann and must not
    // keep her from being deleted.
    addTextMessage(ann, addPrivateRoom(ann, eve));
    engine()->userPictureEngine()->createOrUpdateUserPicture(ann.m_userId, "face", {});
    settle();

    EXPECT_EQ(outcome(roots, make<SetUserStatusRequest>(ann.m_userId, UserStatus::DeletionInProgress)), "");

    // The answer only confirms the new status; the deletion goes on afterwards, so its end has to
    // be waited for.
    ASSERT_TRUE(waitUntil([&] { return storedUser(ann).isNull() && sessionCountOf(ann) == 0; }));
    expectAnnIsLoggedOut();
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>().mid(2), (QStringList{"bob", "eve"}));
    EXPECT_THAT(bobs.ask<UsersByUserIdsRequest>(FlatSet{ann.m_userId}).users(), SizeIs(0));
    // Sessions that were still in storage would be loaded again here.
    restart();
    EXPECT_EQ(sessionCountOf(ann), 0);
    EXPECT_EQ(tryLogin("ann", "ann"), Status::NoSuchUserError);
    EXPECT_TRUE(database().isIntact());
}

TEST_F(Accounts, theAdminRoleAndPersonalPermissionsHoldFromTheNextRequest)
{
    const auto createUser = make<CreateUserRequest>("new", "new", UserProperties());
    EXPECT_EQ(outcome(roots, make<SetUserAdminRoleRequest>(bob.m_userId, true)), "");
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), theMembers);
    EXPECT_EQ(outcome(bobs, createUser), "");
    EXPECT_EQ(outcome(roots, make<SetUserAdminRoleRequest>(bob.m_userId, false)), "");
    // By now the name "new" is taken, but the missing right is reported and not the name, so the
    // permission is checked before the input. Bob has not logged in again in between: the role is
    // looked up with each request.
    EXPECT_EQ(outcome(bobs, createUser), "event: Permission denied: Admin rights required.");

    GlobalPermissions permissions;
    permissions.m_canCreatePublicRoom = PermissionState::Denied;
    EXPECT_EQ(outcome(roots, make<SetPersonalGlobalPermissionsRequest>(bob.m_userId, permissions)), "");
    EXPECT_EQ(storedUser(bob).m_properties.m_personalGlobalPermissions, permissions);
    EXPECT_EQ(outcome(bobs, make<CreatePublicRoomRequest>("Mine")), "Permission denied.");
}

TEST_F(Accounts, aProfileTakesOneAddressAndNeitherPermissionsNorFlags)
{
    UserProperties sent = fullProfile();
    // A user might try to grant himself rights or set the flags through his profile. These three
    // values have to be ignored while the rest is stored.
    sent.m_personalGlobalPermissions.m_canCreatePublicRoom = PermissionState::Granted;
    sent.m_isUserFromDirectoryServer = true;
    sent.m_isUserForcedToChangeItsPassword = true;

    EXPECT_EQ(outcome(anns, make<SetUserProfileFieldsRequest>(ann.m_userId, sent)), "");

    UserProperties expected = fullProfile();
    // Two addresses were sent, and the first is kept.
    expected.m_emailAddresses = {"ann@example.org"};
    EXPECT_EQ(storedUser(ann).m_properties, expected);
    EXPECT_GT(storedUser(ann).m_lastModifiedUtcMillis, ann.m_lastModifiedUtcMillis);
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), theMembers);
}

TEST_F(Accounts, aSearchFindsTheTenBestAndShowsOnlyWhatTheRequesterMayKnow)
{
    // The longest name is created first and "xNie" last. That "xNie" still leads the result shows
    // that the order does not come from the age of the accounts. With ann there are 13 matches for
    // 10 places.
    for (int i = 12; i > 0; --i)
        addUser(QString(i, 'x') + "Nie");
    ASSERT_EQ(outcome(anns, make<SetUserProfileFieldsRequest>(ann.m_userId, fullProfile())), "");
    const auto search = [](TestClient& client) {
        // Spaces around the text and the case of its letters do not matter: this finds "nie".
        return client.ask<SearchUserRequest>(" nIE ").foundUsers();
    };

    const QList<User> found = search(bobs);
    ASSERT_THAT(found, SizeIs(10));
    EXPECT_EQ(found[0].m_userName, "xNie");
    // The user name "ann" does not contain "nie"; she is found through her nickname "Annie".
    EXPECT_EQ(found[1].m_properties.m_lastName, "Smith");
    EXPECT_THAT(found, Each(Field(&User::m_passwordHash, SizeIs(0))));
    // A search for nothing but spaces finds nobody, where an empty text would fit every name.
    EXPECT_THAT(bobs.ask<SearchUserRequest>("  ").foundUsers(), IsEmpty());

    GlobalPermissions permissions;
    permissions.m_canSeeOtherUsersPropertiesPersonalDetails = PermissionState::Denied;
    settings()->setBasicGlobalPermissions(permissions);
    // Bob still finds ann in second place, but her last name is withheld from him. She sees her
    // own in spite of the denied permission.
    EXPECT_EQ(search(bobs).value(1).m_properties.m_lastName, "");
    EXPECT_EQ(search(anns).value(1).m_properties.m_lastName, "Smith");
}

TEST_F(Accounts, onlyTheBeginningOfAnEndlessNameIsSearched)
{
    UserProperties profile;
    // "Zed" stands at the beginning and "Yon" behind 200'000 letters, so finding the one and not
    // the other shows that the search stops somewhere in between.
    profile.m_nickname = "Zed" + QString(200'000, 'a') + "Yon";
    ASSERT_EQ(outcome(eves, make<SetUserProfileFieldsRequest>(eve.m_userId, profile)), "");

    EXPECT_THAT(bobs.ask<SearchUserRequest>("zed").foundUsers(), SizeIs(1));
    EXPECT_THAT(bobs.ask<SearchUserRequest>("yon").foundUsers(), IsEmpty());
    // Compared from its end, this text agrees with 100'000 letters of the nickname before it fails
    // at the "b". Over the whole nickname that could repeat at about 100'000 places, some ten
    // thousand million steps for one request.
    EXPECT_THAT(bobs.ask<SearchUserRequest>('b' + QString(100'000, 'a')).foundUsers(), IsEmpty());
}

} // namespace
