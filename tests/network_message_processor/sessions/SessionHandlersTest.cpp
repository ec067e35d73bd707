/*
 * Checks how sessions are listed and ended by their owner, by an administrator and by a stranger.
 * The fixture logs ann in on two devices, and bob and an admin on one each; the tests then ask
 * from one of these connections and watch what happens to the others. Sessions are named by their
 * hash in requests and answers alike.
 */
#include "client_server_protocol/messages/Sessions.h"
#include "server/sessions/UserSession.h"
#include "support/server/ServerFixture.h"

using namespace client_server_protocol;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr quint32 Loopback = 0x7f000001;

class OwnSessions : public ServerFixture
{
protected:
    static QByteArray hashOf(const LoggedInClient& client)
    {
        return NetworkMessage::userSessionIdHash(client.m_userSessionId);
    }

    UserSessionInfo infoOf(const LoggedInClient& client, quint32 address, ClientType clientType) const
    {
        return UserSessionInfo::of(hashOf(client), sessionOf(client)->createdUtcMillis(), address,
                                   clientType);
    }

    // An empty text means that the session was ended. A lost answer gets a text of its own, since
    // it would otherwise look like success.
    static QString errorOfEnding(const LoggedInClient& victim, TestClient& by)
    {
        const DeleteUserSessionResponse response = by.ask<DeleteUserSessionRequest>(hashOf(victim));
        return response.isNull() ? "no answer" : response.error().errorText();
    }

    const User m_ann = addUser("ann");
    // The members are initialised in the order of their declaration, so the desktop logs in before
    // the phone. The expected list, newest first, depends on that.
    LoggedInClient& m_desktop = logIn(m_ann, ClientType::Windows);
    LoggedInClient& m_phone = logIn(m_ann, ClientType::Android, "token");
    LoggedInClient& m_bob = logIn(addUser("bob"));
    LoggedInClient& m_admin = logIn(addAdmin("admin"));
};

TEST_F(OwnSessions, areListedNewestFirstForTheUserAndForAnAdministrator)
{
    // The phone's session outlives its connection: it is still listed, with the address 0.
    disconnect(m_phone);

    for (TestClient* asker : {&m_desktop, &m_admin}) {
        const UserSessionInfosResponse response = asker->ask<UserSessionInfosRequest>(m_ann.m_userId);
        EXPECT_EQ(response.userId(), m_ann.m_userId);
        EXPECT_THAT(response.userSessionInfos(),
                    ElementsAre(infoOf(m_phone, 0, ClientType::Android),
                                infoOf(m_desktop, Loopback, ClientType::Windows)));
    }
    EXPECT_EQ(m_bob.askForServerError(UserSessionInfosRequest(1, m_ann.m_userId)), "Permission denied.");

    // For an administrator an unknown user is no error; he gets the id back with an empty list.
    const UserSessionInfosResponse unknown = m_admin.ask<UserSessionInfosRequest>(999);
    EXPECT_EQ(unknown.userId(), 999);
    EXPECT_THAT(unknown.userSessionInfos(), IsEmpty());
}

TEST_F(OwnSessions, areEndedFromAnotherDeviceOrFromThemselves)
{
    EXPECT_EQ(errorOfEnding(m_phone, m_desktop), "");
    EXPECT_TRUE(m_phone.waitUntilClosed());
    EXPECT_EQ(m_desktop.waitFor<UserSessionDeletedEvent>().userSessionIdHash(), hashOf(m_phone));
    EXPECT_EQ(errorOfEnding(m_phone, m_desktop), ""); // it is gone, which is what was asked

    // A device may end its own session. The answer still arrives before the connection closes.
    EXPECT_EQ(errorOfEnding(m_desktop, m_desktop), "");
    EXPECT_TRUE(m_desktop.waitUntilClosed());
}

TEST_F(OwnSessions, areEndedByAnAdministratorAndByNobodyElse)
{
    EXPECT_EQ(errorOfEnding(m_phone, m_bob), "Permission denied.");
    m_phone.catchUp();
    EXPECT_NE(sessionOf(m_phone), nullptr);

    EXPECT_EQ(errorOfEnding(m_phone, m_admin), "");
    EXPECT_TRUE(m_phone.waitUntilClosed());
    EXPECT_NE(sessionOf(m_desktop), nullptr);
}

} // namespace
