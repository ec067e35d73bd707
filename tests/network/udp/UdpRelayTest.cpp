// The relay alone, told of sessions and rooms by the test.
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Voice.h"
#include "common/LogBudget.h"
#include "common/RandomUtil.h"
#include "network/udp/UdpDatagramProcessor.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/client/UdpTestClient.h"

#include <QNetworkDatagram>

using namespace client_server_protocol;
using namespace testing;

namespace {

using Rooms = FlatSet<qint64>;

constexpr qint64 Lobby = 5, Kitchen = 6, Attic = 7;
// Stands in the place of a room ID and means the rooms that the speaker's intercom summary lets
// him talk to.
constexpr qint64 IntercomRooms = -1;
const TarnelAudioFrame Frame = TarnelAudioFrame::of("voice", 17, 4711);
const OldTarnelAudioFrame OldFrame = OldTarnelAudioFrame::of("voice", 17, 4711);

// What the relay and a client both have to know of a session. The hash is computed from the ID, so
// it has to be declared after it. The client is added last, once the relay has been told of the
// session.
struct Session
{
    const QByteArray id = RandomUtil::randomByteArray(32);
    const QByteArray hash = NetworkMessage::userSessionIdHash(id);
    const QByteArray key = AesCrypt::generateCryptKey();
    std::optional<UdpTestClient> udp;
};

struct UdpRelay : Test
{
    UdpRelay() { listen(host); }

    void listen(const QHostAddress& address)
    {
        // Lets the system choose a free port and gives it up again, so that the relay can be told
        // a definite one.
        QUdpSocket probe;
        ASSERT_TRUE(probe.bind(address));
        port = probe.localPort();
        probe.close();
        // Removes the line of an earlier start, which would end the wait below too soon.
        log.take();
        relay.restartUdpListener(HostPort(address.toString(), port));
        ASSERT_TRUE(waitUntil([&] { return log.contains("Successfully bound to "); }));
    }

    // Of a member of the lobby and the kitchen.
    Session& join(qint64 userId, const Rooms& listen = {Lobby}, const Rooms& talk = {Lobby})
    {
        Session& session = sessions.emplace_back();
        // The session has to exist before its key, summary and rooms can be attached to it. The
        // client comes last: its first ping can be answered only with the key known, and it tells
        // the relay where to send the frames.
        relay.onUserSessionCreated(userId, session.id, session.hash);
        relay.onUserSessionUdpCryptKeyChanged(session.id, session.key);
        relay.onUserSessionUserIntercomSummaryChanged(
            session.id, UserIntercomSummary::of(userId, listen, talk, Rooms(), Rooms()));
        relay.onUserRoomChanged(userId, Lobby, AudioRole::Speaker);
        relay.onUserRoomChanged(userId, Kitchen, AudioRole::Speaker);
        session.udp.emplace(port, session.id, session.key, host).catchUp();
        return session;
    }

    // The places, in the order of joining, of the sessions that get the frame, once for each copy.
    QList<int> whoHears(Session& speaker, qint64 roomId)
    {
        speaker.udp->send(TransmitOpusFrameCommand(roomId, Frame));
        // The speaker's ping is sent after the frame, so once it is answered the relay has dealt
        // with the frame as well.
        speaker.udp->catchUp();
        QList<int> places;
        for (size_t i = 0; i < sessions.size(); ++i)
            places += QList<int>(sessions[i].udp->takeAll<OpusFrameEvent>().size(), int(i));
        return places;
    }

