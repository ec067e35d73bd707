// What clients hear when the commit that they are waiting for fails.
#include "client_server_protocol/messages/Pictures.h"
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Presence.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "common/CommitQueue.h"
#include "engine/users/UserEngine.h"
#include "engine/users/UserPictureEngine.h"
#include "network_message_processor/NetworkMessageProcessor.h"
#include "server/TarnelServer.h"
#include "server/presence/PresenceStatusManager.h"
#include "server/sessions/UserSessionPool.h"
#include "support/server/ServerFixture.h"

using namespace client_server_protocol;
using testing::IsEmpty;

namespace {

class LostWrites : public ServerFixture
{
protected:
    // The statement succeeds, and breaks a rule that is checked at the commit.
    void failCommitsAfter(const QString& statement)
    {
        runPendingEvents();
        database().query("CREATE TABLE OBSTACLE (USER_ID REFERENCES USER DEFERRABLE INITIALLY DEFERRED)");
        database().query("CREATE TRIGGER FAIL AFTER " + statement
                         + " BEGIN INSERT INTO OBSTACLE VALUES (-1); END");
    }

    const User m_ann = addUser("ann");
    const User m_bob = addUser("bob");
    const Room m_room = addPublicRoom({m_ann, m_bob});
};

TEST_F(LostWrites, areNeitherAnsweredAsStoredNorAnnouncedNorRemembered)
{
    LoggedInClient& ann = logIn(m_ann);
    LoggedInClient& bob = logIn(m_bob);
    failCommitsAfter("INSERT ON TEXT_MESSAGE");

    const auto response = ann.ask<CreateTextMessageRequest>(m_room.m_roomId, 0, TextMessageType::Regular,
                                                            TextMarkupType::TextPlain, "Lost", QByteArray());
    EXPECT_EQ(response.error().errorText(), "Internal server error.");
    EXPECT_THAT(bob.takeAll<TextMessageCreatedEvent>(), IsEmpty());
    EXPECT_TRUE(bob.ask<DeleteTextMessageRequest>(1).error().errorText().contains("not found"));
}

TEST_F(LostWrites, takeNoNewsOfWhatIsNotStoredWithThem)
{
    logIn(m_ann);
    LoggedInClient& bob = logIn(m_bob);
    failCommitsAfter("INSERT ON TEXT_MESSAGE");

    server()->presenceStatusManager()->setUserDefinedPresenceStatus(m_ann.m_userId, PresenceStatus::Away);
    addTextMessage(m_ann, m_room);
    bob.waitFor<PresenceStatusChangedEvent>();
    EXPECT_THAT(bob.takeAll<TextMessageCreatedEvent>(), IsEmpty());
}

TEST_F(LostWrites, leaveNoSessionOfALoginAndAConnectionThatMayTryAgain)
{
    failCommitsAfter("INSERT ON USER_SESSION_SNAPSHOT");
    TestClient& client = connectClient();
    const auto logInAs = [&](ClientType type) {
        return client.ask<LoginRequest>("ann", "ann", type, "token", true);
    };

    const LoginResponse refusal = logInAs(ClientType::Android);
    EXPECT_EQ(refusal.status(), LoginResponseStatus::UnknownError);
    EXPECT_TRUE(refusal.userSessionId().isEmpty());
    EXPECT_EQ(server()->userSessionPool()->userSessionCount(), 0);
    EXPECT_TRUE(client.askForServerError(LogoutRequest(1)).startsWith("You need to login first"));

    EXPECT_EQ(logInAs(ClientType::Windows).status(), LoginResponseStatus::Success);
    EXPECT_FALSE(client.ask<LogoutRequest>().error().hasError());
}

TEST_F(LostWrites, doNotTouchTheAnswersOfThoseWhoWriteNothing)
{
    LoggedInClient& ann = logIn(m_ann);
    engine()->userPictureEngine()->createOrUpdateUserPicture(m_ann.m_userId, "picture", {});
    failCommitsAfter("INSERT ON TEXT_MESSAGE");
    addTextMessage(m_ann, m_room);
    TcpConnection* connection = sessionOf(ann)->connection();
    networkMessageProcessor()->onNetworkMessage(TcpPingRequest(7, 0, 0), connection);
    networkMessageProcessor()->onNetworkMessage(
        LatestTextMessagesInRoomRequest(8, m_room.m_roomId, 0, /*maxTextMessagesLimit=*/10), connection);
    // Its thumbnail is made on another thread, and comes after the commit.
    networkMessageProcessor()->onNetworkMessage(UserThumbnailsRequest(9, {m_ann.m_userId}), connection);

    ann.waitFor<TcpPingResponse>([](const auto& response) { return response.requestId() == 7; });
    EXPECT_TRUE(ann.waitFor<LatestTextMessagesInRoomResponse>().textMessages().isEmpty());
    EXPECT_TRUE(ann.waitFor<UserThumbnailsResponse>().userThumbnails().contains(m_ann.m_userId));
    EXPECT_TRUE(m_log.contains("; COMMIT"));
}

TEST_F(LostWrites, makeALogoutFailThatARestartWouldUndo)
{
    LoggedInClient& phone = logIn(m_ann, ClientType::Android, "token");
    failCommitsAfter("DELETE ON USER_SESSION_SNAPSHOT");
    EXPECT_EQ(phone.ask<LogoutRequest>().error().errorText(), "Internal server error.");
    EXPECT_TRUE(phone.waitUntilClosed());
}

TEST_F(LostWrites, endNoSessionForAPasswordThatHasNotChanged)
{
    LoggedInClient& ann = logIn(m_ann);
    failCommitsAfter("UPDATE ON USER");
    User changed = m_ann;
    changed.m_passwordHash = User::passwordHash("another");
    ASSERT_TRUE(engine()->userEngine()->updateUser(changed));
    ASSERT_TRUE(sessionOf(ann)->isEnding());

    ASSERT_TRUE(waitUntil([&] { return m_log.contains("; COMMIT"); }));
    EXPECT_FALSE(sessionOf(ann)->isEnding());
}

TEST_F(LostWrites, spareNoSessionWhenTheNextChangeOfThePasswordIsStored)
{
    LoggedInClient& ann = logIn(m_ann);
    User changed = m_ann;
    changed.m_passwordHash = User::passwordHash("lost");
    ASSERT_TRUE(engine()->userEngine()->updateUser(changed));
    engine()->commitQueue()->onRolledBack(); // as when SQLite drops the transaction in the middle of a pass
    changed.m_passwordHash = User::passwordHash("stored");
    ASSERT_TRUE(engine()->userEngine()->updateUser(changed));

    EXPECT_TRUE(ann.waitUntilClosed());
}

} // namespace
