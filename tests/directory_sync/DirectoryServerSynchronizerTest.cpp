#include "directory_sync/DirectoryServerSynchronizer.h"
#include "directory_sync/DirectoryServerUserSynchronizerUtil.h"
#include "engine/users/UserPictureEngine.h"
#include "model/SizeLimits.h"
#include "storage/Storage.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/engine/EngineEventRecorder.h"
#include "support/engine/TestEngine.h"
#include "support/peers/DirectoryPeer.h"
#include "support/peers/FaultyPeer.h"
#include "support/peers/Relay.h"
#include "support/storage/FullDisk.h"

using namespace testing;

namespace {

struct DirectorySync : Test
{
    DirectorySync() { options.m_isUserSyncEnabled = true; }
    ~DirectorySync() override { EXPECT_FALSE(log.contains("-secret")); }

    // One run, as at the start of the server, up to the line of the log that ends it.
    [[nodiscard]] bool synchronize(const QString& lastLine = "synchronisation finished")
    {
        engine.settings()->setDirectoryServerOptions(options);
        events.take();
        EXPECT_FALSE(log.take().join("").contains("-secret"));
        const DirectoryServerSynchronizer synchronizer(engine.get(), directory.caBundlePath());
        return waitUntil([&] { return log.contains(lastLine); });
    }

    User user(const QString& name) const { return engine.users()->findUserByUserName(name); }

    QByteArray pictureOf(const QString& name) const
    {
        return engine->userPictureEngine()->findUserPictureByUserId(user(name).m_userId).m_imageData;
    }

    QStringList namesWith(UserStatus status) const
    {
        QStringList names;
        for (const User& user : engine.users()->allUsers()) {
            if (user.m_status == status)
                names.append(user.m_userName);
        }
        return names;
    }

    LogCapture log;
    DirectoryPeer directory;
    DirectoryServerOptions options = directory.options();
    TestEngine engine;
    EngineEventRecorder events{engine.get()};
};

} // namespace

TEST_F(DirectorySync, createsUsersWithTheirFieldsAndPictureAndThenWritesNothing)
{
    directory.addPeople({"Ann"},
                        "givenName: Ann   Marie\ngivenName: Annie\ntitle: Chief\ndescription: 1980-02-29\n"
                        "mail: ann@example.org\nmail: chief@example.org");
    directory.addPeople({"bob"}, "description: 19751231000000Z");
    directory.addPeople({"carol"}, "description: in May");
    directory.replace("Ann", "jpegPhoto", {hex("ffd8 00 01")});
    options.m_fieldMapping.insert(UserPropertyKey::DateOfBirth, "DESCRIPTION");
    options.m_attrNameForUserAuth = "userid";
    options.m_isSslEnabled = true;
    options.m_hostPort.m_port = directory.tlsPort();
    ASSERT_TRUE(synchronize());

    UserProperties expected;
    expected.m_firstName = "Ann Marie";
    expected.m_lastName = "Doe";
    expected.m_jobTitle = "Chief";
    expected.m_dateOfBirth = QDate(1980, 2, 29);
    expected.m_emailAddresses = {"ann@example.org", "chief@example.org"};
    expected.m_postalAddresses = {"Main Street 1"};
    expected.m_isUserFromDirectoryServer = true;
    const User ann = user("ann");
    EXPECT_EQ(ann, User::of(ann.m_userId, "ann", "", UserStatus::Active, false, expected,
                            ann.m_createdUtcMillis, ann.m_createdUtcMillis));
    EXPECT_EQ(pictureOf("ann"), hex("ffd8 00 01"));
    EXPECT_EQ(user("bob").m_properties.m_dateOfBirth, QDate(1975, 12, 31));
    EXPECT_TRUE(user("carol").m_properties.m_dateOfBirth.isNull());

    engine->clearStorageCache();
    ASSERT_TRUE(synchronize());
    EXPECT_THAT(events.take(), IsEmpty());
}

