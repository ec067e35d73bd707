#include "engine/users/UserEngine.h"
#include "engine/users/UserSessionSnapshotEngine.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSessionPool.h"
#include "support/server/ServerFixture.h"
#include "support/storage/FullDisk.h"

#include <QDateTime>

using namespace testing;

namespace {

struct Preservation : ServerFixture
{
    QStringList query(const QString& sql)
    {
        runPendingEvents(); // commits
        return database().query(sql);
    }

    int savedCount() { return query("SELECT COUNT(*) FROM USER_SESSION_SNAPSHOT").value(0).toInt(); }

    void save(const QByteArray& userSessionId, ClientType clientType, qint64 secondsAgo)
    {
        UserSessionSnapshotProperties properties;
        properties.m_clientType = clientType;
        properties.m_clientDeviceToken = "token";
        engine()->userSessionSnapshotEngine()->setUserSessionSnapshot(
            UserSessionSnapshot::of(userSessionId, ann.m_userId, properties,
                                    QDateTime::currentMSecsSinceEpoch() - secondsAgo * 1000));
    }

    QList<QByteArray> userSessionIds() const
    {
        QList<QByteArray> ids;
        for (const UserSession* session : server()->userSessionPool()->allUserSessions())
            ids += session->userSessionId();
        return ids;
    }

    const User ann = addUser("ann");
};

} // namespace

TEST_F(Preservation, bringsBackBrowsersAndReachablePhonesRestartAfterRestart)
{
    const QByteArray browser = logIn(ann, ClientType::Web).m_userSessionId;
    const QByteArray phone = logIn(ann, ClientType::iOS, "token").m_userSessionId;
    logIn(ann, ClientType::Android);
    logIn(ann, ClientType::Windows, "token");

    restart();
    EXPECT_TRUE(m_log.contains("2 UserSession-s restored from UserSessionSnapshot-s."));
    restart();
    EXPECT_THAT(userSessionIds(), UnorderedElementsAre(browser, phone));
    EXPECT_EQ(resume(phone).m_userId, ann.m_userId);
}

TEST_F(Preservation, savesEachPushSettingAtOnce)
{
    const LoggedInClient& phone = logIn(ann, ClientType::iOS);
    const std::function<void(UserSession*)> changes[] = {
        [](auto* s) { s->setClientDeviceToken("token"); },
        [](auto* s) { s->setVoIpDeviceToken("voice"); },
        [](auto* s) { s->setPushNotificationEncryptionKey("key"); },
        [](auto* s) {
            s->setUserPushNotificationOptions(UserPushNotificationOptions::of(false, FlatSet<qint8>{3}));
        },
    };
    for (const auto& change : changes) {
        const UserSessionSnapshotProperties before = sessionOf(phone)->properties();
        change(sessionOf(phone));
        const UserSessionSnapshotProperties after = sessionOf(phone)->properties();
        restart();
        ASSERT_TRUE(sessionOf(phone));
        EXPECT_EQ(sessionOf(phone)->properties(), after);
        EXPECT_NE(after, before);
    }
}

TEST_F(Preservation, forgetsASessionThatHasEnded)
{
    LoggedInClient& phone = logIn(ann, ClientType::Android, "token");
    sessionOf(phone)->setClientDeviceToken("");
    disconnect(phone);
    disconnect(logIn(ann, ClientType::Web));
    EXPECT_EQ(savedCount(), 0);
}

TEST_F(Preservation, doesNotReprieveTheSessionsOfASuspendedUser)
{
    UserSession* phone = sessionOf(logIn(ann, ClientType::iOS, "token"));
    User suspended = ann;
    suspended.m_status = UserStatus::Suspended;
    engine()->userEngine()->updateUser(suspended);
    phone->setClientDeviceToken("another");

    restart();
    EXPECT_THAT(userSessionIds(), IsEmpty());
}

TEST_F(Preservation, dropsWhatHasExpiredOrCannotExpire)
{
    save("fresh", ClientType::Web, 1700);
    save("stale", ClientType::Web, 1801);
    save("phone", ClientType::Android, 1801);
    save("desktop", ClientType::Windows, 0);
    save("", ClientType::Web, 0);

    restart();
    EXPECT_THAT(userSessionIds(), UnorderedElementsAre("fresh", "phone"));
    EXPECT_EQ(savedCount(), 2);
    EXPECT_TRUE(m_log.contains("Timeout is not defined, consider the UserSessionSnapshot expired"));
}

TEST_F(Preservation, writesOnlyTheDifferencesPeriodically)
{
    config().m_delays.sessionSaveMs = 50;
    restart();
    logIn(ann, ClientType::Web);
    UserSession* used = sessionOf(logIn(ann, ClientType::Web));
    settle();
    query("CREATE TABLE WRITTEN (ID)");
    query("CREATE TRIGGER NOTE AFTER INSERT ON USER_SESSION_SNAPSHOT BEGIN "
          "INSERT INTO WRITTEN VALUES (NEW.USER_SESSION_ID); END");

    save("stray", ClientType::Web, 0);
    used->expirer()->onUserSessionAccessedByClient();
    ASSERT_TRUE(waitUntil([&] { return savedCount() == 2 && query("SELECT ID FROM WRITTEN").size() > 1; }));
    settle();
    EXPECT_THAT(query("SELECT ID FROM WRITTEN"),
                ElementsAre(QByteArray("stray").toHex(), used->userSessionId().toHex()));
}

TEST_F(Preservation, survivesARestartOnAFullDisk)
{
    config().m_delays.sessionSaveMs = 50;
    const QByteArray browser = logIn(ann, ClientType::Web).m_userSessionId;
    const QByteArray phone = logIn(ann, ClientType::iOS, "token").m_userSessionId;
    save("stale", ClientType::Web, 1801);
    stop();
    {
        const FullDisk fullDisk;
        restart();
        EXPECT_THAT(userSessionIds(), UnorderedElementsAre(browser, phone));
        waitForLateEvents(); // and periodic saves
    }
    EXPECT_THAT(userSessionIds(), UnorderedElementsAre(browser, phone));
    EXPECT_TRUE(waitUntil([&] { return savedCount() == 2; }));
    restart();
    EXPECT_THAT(userSessionIds(), UnorderedElementsAre(browser, phone));
}

// The row is deleted on behalf of the session's destructor.
TEST_F(Preservation, survivesTheEndOfASessionOnAFullDisk)
{
    LoggedInClient& browser = logIn(ann, ClientType::Web);
    ASSERT_EQ(savedCount(), 1);
    {
        const FullDisk fullDisk;
        disconnect(browser);
    }
    EXPECT_TRUE(m_log.contains("DataLayerException"));
    EXPECT_TRUE(browser.waitUntilClosed());
    EXPECT_FALSE(sessionOf(browser));
}
