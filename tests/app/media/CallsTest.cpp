/*
 * Plays out calls and intercom audio between devices logged in to a running server, and checks who
 * receives what. Requests and their events travel over the main connection, voices over UDP. After
 * a step, whoGot and whoHears give the names of the receiving devices in the order they connected,
 * with "bob2" for Bob's second device. The Studio fixture is built anew for each test, so grants,
 * rooms and switches do not carry over. The last test does without it and starts a program that
 * must fail.
 */
#include "Studio.h"

#include <QDateTime>
#include <QTcpServer>

namespace {

using Calls = Studio;
using Intercom = Studio;

// Puts the fields in one fixed order for a single comparison: room, who ended it, reason, caller.
// For somebody who cannot be rung, the second field is that callee.
auto fieldsOf(const CallEndedEvent& event)
{
    return std::tuple(event.roomId(), event.callEnderUserId(), event.callEndReason(), event.callerUserId());
}

TEST_F(Calls, ringAreAcceptedCarryVoicesAndEndInARoomThatIsNew)
{
    logIn(Bob);
    const qint64 roomId = anns.ask<CreatePrivateRoomRequest>(Bob).createdRoomId();

    anns.ask<StartCallRequest>(roomId, Ids{Bob});
    EXPECT_EQ(whoGot<IncomingCallEvent>([&](const auto& event) {
                  EXPECT_EQ(std::pair(event.roomId(), event.callerUserId()), std::pair(roomId, qint64(Ann)));
              }),
              "bob bob2");

    bobs.ask<AcceptCallRequest>(roomId, Ann);
    // The device that accepted is left out, but Bob's other device is told.
    EXPECT_EQ(whoGot<CallAcceptedEvent>([&](const auto& event) {
                  EXPECT_EQ(std::tuple(event.roomId(), event.calleeUserId(), event.callerUserId()),
                            std::tuple(roomId, Bob, Ann));
              }),
              "ann bob2");

    // Eve switches on as well, so her silence below comes from not being a member. Bob's second
    // device stays off and is therefore missing from the result.
    for (Device* device : {&anns, &bobs, &eves})
        device->switchOn({roomId});
    EXPECT_EQ(whoHears(anns, roomId), "bob");
    EXPECT_EQ(whoHears(bobs, roomId), "ann");
    EXPECT_EQ(whoHears(eves, roomId), "");

    // An outsider's attempt gets no error, yet nobody is told and the call goes on, as Bob's
    // ending of it shows.
    EXPECT_FALSE(eves.ask<EndCallRequest>(roomId, Ann, CallEndReason::CallCompleted).error().hasError());
    EXPECT_EQ(whoGot<CallEndedEvent>(), "");
    bobs.ask<EndCallRequest>(roomId, Ann, CallEndReason::CalleeIsBusy);
    EXPECT_EQ(whoGot<CallEndedEvent>([&](const auto& event) {
                  EXPECT_EQ(fieldsOf(event), std::tuple(roomId, Bob, CallEndReason::CalleeIsBusy, Ann));
              }),
              "ann bob bob2");
}

TEST_F(Calls, tellTheCallerWhoCannotBeRung)
{
    // Only Bob can be rung: Ann is the caller, Eve is not in the lobby, 99 has no account and Dan
    // is not logged in.
    anns.ask<StartCallRequest>(Lobby, Ids{Ann, Bob, Eve, Dan, 99});

    // The order matters, as the events are taken one by one: the wrong callees come first, and Dan
    // follows although his id, 6, is below 99.
    for (const auto& [calleeUserId, reason] :
         {std::pair<qint64, CallEndReason>(Ann, CallEndReason::CalleeIsWrongError),
          {Eve, CallEndReason::CalleeIsWrongError},
          {99, CallEndReason::CalleeIsWrongError},
          {Dan, CallEndReason::CalleeIsNotLoggedInError}})
        EXPECT_EQ(fieldsOf(anns.waitFor<CallEndedEvent>()), std::tuple(Lobby, calleeUserId, reason, Ann));
    EXPECT_EQ(whoGot<CallEndedEvent>(), "");
    EXPECT_EQ(whoGot<IncomingCallEvent>(), "bob");

    EXPECT_EQ(eves.askForServerError(StartCallRequest(1, Lobby, {Bob})), "Permission denied.");
    EXPECT_EQ(eves.askForServerError(AcceptCallRequest(1, Lobby, Ann)), "Permission denied.");
}

TEST_F(Calls, toCountlessStrangersCostLittle)
{
    // The ids run from 100 to 100'099 and belong to no account. Of these 100'000 failures only
    // 1000 are reported, which bounds the answer to one request.
    QList<qint64> strangers(100'000);
    std::iota(strangers.begin(), strangers.end(), 100);
    anns.ask<StartCallRequest>(Lobby, Ids(strangers));
    EXPECT_THAT(anns.takeAll<CallEndedEvent>(), SizeIs(1000));
}

TEST_F(Calls, goOnThroughTheRenewalOfTheCertificate)
{
    anns.switchOn({Lobby});
    bobs.switchOn({Lobby});

    // Append mode leaves the content alone. Only the modification time moves, a minute ahead so
    // that it surely differs from the present one.
    QFile certificate(sslArgs.m_sslCertificatePath);
    ASSERT_TRUE(certificate.open(QFile::Append));
    ASSERT_TRUE(
        certificate.setFileTime(QDateTime::currentDateTime().addSecs(60), QFile::FileModificationTime));
    // The first of the two lines comes from the start of the program, the second from the renewal.
    ASSERT_TRUE(
        waitUntil([&] { return program.output().count("SSL certificate loaded successfully") == 2; }));

    // Cat's new device connects after the renewal, while Ann and Bob stay on connections from
    // before it. Her first device is not switched on.
    logIn(Cat).switchOn({Lobby});
    EXPECT_EQ(whoHears(anns), "bob cat2");
}

TEST_F(Intercom, carriesBothFormsOfAudioToThoseWhoListen)
{
    for (Device* device : {&anns, &bobs, &eves, &logIn(Ann)})
        device->switchOn({Lobby});
    // The speaking device does not hear itself, but Ann's other one does.
    EXPECT_EQ(whoHears(anns), "bob ann2");
    // Without a room the voice goes where the speaker has switched on, which for Cat is nowhere.
    // With the lobby named she is heard all the same.
    EXPECT_EQ(whoHears(cats), "");
    EXPECT_EQ(whoHears(cats, Lobby), "ann bob ann2");

    const OldTarnelAudioFrame older = OldTarnelAudioFrame::of("voice", 17, 4711);
    anns.m_udp->send(TransmitAudioFrameCommand(older));
    EXPECT_EQ(bobs.m_udp->waitFor<AudioFrameEvent>().audioFrame(), older);

    anns.setEcho(&UserSessionDiagnosticSettings::m_isVoiceEchoEnabled);
    bobs.switchOn({});
    EXPECT_EQ(whoHears(anns), "ann ann2");
}

TEST_F(Intercom, followsAClientWhoseAddressChanges)
{
    anns.switchOn({Lobby});
    bobs.switchOn({Lobby});
    // It has Bob's session id but no key, so it sends a datagram that Bob's own client prepared,
    // and merely counts what comes back.
    UdpTestClient elsewhere(program.port(), bobs.m_userSessionId, {});

    elsewhere.sendRaw(bobs.m_udp->datagramOf(UdpPingRequest(1)));
    anns.m_udp->send(TransmitOpusFrameCommand(Lobby, TarnelAudioFrame()));

    // One datagram answers the ping, the other is Ann's voice.
    EXPECT_TRUE(waitUntil([&] { return elsewhere.datagramCount() == 2; }));
    EXPECT_THAT(bobs.m_udp->takeAll<OpusFrameEvent>(), IsEmpty());
}

TEST_F(Intercom, showsWhatTheMembersHaveSwitchedOn)
{
    const Ids none, lobby{Lobby};
    // Ann's two devices are merged set by set: {Lobby, 99} with nothing gives {Lobby}, as 99 is
    // dropped, and the third set comes from the second device alone.
    anns.ask<SetUserIntercomSummaryRequest>(Ids{Lobby, 99}, none, none, lobby);
    logIn(Ann).ask<SetUserIntercomSummaryRequest>(none, none, lobby, none);

    const auto off = [&](qint64 userId) { return UserIntercomSummary::of(userId, none, none, none, none); };
    EXPECT_THAT(bobs.ask<UserIntercomSummariesRequest>().userIntercomSummaries(),
                ElementsAre(off(Admin), UserIntercomSummary::of(Ann, lobby, none, lobby, lobby), off(Bob),
                            off(Cat), off(Dan)));
    // Eve shares no room with anyone and does not even see herself.
    EXPECT_THAT(eves.ask<UserIntercomSummariesRequest>().userIntercomSummaries(), IsEmpty());
}

TEST(UdpPort, thatIsTakenEndsTheProgram)
{
    // Finds a number that is free for TCP, occupies it for UDP and then releases the TCP side, so
    // that only the UDP bind can fail.
    QTcpServer freeTcpPort;
    ASSERT_TRUE(freeTcpPort.listen(QHostAddress::LocalHost));
    QUdpSocket rival;
    ASSERT_TRUE(rival.bind(QHostAddress::LocalHost, freeTcpPort.serverPort(), QUdpSocket::DontShareAddress));
    freeTcpPort.close();
    const TemporaryDatabase data;

    ServerProgram program(data.folder(), writeTestCertificate(data.folder()), {}, rival.localPort());

    EXPECT_EQ(program.waitForExit(), 1);
    EXPECT_TRUE((program.output() + program.errorOutput()).contains("Failed to bind UDP socket to:"));
}

} // namespace
