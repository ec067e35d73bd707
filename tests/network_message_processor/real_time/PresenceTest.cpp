/*
 * Sends presence, intercom, typing and nudge messages through connected clients and checks both
 * the answers and who else hears of them. A sender acts first, then one recipient waits for the
 * event, then the remaining inboxes are compared by client name. The waiting client's copy is
 * taken out of its inbox, so that client is missing from the list that follows. The order of these
 * steps is therefore part of what each test expects.
 */
#include "client_server_protocol/messages/Presence.h"
#include "../AccountFixture.h"
#include "client_server_protocol/messages/Calls.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSession.h"
#include "server/sessions/UserSessionPool.h"

#include <QRandomGenerator>

using namespace testing;

namespace {

using PresenceRequests = AccountFixture;

TEST_F(PresenceRequests, showRoomMatesAndOneselfAndToAnAdministratorEverybody)
{
    // An empty set asks for everybody whom the client may see, a filled one only for those named.
    const auto seenBy = [](TestClient& client, const FlatSet<qint64>& userIds = {}) {
        return client.ask<PresenceStatusesRequest>(userIds).presenceStatuses().keys();
    };

    EXPECT_THAT(seenBy(bobs), ElementsAre(ann.m_userId, bob.m_userId));
    EXPECT_THAT(seenBy(eves), ElementsAre(eve.m_userId));
    EXPECT_THAT(seenBy(roots), SizeIs(4));
    // Eve exists but shares no room with Bob, and the third id belongs to nobody. Both are left
    // out in the same way, without an error.
    EXPECT_THAT(seenBy(bobs, {ann.m_userId, eve.m_userId, NoSuchId}), ElementsAre(ann.m_userId));
    EXPECT_THAT(seenBy(bobs, {eve.m_userId}), IsEmpty());
}

TEST_F(PresenceRequests, idlenessAndAChosenStatusReachTheUsersObservers)
{
    // The administrator waits first, which takes his event away and leaves just the members'
    // clients to be listed. The question at the end shows that the status is stored and not merely
    // announced.
    const auto expectBobIs = [&](PresenceStatus status) {
        const PresenceStatuses expected{{bob.m_userId, status}};
        EXPECT_EQ(roots.waitFor<PresenceStatusChangedEvent>().presenceStatuses(), expected);
        EXPECT_EQ(whoHeard<PresenceStatusChangedEvent>(), theMembers);
        EXPECT_EQ(anns.ask<PresenceStatusesRequest>(FlatSet{bob.m_userId}).presenceStatuses(), expected);
    };

    EXPECT_EQ(outcome(bobs, make<SetIdleStateRequest>(true)), "");
    expectBobIs(PresenceStatus::Away);
    EXPECT_EQ(outcome(bobs, make<SetIdleStateRequest>(false)), "");
    expectBobIs(PresenceStatus::Available);
    EXPECT_EQ(outcome(bobs, make<SetPresenceStatusRequest>(PresenceStatus::Sleeping)), "");
    expectBobIs(PresenceStatus::Sleeping);
}

// Somebody may listen in a great many rooms, and his room-mates still hear of the others.
TEST_F(PresenceRequests, intercomSummariesEndWhereTheAnswerIsFull)
{
    // As qint64 one set is 1.6 MB, so the four sets of one user come to 6.4 MB and those of both
    // users to 12.8 MB. Random ids hardly compress, and the fixed seed gives the same ones in each
    // run.
    QList<qint64> roomIds(200'000);
    QRandomGenerator(1).fillRange(reinterpret_cast<quint64*>(roomIds.data()), roomIds.size());
    const FlatSet<qint64> ids(roomIds);
    for (const User& user : {ann, bob}) {
        for (UserSession* session : server()->userSessionPool()->userSessionsByUserId(user.m_userId))
            session->setUserIntercomSummary(UserIntercomSummary::of(user.m_userId, ids, ids, ids, ids));
    }
    EXPECT_THAT(bobs.ask<UserIntercomSummariesRequest>().userIntercomSummaries(), SizeIs(1));
}

TEST_F(PresenceRequests, typingReachesTheRoomsOtherSessionsAndOnlyInOnesOwnName)
{
    const TypingStateBroadcast annTypes(ann.m_userId, roomId, true, 7, 9);

    anns.send(annTypes);
    EXPECT_EQ(bobs.waitFor<TypingStateBroadcast>().toArgs().data(), annTypes.toArgs().data());
    // Bob's copy is already taken, and the sending connection gets none, but the sender's other
    // session does.
    EXPECT_THAT(whoHeard<TypingStateBroadcast>(), ElementsAre("annsPhone"));

    // Bob claims to be Ann here, which is dropped without an event. Nothing is heard of it, so he
    // has to catch up before empty inboxes prove anything.
    bobs.send(annTypes);
    bobs.catchUp();
    EXPECT_NE(eves.askForServerError(TypingStateBroadcast(eve.m_userId, roomId, true, -1, -1)), "");
    EXPECT_THAT(whoHeard<TypingStateBroadcast>(), IsEmpty());
    EXPECT_THAT(roots.takeAll<TypingStateBroadcast>(), IsEmpty());
}

TEST_F(PresenceRequests, aNudgeReachesTheNamedMembersOnly)
{
    // Eve is not in the room. Naming her is no error, she is just passed over.
    EXPECT_EQ(outcome(bobs, make<SendNudgeRequest>(roomId, FlatSet{ann.m_userId, eve.m_userId})), "");
    const NudgeEvent nudge = anns.waitFor<NudgeEvent>();
    EXPECT_EQ(nudge.roomId(), roomId);
    EXPECT_EQ(nudge.senderUserId(), bob.m_userId);
    EXPECT_THAT(whoHeard<NudgeEvent>(), ElementsAre("annsPhone"));

    EXPECT_EQ(outcome(bobs, make<SendNudgeRequest>(roomId, FlatSet{bob.m_userId})), "");
    EXPECT_NE(outcome(eves, make<SendNudgeRequest>(roomId, FlatSet{ann.m_userId})), "");
    EXPECT_THAT(whoHeard<NudgeEvent>(), ElementsAre("bob"));
}

} // namespace