TEST_F(DirectorySync, followsChangesOfWhatIsMappedAndKeepsTheRest)
{
    directory.addPeople({"ann"}, "title: Chief\njpegPhoto: old");
    ASSERT_TRUE(synchronize());
    User ann = user("ann");
    ann.m_isAdmin = true;
    ann.m_status = UserStatus::Suspended;
    ann.m_passwordHash = User::passwordHash("last used");
    ann.m_properties.m_jobDescription = "not mapped";
    ann.m_properties.m_nickname = "mapped to no attribute's name";
    engine.users()->updateUser(ann);

    options.m_fieldMapping.insert(UserPropertyKey::Nickname, "*");
    directory.replace("ann", "sn", {"Roe"});
    directory.replace("ann", "title", {});
    directory.replace("ann", "jpegPhoto", {"new"});
    ASSERT_TRUE(synchronize());
    ann.m_properties.m_lastName = "Roe";
    ann.m_properties.m_jobTitle.clear();
    ann.m_lastModifiedUtcMillis = user("ann").m_lastModifiedUtcMillis;
    EXPECT_EQ(user("ann"), ann);
    EXPECT_EQ(pictureOf("ann"), "new");

    directory.replace("ann", "jpegPhoto", {});
    ASSERT_TRUE(synchronize());
    EXPECT_EQ(pictureOf("ann"), "new");
}

