/*
 * Checks how the levels of permission settings combine into the final answer for a user, and how
 * permissions that depend on each other are made consistent. The first tests change settings,
 * rooms, memberships and users in the engine and then ask as a given user. The last one needs no
 * engine: it passes whole permission sets to a function and compares what comes back.
 */
#include "engine/permissions/PermissionUtil.h"

#include "PermissionsFixture.h"

namespace organisation {
namespace {

using FinalPermissions = PermissionsFixture;
using PermissionUtil::consistentForPermissionWatchers;
using enum PermissionState::Value;

TEST_F(FinalPermissions, aRoomCanOnlyDenyAndAPersonalGrantNeverBeatsTheServer)
{
    // A denied basic level settles the matter. Under a granted one the personal level decides
    // unless it is inherited, and only then does the room's level count. So Granted, Denied,
    // Granted ends as Granted, since the personal grant lifts the room's denial, while Denied,
    // Granted, Granted stays Denied.
    const struct
    {
        PermissionState basic, specific, personal, result;
    } cases[] = {
        // clang-format off
        {Granted, Inherited, Inherited, Granted},
        {Granted, Inherited, Denied,    Denied},
        {Granted, Denied,    Inherited, Denied},
        {Granted, Denied,    Granted,   Granted},
        {Granted, Granted,   Denied,    Denied},
        {Denied,  Inherited, Inherited, Denied},
        {Denied,  Granted,   Inherited, Denied},
        {Denied,  Inherited, Granted,   Denied},
        {Denied,  Granted,   Granted,   Denied},
        // clang-format on
    };
    for (const auto& levels : cases) {
        // Gives the row's index, counted from 0. This works only because levels refers to the
        // array element itself and is not a copy.
        SCOPED_TRACE(&levels - cases);
        RoomPermissions basic;
        basic.m_canSendNudge = levels.basic;
        engine.settings()->setBasicPublicRoomPermissions(basic);
        organisation.changeRoom(
            Lobby, [&](auto& room) { room.m_specificRoomPermissions.m_canSendNudge = levels.specific; });
        for (const qint64 userId : {Member, Moderator, Administrator}) {
            organisation.changeMembership(userId, Lobby, [&](auto& membership) {
                membership.m_personalRoomPermissions.m_canSendNudge = levels.personal;
            });
        }

        EXPECT_EQ(as(Member).permissionsIn(Lobby).m_canSendNudge, levels.result);
        // The moderator has the same personal level as the member in each row, yet only the basic
        // one affects him. The administrator is not held back by any of the three.
        EXPECT_EQ(as(Moderator).permissionsIn(Lobby).m_canSendNudge, levels.basic);
        EXPECT_EQ(as(Administrator).permissionsIn(Lobby), RoomPermissions::allGranted());
    }
}

TEST_F(FinalPermissions, aPrivateRoomHasItsBasicLevelAlone)
{
    // The public basic level, the room's own and the personal one all deny everything here. Had
    // any of them a say in a private room, the result would differ from the private basic level
    // set below.
    const RoomPermissions nothing = RoomPermissions::allDenied();
    engine.settings()->setBasicPublicRoomPermissions(nothing);
    organisation.changeRoom(Chat, [&](auto& room) { room.m_specificRoomPermissions = nothing; });
    organisation.changeMembership(Member, Chat,
                                  [&](auto& membership) { membership.m_personalRoomPermissions = nothing; });
    RoomPermissions basic;
    basic.m_canShareScreen = Denied;
    engine.settings()->setBasicPrivateRoomPermissions(basic);

    RoomPermissions expected = RoomPermissions::allGranted();
    expected.m_canShareScreen = Denied;
    EXPECT_EQ(as(Member).permissionsIn(Chat), expected);
}

TEST_F(FinalPermissions, aPersonalGlobalPermissionOverridesTheBasicOneEitherWay)
{
    organisation.denyOnly(
        {&GlobalPermissions::m_canCreatePublicRoom, &GlobalPermissions::m_uiCanSeeTaskBoard});
    for (const qint64 userId : {Member, Administrator}) {
        organisation.changeUser(userId, [](User& user) {
            // The basic level denies public rooms and the task board. The member regains the first
            // through his personal grant, unlike in a room, where a personal grant cannot lift a
            // basic denial. He loses private rooms, which the basic level allows. The same
            // personal denial leaves the administrator untouched.
            user.m_properties.m_personalGlobalPermissions.m_canCreatePublicRoom = Granted;
            user.m_properties.m_personalGlobalPermissions.m_canCreatePrivateRoom = Denied;
        });
    }

    GlobalPermissions expected = GlobalPermissions::allGranted();
    EXPECT_EQ(as(Administrator).globalPermissions(), expected);
    expected.m_canCreatePrivateRoom = Denied;
    expected.m_uiCanSeeTaskBoard = Denied;
    EXPECT_EQ(as(Member).globalPermissions(), expected);
}

TEST_F(FinalPermissions, areAllDeniedWithoutAnActiveAccountAndAMembership)
{
    organisation.changeUser(Member, [](User& user) { user.m_status = UserStatus::DeletionInProgress; });
    for (const qint64 userId : {Unknown, Suspended, Member}) {
        EXPECT_EQ(as(userId).globalPermissions(), GlobalPermissions::allDenied()) << userId;
        EXPECT_EQ(as(userId).permissionsIn(Lobby), RoomPermissions::allDenied()) << userId;
    }
    // The administrator is active, so it is the lack of a membership in Board that denies him
    // everything there.
    EXPECT_EQ(as(Administrator).permissionsIn(Board), RoomPermissions::allDenied());
    EXPECT_EQ(as(Administrator).permissionsIn(Unknown), RoomPermissions::allDenied());
}

// Puts each permission in turn into that state, while the others are granted. Keys count the fields from 1.
template<class Set>
void expectDenials(PermissionState state, const QMap<int, QList<int>>& dependentsByKey)
{
    for (int key = 1; key <= int(Set().states().size()); ++key) {
        Set permissions = Set::allGranted();
        Set expected = Set::allGranted();
        // Counts the fields as they are visited and must restart at 0 for the second pass, so that
        // both passes number them alike.
        int at = 0;
        forEachField(permissions.fields(),
                     [&](PermissionState& field) { field = ++at == key ? state : field; });
        at = 0;
        forEachField(expected.fields(), [&](PermissionState& field) {
            // A key without an entry has no dependents: reading a const QMap yields an empty list
            // and inserts nothing. The field itself is expected as Denied even if it was put into
            // the state Inherited.
            if (++at == key || dependentsByKey[key].contains(at))
                field = Denied;
        });
        EXPECT_EQ(consistentForPermissionWatchers(permissions), expected) << key;
    }
}

TEST(ConsistentPermissions, whatIsNotGrantedIsDeniedWithAllThatDependsOnIt)
{
    for (const PermissionState state : {Denied, Inherited}) {
        expectDenials<GlobalPermissions>(state, {{4, {7}}});
        // The lists hold indirect dependents as well: 3 depends on 1 and 5 on 3, so 5 stands under
        // both. With only 3 inherited, 3 and 5 come back denied and the others stay granted.
        expectDenials<RoomPermissions>(state, {
                                                  {1, {3, 5, 7, 23, 24}},     // sending in the main thread
                                                  {2, {4, 6, 8}},             // sending in a discussion
                                                  {3, {5}},                   // editing in the main thread
                                                  {4, {6}},                   // editing in a discussion
                                                  {13, {12, 14, 15, 16, 17}}, // the intercom
                                              });
    }
}

} // namespace
} // namespace organisation