    LogCapture log;
    QHostAddress host{"127.0.0.3"}; // where no server of another test listens
    quint16 port = 0;
    UdpDatagramProcessor relay;
    // A deque, because join returns references that must stay valid when further sessions are
    // added.
    std::deque<Session> sessions;
};

TEST_F(UdpRelay, speaksTheBytesThatClientsKnow)
{
    Session& ann = join(1);
    const QByteArray id = hex("18 20000000") + ann.id;
    // A well-formed item that the relay does not need. It stands once at the end of the encrypted
    // list and once behind the block, and must be passed over in both places.
    const QByteArray ignoredItem = hex("06 01000000");
    // The lengths are in four bytes, the lowest first. The session ID takes 1 + 4 + 32 = 37 bytes,
    // the message 5 + 7 and the extra item 5, together 54. Encryption adds 16, which gives the 70
    // = 0x46 stated in front of the block.
    const QByteArray block =
        AesCrypt().encrypt(id + hex("18 07000000 7d01 06 07000000") + ignoredItem, ann.key);
    QUdpSocket socket;
    ASSERT_TRUE(socket.bind(host));

    socket.writeDatagram(hex("18 10000000") + ann.hash + hex("18 46000000") + block + ignoredItem, host,
                         port);

    // The datagram comes from another socket than the one ann joined with, and the answer has to
    // go to this one.
    ASSERT_TRUE(waitUntil([&] { return socket.hasPendingDatagrams(); }));
    // The 7 of the ping returns in the answer, whose length is 2 + 5 + 5 = 12 = 0x0c.
    EXPECT_EQ(AesCrypt().decrypt(socket.receiveDatagram().data(), ann.key),
              id + hex("18 0c000000 7e01 06 07000000 18 00000000"));
}

TEST_F(UdpRelay, reservesOnlyAFreePortAndHoldsItFromThenOn)
{
    QUdpSocket rival;
    ASSERT_TRUE(rival.bind(host, 0, QUdpSocket::DontShareAddress));
    // The clients of this test must use this port and no longer the one from the constructor.
    port = rival.localPort();
    const HostPort hostPort(host.toString(), port);
    EXPECT_FALSE(relay.tryToReserve(hostPort));

    rival.close();
    ASSERT_TRUE(relay.tryToReserve(hostPort));
    EXPECT_FALSE(rival.bind(host, port, QUdpSocket::DontShareAddress));

    // The relay now has to listen on the port that it holds itself, without being stopped by its
    // own reservation.
    relay.restartUdpListener(hostPort);
    Session& ann = join(1);
    join(2);
    EXPECT_THAT(whoHears(ann, Lobby), ElementsAre(1));
}

TEST_F(UdpRelay, numbersEachStreamThatSomebodyHears)
{
    Session &ann = join(1, {}, {Lobby}), &bob = join(2, {Lobby}, {Lobby});

    // Ann listens to no room, so nobody hears this frame and it must not use up a stream number.
    bob.udp->send(TransmitOpusFrameCommand(Lobby, Frame));
    bob.udp->catchUp();
    // The older command names no room and goes to the intercom rooms. It opens stream 1, the Lobby
    // then gets 2, and the next frame to the intercom rooms continues stream 1, hence 2, 1, 2
    // below.
    ann.udp->send(TransmitAudioFrameCommand(OldFrame));
    for (const qint64 roomId : {Lobby, IntercomRooms, Lobby})
        ann.udp->send(TransmitOpusFrameCommand(roomId, Frame));

    const auto older = bob.udp->waitFor<AudioFrameEvent>();
    EXPECT_EQ(std::tuple(older.senderUserId(), older.audioChannelId(), older.audioFrame()),
              std::tuple(1, 1, OldFrame));
    for (const int ssrc : {2, 1, 2}) {
        const auto opus = bob.udp->waitFor<OpusFrameEvent>();
        EXPECT_EQ(std::tuple(opus.senderUserId(), opus.ssrc(), opus.audioFrame()),
                  std::tuple(1, ssrc, Frame));
    }
}

TEST_F(UdpRelay, isHeardOnceByEachListeningSessionOfAMember)
{
    Session& ann = join(1, {Lobby}, {Lobby, Kitchen});
    join(1, {Lobby});
    join(2, {Lobby, Kitchen});
    join(3, {Kitchen});
    join(4, {});
    join(5, {Attic});
    relay.onUserRoomChanged(5, Attic, AudioRole::Speaker);

    // The session at place 2 listens to both rooms and still gets one copy. Place 1 is another
    // session of the speaker's own user and hears her; only the speaking session is left out.
    EXPECT_THAT(whoHears(ann, IntercomRooms), ElementsAre(1, 2, 3));
    EXPECT_THAT(whoHears(ann, Kitchen), ElementsAre(2, 3));
    // The speaker's summary lets him talk only to the Lobby, but that matters just for the
    // intercom rooms. Naming a room needs membership alone, which ann lacks for the Attic.
    EXPECT_THAT(whoHears(sessions[2], Kitchen), ElementsAre(3));
    EXPECT_THAT(whoHears(ann, Attic), IsEmpty());

    // With the echo on, the speaking session is treated like any other listener, so place 0
    // appears.
    relay.onUserSessionIsVoiceEchoEnabledChanged(ann.id, true);
    EXPECT_THAT(whoHears(ann, Lobby), ElementsAre(0, 1, 2));

    // He still has the Lobby among the rooms he listens to, but as an outsider he no longer hears
    // it.
    relay.onUserRoomChanged(2, Lobby, AudioRole::Outsider);
    EXPECT_THAT(whoHears(ann, Lobby), ElementsAre(0, 1));

    // As a silent member she may not talk in the Kitchen, so only the Lobby is left of her
    // intercom rooms, and places 2 and 3 drop out.
    relay.onUserRoomChanged(1, Kitchen, AudioRole::SilentMember);
    EXPECT_THAT(whoHears(ann, IntercomRooms), ElementsAre(0, 1));
}

TEST_F(UdpRelay, reachesMoreListenersThanOneBatchHolds)
{
    for (int userId = 1; userId <= 70; ++userId)
        join(userId);
    // Everybody but the speaker, so a batch lost, cut short or sent twice would change the number.
    EXPECT_THAT(whoHears(sessions[0], Lobby), SizeIs(69));
}

TEST_F(UdpRelay, followsAClientToHisNewAddress)
{
    Session &ann = join(1), &bob = join(2);
    UdpTestClient moved(port, bob.id, bob.key, host);
    // The ping proves the session from a new socket, and from then on the relay must send there.
    moved.catchUp();
    const int countBefore = bob.udp->datagramCount();

    ann.udp->send(TransmitOpusFrameCommand(Lobby, Frame));

    EXPECT_EQ(moved.waitFor<OpusFrameEvent>().audioFrame(), Frame);
    EXPECT_EQ(bob.udp->datagramCount(), countBefore);
}

TEST_F(UdpRelay, answersEachClientFromTheAddressThatHeUses)
{
    listen(QHostAddress::AnyIPv4);
    Session& ann = join(1);
    host = QHostAddress("127.0.0.4");
    Session& bob = join(2);

    ann.udp->send(TransmitOpusFrameCommand(Lobby, Frame));

    bob.udp->waitFor<OpusFrameEvent>();
    EXPECT_EQ(bob.udp->lastSenderAddress(), host);
}

TEST_F(UdpRelay, worksOverIpV6)
{
    host = QHostAddress::LocalHostIPv6;
    if (!QUdpSocket().bind(host))
        GTEST_SKIP() << "This machine has no IPv6.";
    listen(host);
    join(1);
    EXPECT_THAT(whoHears(join(2), Lobby), ElementsAre(0));
}

TEST_F(UdpRelay, knowsAKeyAsSoonAsItIsToldHoweverBusyItIs)
{
    Session &ann = join(1), &bob = join(2);
    // Bob is no member of the Attic, so these frames cost the relay work but reach nobody.
    const QByteArray noise = bob.udp->datagramOf(TransmitOpusFrameCommand(Attic, Frame));

    for (int round = 0; round < 50; ++round) {
        for (int i = 0; i < 40; ++i)
            bob.udp->sendRaw(noise);
        const QByteArray key = AesCrypt::generateCryptKey();
        ann.udp->setKey(key);
        const QByteArray first = ann.udp->datagramOf(TransmitOpusFrameCommand(Lobby, Frame));
        // The frame is already encrypted and follows the new key immediately, with up to 40
        // datagrams waiting before it. If the relay learned of the key only later, the frame could
        // not be decrypted and bob would wait in vain.
        relay.onUserSessionUdpCryptKeyChanged(ann.id, key);
        ann.udp->sendRaw(first);
        bob.udp->waitFor<OpusFrameEvent>();
    }
}

TEST_F(UdpRelay, dropsWhatProvesNoSessionAndLeavesItsAddress)
{
    Session &ann = join(1), &bob = join(2), &ended = join(3);
    relay.onUserSessionIsAboutToBeDestroyed(ended.id);
    // Has a key of its own that the relay is never told, so even its correct datagrams prove
    // nothing.
    Session keyless;
    relay.onUserSessionCreated(4, keyless.id, keyless.hash);

    const UdpPingRequest ping(7);
    const QByteArray good = bob.udp->datagramOf(ping);
    // Makes datagrams with the right hash and the right key, so that only the content can be the
    // reason to drop them.
    const auto underBobsKey = [&](const QByteArray& content) {
        return ClientDatagram{bob.hash, AesCrypt().encrypt(content, bob.key)}.toByteArray();
    };
    // Each entry breaks one condition: the outer format, the block, the list within it, the
    // session ID, the key or the session itself. The ID of ann under bob's key matters most, since
    // otherwise one user could speak for another.
    QByteArrayList bad{
        RandomUtil::randomByteArray(65'000),
        ClientDatagram{bob.hash, RandomUtil::randomByteArray(65'000)}.toByteArray(),
        ClientDatagram{bob.hash, "short"}.toByteArray(),
        good + "no item",
        underBobsKey("no list"),
        underBobsKey(hex("18 20000000") + ann.id),
        underBobsKey(hex("18 1f000000") + bob.id.first(31)),
        UdpTestClient(port, bob.id, ann.key).datagramOf(ping),
        UdpTestClient(port, keyless.id, keyless.key).datagramOf(ping),
        ended.udp->datagramOf(ping),
    };
    // Adds each proper beginning of a good datagram, from the empty one to the one that lacks a
    // single byte.
    for (int size = 0; size < good.size(); ++size)
        bad += good.first(size);

    UdpTestClient stranger(port, {}, {}, host);
    for (const QByteArray& datagram : bad) {
        stranger.sendRaw(datagram);
        // Waits until the relay has handled the datagram, so that none is lost in a full socket
        // buffer and the test passes for that reason.
        ann.udp->catchUp();
    }
    ann.udp->send(TransmitOpusFrameCommand(Lobby, Frame));

    // Some of the bad datagrams carried bob's hash. That he still gets the frame here shows that
    // they did not move his address to the stranger.
    bob.udp->waitFor<OpusFrameEvent>();
    EXPECT_EQ(stranger.datagramCount(), 0);
    EXPECT_EQ(ended.udp->datagramCount(), 1); // the answer to its first ping
    EXPECT_THAT(log.take(QtWarningMsg),
                ElementsAre("Insufficient input data", "UdpConnection not found by userSessionIdHash"));
}

TEST_F(UdpRelay, ignoresOtherMessagesAndThoseThatUnpackBeyondAFrame)
{
    Session &ann = join(1), &bob = join(2);
    const auto compressed = [](int frameSize) {
        const TransmitOpusFrameCommand command(Lobby, TarnelAudioFrame::of(QByteArray(frameSize, 'v'), 1, 1));
        const qint16 codes[] = {NetworkMessageType::CompressionMark, TransmitOpusFrameCommand::Type};
        // The type already stands in clear behind the compression mark, so its two bytes are cut
        // off before the rest is compressed.
        return QByteArray(reinterpret_cast<const char*>(codes), sizeof codes)
               + qCompress(command.toByteArray(Compression::Forbidden).sliced(sizeof(qint16)));
    };

    ann.udp->send(TcpPingRequest(1, 0, 0));
    // A message that the relay itself sends to clients; coming from one, it must not be passed on.
    ann.udp->send(OpusFrameEvent(3, 1, Frame));
    for (const QByteArray& bytes :
         {QByteArray(), QByteArray("no message"), compressed(9'000), compressed(900)})
        ann.udp->sendRaw(ann.udp->datagramOf(bytes));
    ann.udp->catchUp();

    EXPECT_EQ(ann.udp->datagramCount(), 2); // the answers to her pings
    // The first frame to arrive is the one of 900 bytes, so the one that unpacks to 9'000 was
    // dropped although its datagram was small.
    EXPECT_EQ(bob.udp->waitFor<OpusFrameEvent>().audioFrame().m_encodedData.size(), 900);
    EXPECT_THAT(bob.udp->takeAll<OpusFrameEvent>(), IsEmpty());
    EXPECT_FALSE(log.contains("socket error"));
}

TEST_F(UdpRelay, cannotBeMadeToFloodTheLog)
{
    Session& ann = join(1);
    const QByteArray unknown = ClientDatagram{"nobody", "block"}.toByteArray();

    for (int i = 0; i < 3 * LogBudget::LinesPerMinute; ++i) {
        // Alternates two kinds of faulty datagrams, so the limit has to hold for both together.
        ann.udp->sendRaw(i % 2 ? unknown : ann.udp->datagramOf(QByteArray("no message")));
        // Lets the relay catch up now and then, or the system might drop datagrams before it reads
        // them.
        if (i % 50 == 0)
            ann.udp->catchUp();
    }
    ann.udp->catchUp();

    // Three times the budget was sent, and the log holds the budget and a single line more.
    EXPECT_THAT(log.take(QtWarningMsg), SizeIs(LogBudget::LinesPerMinute + 1));
}

TEST_F(UdpRelay, keepsTheFirstOfTwoConnectionsForOneSession)
{
    Session &ann = join(1), &bob = join(2);

    // The ID is bob's but the user and the hash are new. The connection that exists must win, so
    // that he goes on hearing.
    relay.onUserSessionCreated(9, bob.id, "another hash");
    EXPECT_THAT(whoHears(ann, Lobby), ElementsAre(1));
    relay.onUserSessionIsAboutToBeDestroyed(bob.id);
    // Finds nothing any more, which shows that the refused connection was not kept beside the
    // first.
    relay.onUserSessionIsAboutToBeDestroyed(bob.id);
    // Once this ping is answered, the relay has also dealt with the calls before it, and the log
    // can be read.
    ann.udp->catchUp();

    EXPECT_THAT(log.take(QtCriticalMsg),
                ElementsAre("This UdpConnectionPool contains UdpConnection with given userSessionId",
                            "UdpConnection not found by userSessionId"));
}

} // namespace