TEST_F(DirectorySync, passesOverAProfileOrPictureTooLargeToBeSentButTakesThePassword)
{
    directory.addPeople({"ann"}, "title: Chief\njpegPhoto: old");
    ASSERT_TRUE(synchronize());

    LdapAttributes huge;
    huge.append("title", QByteArray(300'000, 'x'));
    huge.append("jpegPhoto", QByteArray(PictureLimit.max() + 1, 'x'));
    const DirectoryServerUserSynchronizerUtil synchronizer(engine.get(), options.m_fieldMapping);
    EXPECT_EQ(synchronizer.sync("ann", huge, "hash"),
              DirectoryServerUserSynchronizerUtil::Outcome::Synchronized);

    EXPECT_EQ(user("ann").m_properties.m_jobTitle.left(10), "Chief");
    EXPECT_EQ(pictureOf("ann").left(10), "old");
    EXPECT_EQ(user("ann").m_passwordHash, "hash");
    EXPECT_THAT(log.take(QtWarningMsg),
                ElementsAre(R"(The directory's profile of "ann" is too large. Ignored.)",
                            R"(The directory's picture of "ann" is too large. Ignored.)"));
}

TEST_F(DirectorySync, skipsNamesThatAreInvalidAmbiguousOrLocal)
{
    const User admin = engine.addAdmin("admin");
    directory.addPeople({"ann", "Admin", "two words", "twin", "other"});
    directory.replace("other", "uid", {"Twin"});
    ASSERT_TRUE(synchronize());

    EXPECT_THAT(namesWith(UserStatus::Active), ElementsAre("admin", "ann"));
    EXPECT_EQ(user("admin"), admin);
    EXPECT_TRUE(log.contains("skipped 4 entries"));
}

TEST_F(DirectorySync, suspendsThoseWhoHaveLeftAndNeverBringsThemBack)
{
    engine.addUser("local");
    directory.addPeople({"ann", "bob"});
    ASSERT_TRUE(synchronize());

    directory.remove("bob");
    directory.replace("ann", "uid", {"anna", "ANN"});
    ASSERT_TRUE(synchronize());
    EXPECT_THAT(namesWith(UserStatus::Suspended), ElementsAre("bob"));
    EXPECT_THAT(namesWith(UserStatus::Active), ElementsAre("local", "ann", "anna"));

    directory.addPeople({"bob"});
    ASSERT_TRUE(synchronize());
    EXPECT_THAT(namesWith(UserStatus::Suspended), ElementsAre("bob"));
}

TEST_F(DirectorySync, leavesTheAccountOfAPredecessorAloneAndSuspendsIt)
{
    directory.addPeople({"ann", "bob", "carla"});
    options.m_userSyncIntervalInMillis = 1000;
    engine.settings()->setDirectoryServerOptions(options);
    const DirectoryServerSynchronizer synchronizer(engine.get(), directory.caBundlePath());
    const auto waitForTwoRuns = [&] {
        log.take();
        int count = 0;
        return waitUntil([&] {
            count += int(log.take(QtInfoMsg).filter("synchronisation finished").size());
            return count >= 2;
        });
    };
    ASSERT_TRUE(waitForTwoRuns());
    const User bob = user("bob"), carla = user("carla");

    directory.replace("ann", "uid", {"ann", "bob"});
    directory.replace("carla", "uid", {"carla", "bob"});
    directory.replace("carla", "givenName", {"Carla"});
    directory.remove("bob");
    ASSERT_TRUE(waitForTwoRuns());
    EXPECT_EQ(user("bob").m_status, UserStatus::Suspended);
    EXPECT_EQ(user("bob").m_properties, bob.m_properties);
    EXPECT_EQ(user("carla").m_userId, carla.m_userId);
    EXPECT_EQ(user("carla").m_properties.m_firstName, "Carla");
    EXPECT_THAT(namesWith(UserStatus::Active), ElementsAre("ann", "carla"));

    // Some directories give the names of an entry in any order.
    directory.addPeople({"dave"});
    ASSERT_TRUE(waitForTwoRuns());
    directory.replace("carla", "uid", {"dave", "carla"});
    directory.remove("dave");
    ASSERT_TRUE(waitForTwoRuns());
    EXPECT_THAT(namesWith(UserStatus::Active), ElementsAre("ann", "carla", "dave"));
}

TEST_F(DirectorySync, suspendsNobodyWhoseEntryIsThereTwiceWhileItIsMoved)
{
    directory.addPeople({"ann", "bob"});
    ASSERT_TRUE(synchronize());
    directory.addPeople({"copy"});
    for (const char* entry : {"bob", "copy"})
        directory.replace(entry, "uid", {"robert", "bob"});
    ASSERT_TRUE(synchronize());
    EXPECT_THAT(namesWith(UserStatus::Suspended), IsEmpty());
    EXPECT_TRUE(log.contains("so perhaps gone: 1 users"));
}

TEST_F(DirectorySync, changesNobodyWhosePhotographDoesNotCome)
{
    directory.addPeople({"ann"}, "title: Chief\njpegPhoto: old");
    ASSERT_TRUE(synchronize());
    directory.replace("ann", "jpegPhoto", {QByteArray(1'000'000, 'x')});
    directory.replace("ann", "title", {});

    Relay relay(options.m_hostPort.m_port);
    relay.cutAfter(500'000);
    options.m_hostPort.m_port = relay.port();
    const User ann = user("ann");
    ASSERT_TRUE(synchronize("synchronisation failed"));
    EXPECT_EQ(user("ann"), ann);
    EXPECT_EQ(pictureOf("ann"), "old");
}

TEST_F(DirectorySync, knowsWhomALogInWouldFindByWhateverSpelling)
{
    QStringList names = directory.addPeopleWithOtherSpellings();
    directory.addPeople({"ann"});
    const DirectoryServerUserSynchronizerUtil synchronizer(engine.get(), options.m_fieldMapping);
    for (const QString& name : names + QStringList{"ann", "gone"})
        std::ignore = synchronizer.sync(name, {}, "hash"); // as their log-ins have done

    User ann = user("ann");
    ann.m_userName = "Ann";
    engine.users()->updateUser(ann);
    ASSERT_TRUE(synchronize());

    names += {"Ann", "first"};
    EXPECT_THAT(namesWith(UserStatus::Active), UnorderedElementsAreArray(names));
    EXPECT_THAT(namesWith(UserStatus::Suspended), ElementsAre("gone"));
    for (const QString& name : std::as_const(names))
        EXPECT_EQ(user(name).m_properties.m_lastName, name == "second" ? "" : "Doe") << name.toStdString();

    ASSERT_TRUE(synchronize());
    EXPECT_THAT(events.take(), IsEmpty());
}

TEST_F(DirectorySync, doesNotMissSomebodyWhoCameDuringTheSearch)
{
    directory.addPeople({"ann"});
    ASSERT_TRUE(synchronize());

    // As by his first login, when the search has passed the place of his entry.
    directory.addPeople({"bob"});
    QTimer::singleShot(0, [this] {
        QTimer::singleShot(0, [this] {
            User late = engine.addUser("late");
            late.m_properties.m_isUserFromDirectoryServer = true;
            engine.users()->updateUser(late);
        });
    });
    ASSERT_TRUE(synchronize());
    EXPECT_THAT(namesWith(UserStatus::Active), UnorderedElementsAre("ann", "bob", "late"));
}

TEST_F(DirectorySync, suspendsNobodyIfMostAreMissingButTakesWhatThereIs)
{
    directory.addPeople({"ann", "bob", "carol"});
    ASSERT_TRUE(synchronize());
    directory.remove("bob");
    directory.remove("carol");
    directory.addPeople({"dave"});
    directory.replace("ann", "title", {"Chief"});

    ASSERT_TRUE(synchronize());
    EXPECT_TRUE(log.contains("2 of 3 active users are missing"));
    EXPECT_THAT(namesWith(UserStatus::Active), ElementsAre("ann", "bob", "carol", "dave"));
    EXPECT_EQ(user("ann").m_properties.m_jobTitle, "Chief");
}

TEST_F(DirectorySync, changesNothingOnTheWordOfADirectoryThatFailsOrIsLookedAtInTheWrongPlace)
{
    directory.addPeople({"ann", "bob", "carol"});
    ASSERT_TRUE(synchronize());

    const DirectoryServerOptions good = options;
    const auto expectNoChange = [&](const char* lastLine) {
        EXPECT_TRUE(synchronize(lastLine)) << lastLine;
        EXPECT_THAT(events.take(), IsEmpty()) << lastLine;
        options = good;
    };
    options.m_attrNameForUserAuth = "employeeNumber";
    expectNoChange("3 of 3 active users are missing");
    options.m_baseDnForUserAuth = "ou=nowhere,dc=example,dc=org";
    expectNoChange("synchronisation finished");
    options.m_adminPassword = "wrong-secret";
    expectNoChange("Invalid credentials");
    directory.stop();
    expectNoChange("synchronisation failed");
}

TEST_F(DirectorySync, takesWhatASearchCutShortHasFoundButSuspendsNobody)
{
    directory.addPeople({"ann", "bob", "carol"});
    ASSERT_TRUE(synchronize());

    DirectoryPeer limited({.m_entriesPerSearch = "3"});
    limited.addPeople({"dave", "ann", "bob", "carol"});
    options.m_hostPort = limited.options().m_hostPort;
    ASSERT_TRUE(synchronize());
    EXPECT_TRUE(log.contains("cut the search short"));
    EXPECT_THAT(namesWith(UserStatus::Active), ElementsAre("ann", "bob", "carol", "dave"));
}

TEST_F(DirectorySync, followsItsOptionsAndComesBackAfterTheInterval)
{
    const FaultyPeer silent(FaultyPeer::FallsSilent);
    const DirectoryServerSynchronizer synchronizer(engine.get(), directory.caBundlePath());
    DirectoryServerOptions toSilent = options;
    toSilent.m_hostPort.m_port = silent.port();

    for (bool* flag : {&toSilent.m_isUserSyncEnabled, &toSilent.m_isDirectoryServerEnabled}) {
        engine.settings()->setDirectoryServerOptions(toSilent);
        ASSERT_TRUE(waitUntil([&] { return silent.openCount() == 1; }));
        *flag = false;
        engine.settings()->setDirectoryServerOptions(toSilent);
        ASSERT_TRUE(waitUntil([&] { return silent.openCount() == 0; }));
        *flag = true;
    }

    options.m_userSyncIntervalInMillis = -1;
    engine.settings()->setDirectoryServerOptions(options);
    ASSERT_TRUE(waitUntil([&] { return log.contains("synchronisation finished"); }));
    directory.addPeople({"ann"});
    EXPECT_TRUE(waitUntil([&] { return !user("ann").isNull(); }));
    EXPECT_EQ(silent.acceptedCount(), 2);
    EXPECT_FALSE(log.contains("no answer in time"));
}

TEST_F(DirectorySync, makesUpInTheNextRunForWhatAFullDiskHasLost)
{
    directory.addPeople({"ann"});
    options.m_userSyncIntervalInMillis = 1000;
    engine.settings()->setDirectoryServerOptions(options);
    engine.storage()->commit();

    const DirectoryServerSynchronizer synchronizer(engine.get(), directory.caBundlePath());
    {
        const FullDisk fullDisk;
        ASSERT_TRUE(waitUntil([&] { return log.contains("does not take the changes"); }));
        EXPECT_FALSE(log.contains("synchronisation finished"));
    }
    ASSERT_TRUE(waitUntil([&] { return log.contains("synchronisation finished"); }));
    engine->clearStorageCache();
    EXPECT_FALSE(user("ann").isNull());
}
