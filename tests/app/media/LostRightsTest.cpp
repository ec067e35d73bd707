// Ann, Bob and Cat have everything switched on in their room, and then Bob loses something.
#include "Studio.h"

namespace {

// Bob's devices are never switched on again after a loss, so the tests also show which rights
// return by themselves. The admin is logged in but not switched on, and so turns up only among
// those who see a screen.
struct LostRights : Studio
{
    LostRights()
    {
        for (Device* device : {&anns, &bobs, &cats})
            device->switchOn({Lobby});
    }

    // Rights that are not listed keep their default, so an empty list gives permissions without
    // any denial.
    static RoomPermissions denied(std::initializer_list<PermissionState RoomPermissions::*> rights)
    {
        RoomPermissions permissions;
        for (const auto right : rights)
            permissions.*right = PermissionState::Denied;
        return permissions;
    }

    // The voice is tried both without a room and with the lobby named, since the second way works
    // even for a speaker who is not switched on.
    void expectBobUnheardAndUnseen()
    {
        EXPECT_EQ(whoHears(bobs), "");
        EXPECT_EQ(whoHears(bobs, Lobby), "");
        EXPECT_EQ(whoSeesCamera(bobs), "");
        EXPECT_EQ(whoSeesScreen(bobs), "");
    }
};

TEST_F(LostRights, cutOffAMemberWhoIsRemovedUntilHeIsAddedAgain)
{
    admins.ask<RemoveUserFromPublicRoomRequest>(Bob, Lobby);
    expectBobUnheardAndUnseen();
    EXPECT_EQ(whoHears(anns), "cat");
    EXPECT_EQ(whoSeesCamera(anns), "cat");
    EXPECT_EQ(whoSeesScreen(anns), "admin cat");

    admins.ask<AddUserToPublicRoomRequest>(Bob, Lobby);
    EXPECT_EQ(whoHears(bobs, Lobby), "ann cat");
}

TEST_F(LostRights, cutOffAMemberWhoIsSuspended)
{
    admins.ask<SetUserStatusRequest>(Bob, UserStatus::Suspended);
    ASSERT_TRUE(bobs.waitUntilClosed());
    // UDP has no connection that could close, so Bob's client can still send. The count is taken
    // after the cut, and neither ping nor voice may bring it an answer.
    const int datagramCount = bobs.m_udp->datagramCount();

    bobs.m_udp->send(UdpPingRequest(1));
    EXPECT_EQ(whoHears(bobs, Lobby), "");
    EXPECT_EQ(whoHears(anns), "cat");
    EXPECT_EQ(bobs.m_udp->datagramCount(), datagramCount);
}

TEST_F(LostRights, endWhatEachOfThemAllowed)
{
    using P = RoomPermissions;
    // These are the rights to send, so Bob still receives from Ann.
    admins.ask<SetPersonalRoomPermissionsRequest>(
        Bob, Lobby, denied({&P::m_canIntercomTalk, &P::m_canIntercomStreamVideo, &P::m_canShareScreen}));
    expectBobUnheardAndUnseen();
    EXPECT_EQ(whoHears(anns), "bob cat");
    EXPECT_EQ(whoSeesCamera(anns), "bob cat");

    // The new set replaces the former one: Bob may talk again but no longer hears or sees.
    admins.ask<SetPersonalRoomPermissionsRequest>(
        Bob, Lobby, denied({&P::m_canIntercomListen, &P::m_canIntercomWatchVideo}));
    EXPECT_EQ(whoHears(bobs, Lobby), "ann cat");
    EXPECT_EQ(whoHears(anns), "cat");
    EXPECT_EQ(whoSeesCamera(anns), "cat");
}

TEST_F(LostRights, toTalkSilenceARoomOrAllRooms)
{
    admins.ask<SetSpecificRoomPermissionsRequest>(Lobby, denied({&RoomPermissions::m_canIntercomTalk}));
    EXPECT_EQ(whoHears(bobs, Lobby), "");
    admins.ask<SetSpecificRoomPermissionsRequest>(Lobby, denied({}));
    EXPECT_EQ(whoHears(bobs, Lobby), "ann cat");

    // The basic permissions are read first and written back whole, so that only the right to talk
    // changes.
    RoomPermissions basic = admins.ask<BasicPublicRoomPermissionsRequest>().basicPublicRoomPermissions();
    basic.m_canIntercomTalk = PermissionState::Denied;
    admins.ask<SetBasicPublicRoomPermissionsRequest>(basic);
    EXPECT_EQ(whoHears(bobs, Lobby), "");
    // The denial still stands, but it does not bind an admin.
    admins.ask<SetUserAdminRoleRequest>(Bob, true);
    EXPECT_EQ(whoHears(bobs, Lobby), "ann cat");
}

} // namespace
