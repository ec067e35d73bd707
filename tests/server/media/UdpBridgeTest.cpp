// What the relay must learn of changes that no client can bring about at will.
#include "../Office.h"

#include "client_server_protocol/messages/Presence.h"
#include "client_server_protocol/messages/Video.h"
#include "client_server_protocol/messages/Voice.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "support/client/UdpTestClient.h"
#include "support/storage/Entities.h"
#include "support/storage/FullDisk.h"

#include <QDeadlineTimer>
#include <QThread>

namespace {

struct UdpBridge : Office
{
    UdpTestClient& switchOn(LoggedInClient& client)
    {
        const FlatSet<qint64> rooms{room.m_roomId};
        client.ask<SetUserIntercomSummaryRequest>(rooms, rooms, rooms, rooms);
        UdpTestClient& udp =
            udps.emplace_back(port(), client.m_userSessionId, sessionOf(client)->udpCryptKey());
        udp.catchUp();
        return udp;
    }

    bool isHeard(UdpTestClient& speaker, UdpTestClient& listener)
    {
        speaker.send(TransmitOpusFrameCommand(room.m_roomId, TarnelAudioFrame::of("voice", 1, 1)));
        speaker.catchUp();
        return !listener.takeAll<OpusFrameEvent>().isEmpty();
    }

    std::deque<UdpTestClient> udps;
};

TEST_F(UdpBridge, changesAKeyInTheMiddleOfACall)
{
    config().m_delays.udpCryptKeyMs = 500;
    restart();
    LoggedInClient& caller = logIn(ann);
    const FlatSet<qint64> rooms{room.m_roomId}, none;
    caller.ask<SetUserIntercomSummaryRequest>(rooms, rooms, none, none);
    sessionOf(caller)->setUserSessionDiagnosticSettings(
        UserSessionDiagnosticSettings::of(true, false, false));

    // Between a look at the key and the echo the event loop does not run, so the key cannot change again.
    const auto waitForOwnVoice = [&](UdpTestClient& udp) {
        const int countBefore = udp.datagramCount();
        udp.send(TransmitOpusFrameCommand(room.m_roomId, TarnelAudioFrame::of("voice", 1, 1)));
        for (const QDeadlineTimer end(30'000); udp.datagramCount() == countBefore && !end.hasExpired();)
            QThread::yieldCurrentThread();
        udp.waitFor<OpusFrameEvent>();
    };
    const QByteArray oldKey = sessionOf(caller)->udpCryptKey();
    UdpTestClient udp(port(), caller.m_userSessionId, oldKey),
        outdated(port(), caller.m_userSessionId, oldKey);
    waitForOwnVoice(udp);

    const auto isPresent = [&](const UdpCryptKeyChangedEvent& event) {
        return event.udpCryptKey() != oldKey && event.udpCryptKey() == sessionOf(caller)->udpCryptKey();
    };
    udp.setKey(caller.waitFor<UdpCryptKeyChangedEvent>(isPresent).udpCryptKey());
    outdated.send(TransmitOpusFrameCommand(room.m_roomId, TarnelAudioFrame()));
    waitForOwnVoice(udp);
    EXPECT_EQ(outdated.datagramCount(), 0);
}

TEST_F(UdpBridge, servesASessionThatWasRestored)
{
    const QByteArray userSessionId = logIn(ann, ClientType::Android, "token").m_userSessionId;
    restart();
    EXPECT_TRUE(isHeard(switchOn(resume(userSessionId)), switchOn(logIn(bob))));
}

TEST_F(UdpBridge, forgetsChangesOfMembershipThatWereNotStored)
{
    UdpTestClient &annsUdp = switchOn(anns), &bobsUdp = switchOn(bobs);
    UserToRoomRelationEngine* memberships = engine()->userToRoomRelationEngine();
    ASSERT_TRUE(memberships->createUserToRoomRelation(makeMembership(eve.m_userId, room.m_roomId)));
    ASSERT_TRUE(memberships->deleteUserToRoomRelationByUserIdAndRoomId(ann.m_userId, room.m_roomId));
    const FlatSet<qint64> rooms{room.m_roomId};
    sessionOf(eves)->setUserIntercomSummary(
        UserIntercomSummary::of(eve.m_userId, rooms, rooms, rooms, rooms));
    {
        const FullDisk fullDisk;
        ASSERT_TRUE(
            waitUntil([&] { return memberships->userIdsByRoomId(room.m_roomId).contains(ann.m_userId); }));
    }
    UdpTestClient evesUdp(port(), eves.m_userSessionId, sessionOf(eves)->udpCryptKey());

    EXPECT_FALSE(isHeard(evesUdp, bobsUdp));
    EXPECT_FALSE(isHeard(bobsUdp, evesUdp));
    EXPECT_TRUE(isHeard(annsUdp, bobsUdp));
    bobs.ask<TransmitVideoFrameRequest>(TarnelVideoFrame());
    EXPECT_THAT(eves.takeAll<VideoFrameEvent>(), IsEmpty());
}

} // namespace
