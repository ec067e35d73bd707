/*
 * Follows a shared screen from its first frame to its end, together with the remote control that
 * its owner grants to others. Grants are set per room as a whole set of users, and each test sends
 * input to see whether it still arrives. Events stay queued on a device until they are taken, so a
 * test that cares only about later changes has to empty the queue first. Grants end with the
 * sharing, the session, its last connection or the membership of either user.
 */
#include "Studio.h"

#include "server/media/RemoteControlAccessKeeper.h"

namespace {

struct SharedScreen : Studio
{
    // Who gets the input that the device sends for Ann's screen in the name of the master.
    std::string whoObeys(Device& sender, qint64 masterUserId, qint64 roomId = Lobby)
    {
        // Sender and master are given separately so that a device can also claim somebody else's
        // name. Input has no answer of its own, hence the catching up before the receivers are
        // counted.
        sender.send(RemoteUserInputEvent(roomId, masterUserId, Ann, "click"));
        sender.catchUp();
        return whoGot<RemoteUserInputEvent>([](const auto& event) { EXPECT_EQ(event.eventData(), "click"); });
    }

    // What the device has been told of Ann's grants: the users, by room.
    using Grants = QList<std::pair<qint64, Ids>>;
    // Takes the events off the queue, so each call tells only what is new since the one before.
    Grants grantsToldTo(Device& device)
    {
        Grants grants;
        for (const auto& event : device.takeAll<RemoteControlEnabledEvent>()) {
            EXPECT_EQ(event.allowerUserId(), Ann);
            grants.emplaceBack(event.roomId(), event.enabledUserIds());
        }
        return grants;
    }
};

TEST_F(SharedScreen, reachesTheRoomUntilItIsFinished)
{
    logIn(Ann);
    // Nobody has switched anything on: membership is enough to see a screen.
    EXPECT_EQ(whoSeesScreen(anns), "admin bob cat ann2");
    EXPECT_EQ(whoSeesScreen(eves), "");

    // The request names only the user, so both of Ann's devices are asked for a key frame.
    bobs.ask<KeyFrameForScreenSharingRequiredRequest>(Lobby, Ann);
    EXPECT_EQ(whoGot<KeyFrameForScreenSharingRequiredEvent>(
                  [](const auto& event) { EXPECT_EQ(event.roomId(), Lobby); }),
              "ann ann2");

    anns.send(NotifyScreenSharingFinishedCommand(Lobby));
    anns.catchUp();
    EXPECT_EQ(whoGot<ScreenSharingFinishedEvent>(
                  [](const auto& event) { EXPECT_EQ(event.screenPublisherUserId(), Ann); }),
              "admin bob cat ann2");

    anns.setEcho(&UserSessionDiagnosticSettings::m_isScreenSharingEchoEnabled);
    EXPECT_EQ(whoSeesScreen(anns), "admin ann bob cat ann2");
}

TEST_F(SharedScreen, obeysOnlyWhoWasGrantedItThereAndSpeaksInHisOwnName)
{
    logIn(Ann);
    EXPECT_EQ(whoObeys(bobs, Bob), "");
    anns.ask<SetRemoteControlEnabledRequest>(Lobby, Ids{Bob});

    // Only the device that made the grant gets the input; "ann2" does not.
    EXPECT_EQ(whoObeys(bobs, Bob), "ann");
    EXPECT_EQ(whoObeys(bobs, Bob, Lobby + 1), "");
    EXPECT_EQ(whoObeys(cats, Cat), "");
    // Bob holds a grant, but Cat cannot use it by giving his name.
    EXPECT_EQ(whoObeys(cats, Bob), "");

    anns.ask<SetRemoteControlEnabledRequest>(Lobby, Ids());
    EXPECT_EQ(whoObeys(bobs, Bob), "");
}

TEST_F(SharedScreen, tellsOfEachChangeOfItsGrantsAndRepeatsThemToANewDevice)
{
    // Four requests bring two changes: the first empty set and the repeated {Bob, Cat} alter
    // nothing. On the last, Bob learns of an empty set and not of who replaced him, while Cat and
    // Eve see {Cat, Eve}.
    for (const Ids& userIds : {Ids(), Ids{Bob, Cat}, Ids{Bob, Cat}, Ids{Cat, Eve}})
        anns.ask<SetRemoteControlEnabledRequest>(Lobby, userIds);
    EXPECT_EQ(grantsToldTo(bobs), (Grants{{Lobby, {Bob, Cat}}, {Lobby, {}}}));
    EXPECT_EQ(grantsToldTo(cats), (Grants{{Lobby, {Bob, Cat}}, {Lobby, {Cat, Eve}}}));
    EXPECT_EQ(grantsToldTo(eves), (Grants{{Lobby, {Cat, Eve}}}));

    logIn(Bob);
    logIn(Cat);
    // The queues were emptied above, so "cat" means that the older device is told once more along
    // with the new one. Bob has no grant left and hears nothing.
    EXPECT_EQ(whoGot<RemoteControlEnabledEvent>(), "cat cat2");
}

TEST_F(SharedScreen, withdrawsGrantsWithTheSharingAndWithTheSession)
{
    logIn(Ann);
    for (const qint64 roomId : {9, 8, 7})
        anns.ask<SetRemoteControlEnabledRequest>(roomId, Ids{Bob});
    grantsToldTo(bobs);

    anns.send(NotifyScreenSharingFinishedCommand(8));
    anns.catchUp();
    EXPECT_EQ(grantsToldTo(bobs), (Grants{{8, {}}}));
    EXPECT_EQ(whoObeys(bobs, Bob, 8), "");
    EXPECT_EQ(whoObeys(bobs, Bob, 9), "ann");

    // The grants end although Ann's second device is still logged in, since they belong to the
    // session that made them. The rooms are reported in ascending order, 7 before 9.
    anns.ask<LogoutRequest>();
    ASSERT_TRUE(anns.waitUntilClosed());
    EXPECT_EQ(grantsToldTo(bobs), (Grants{{7, {}}, {9, {}}}));
    EXPECT_EQ(whoObeys(bobs, Bob, 9), "");
}

TEST_F(SharedScreen, withdrawsTheGrantsOfATabletWithItsLastConnection)
{
    Device& tablet = logIn(Ann, ClientType::Android, "token");
    // A second connection of the same session. It is Ann's third device, hence "ann3" below.
    Device& second = resume(tablet);
    second.ask<SetRemoteControlEnabledRequest>(Lobby, Ids{Bob});
    tablet.close();
    ASSERT_TRUE(tablet.waitUntilClosed());
    EXPECT_EQ(whoObeys(bobs, Bob), "ann3");
    // There is only the grant itself and no withdrawal, as one connection of the session is still
    // open.
    EXPECT_EQ(grantsToldTo(bobs), (Grants{{Lobby, {Bob}}}));

    second.close();
    // Waits for the event because the server notices the closing in its own time.
    EXPECT_TRUE(bobs.waitFor<RemoteControlEnabledEvent>().enabledUserIds().isEmpty());
    // The session can be resumed, but its grants do not come back.
    resume(tablet);
    EXPECT_EQ(whoObeys(bobs, Bob), "");
}

TEST_F(SharedScreen, withdrawsGrantsWithTheMembershipOfEitherUser)
{
    anns.ask<SetRemoteControlEnabledRequest>(Lobby, Ids{Bob, Cat});
    anns.ask<SetRemoteControlEnabledRequest>(9, Ids{Bob});
    for (Device* device : {&bobs, &cats})
        grantsToldTo(*device);

    // Bob is told of an empty set and Cat of the set without him. Bob's grant in room 9 is
    // untouched, as the last line shows.
    admins.ask<RemoveUserFromPublicRoomRequest>(Bob, Lobby);
    EXPECT_EQ(grantsToldTo(bobs), (Grants{{Lobby, {}}}));
    EXPECT_EQ(grantsToldTo(cats), (Grants{{Lobby, {Cat}}}));
    EXPECT_EQ(whoObeys(bobs, Bob), "");
    EXPECT_EQ(whoObeys(cats, Cat), "ann");

    // With the owner gone from the room, nobody keeps a grant there.
    admins.ask<RemoveUserFromPublicRoomRequest>(Ann, Lobby);
    EXPECT_EQ(grantsToldTo(cats), (Grants{{Lobby, {}}}));
    EXPECT_EQ(whoObeys(cats, Cat), "");
    EXPECT_EQ(whoObeys(bobs, Bob, 9), "ann");
}

TEST_F(SharedScreen, holdsALimitedNumberOfGrants)
{
    // As many users as the limit allows, with ids from 100 on that belong to no account.
    QList<qint64> most(RemoteControlAccessKeeper::MaxGrantCount);
    std::iota(most.begin(), most.end(), 100);
    const auto isGranted = [&](qint64 roomId, const Ids& userIds) {
        return !anns.ask<SetRemoteControlEnabledRequest>(roomId, userIds).error().hasError();
    };

    EXPECT_TRUE(isGranted(9, most));
    EXPECT_FALSE(isGranted(Lobby, {Bob}));
    EXPECT_EQ(whoObeys(bobs, Bob), "");
    // The limit counts over all rooms, and a new set replaces the old. One user fewer in room 9
    // makes place for just one in the lobby.
    EXPECT_TRUE(isGranted(9, most.sliced(1)));
    EXPECT_TRUE(isGranted(Lobby, {Bob}));
}

} // namespace
