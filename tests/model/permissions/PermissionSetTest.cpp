/*
 * Checks two sets of permissions, global and per room, and the chains that merge several such sets
 * into one result. A set is stored as a map from a numbered key to a state, and entry() builds one
 * such pair by hand. with() changes a single field of a copy, so an expected set reads as a base
 * and its one exception. The chain tests append sets from the most general level to the most
 * personal and compare the derivative.
 */
#include "model/permissions/GlobalPermissions.h"
#include "model/permissions/RoomPermissions.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using testing::StartsWith;
using enum PermissionState::Value;

namespace {

// The key is the low byte of a little-endian qint16, the state a qint8 wrapped in a two-byte
// array. In the tests 0 is Denied, 1 Granted and 2 Inherited.
QByteArray entry(char key, char state)
{
    return hex("04") + key + hex("00 18 02000000 02") + state;
}

template<class Set>
Set with(Set permissions, PermissionState Set::*permission, PermissionState state)
{
    permissions.*permission = state;
    return permissions;
}

} // namespace

TEST(GlobalPermissions, writeEveryKeyInOrder)
{
    const GlobalPermissions permissions =
        with(GlobalPermissions::allDenied(), &GlobalPermissions::m_canChangePassword, Granted);
    QByteArray bytes;
    // The comparison gives 1, Granted, for key 4 and 0, Denied, for the others.
    for (char key = 1; key <= 7; ++key)
        bytes += entry(key, key == 4);

    EXPECT_EQ(permissions.toByteArray(), bytes);
    EXPECT_EQ(GlobalPermissions::fromByteArray(bytes), permissions);
    EXPECT_THAT(
        permissions.toString().toStdString(),
        StartsWith("QString GlobalPermissions[m_canCreatePrivateRoom.name()=Denied, m_canCreatePublicRoom."));
}

TEST(GlobalPermissions, readOlderPartialAndDamagedForms)
{
    using G = GlobalPermissions;
    const G untouched = G::allDenied();
    // This log also marks the cases in which reading must return false and leave the target as it
    // was.
    const QStringList noMap{"ArgMap::fromByteArray failed"};
    const struct
    {
        QByteArray bytes;
        G expected;
        QStringList log;
    } cases[] = {
        {hex("0101 0100"), with(G::allGranted(), &G::m_canCreatePublicRoom, Denied), {}},
        {hex("0100 0101 0207"), with(G::allGranted(), &G::m_canCreatePrivateRoom, Denied), {}},
        {{}, G(), {}},
        {entry(4, 0) + entry(8, 0), with(G(), &G::m_canChangePassword, Denied), {}},
        {hex("040100 18 02000000 0101"), G(), {}}, // a Bool in place of the state
        {entry(1, 9), G(), {"Unexpected intValue: 9"}},
        {hex("0101"), untouched, noMap},
        {entry(1, 1).chopped(1), untouched, noMap},
    };
    LogCapture log;
    for (const auto& [bytes, expected, expectedLog] : cases) {
        SCOPED_TRACE(bytes.toHex().data());
        // Starts from a value that no successful case expects, so a target that was not written is
        // noticed.
        G permissions = untouched;
        EXPECT_EQ(G::fromByteArray(bytes, &permissions), expectedLog != noMap);
        EXPECT_EQ(permissions, expected);
        EXPECT_EQ(log.take(), expectedLog);
    }
    // Without a target to leave alone, a failed read gives the default set.
    EXPECT_EQ(G::fromByteArray(hex("ff")), G());
}

TEST(GlobalPermissionsChain, letsThePersonalLevelGrantAndDeny)
{
    using G = GlobalPermissions;
    GlobalPermissionsChain chain;
    EXPECT_EQ(chain.derivative(), G());

    chain.append(with(G::allGranted(), &G::m_canCreatePublicRoom, Denied));
    // The second level grants what the first denied and denies what it granted. Its other
    // permissions are Inherited and so stay Granted.
    chain.append(with(with(G(), &G::m_canCreatePublicRoom, Granted), &G::m_canChangePassword, Denied));
    EXPECT_EQ(chain.derivative(), with(G::allGranted(), &G::m_canChangePassword, Denied));
}

TEST(RoomPermissions, keepEachPermissionUnderItsKey)
{
    using R = RoomPermissions;
    const std::pair<char, PermissionState R::*> cases[] = {
        {1, &R::m_canSendTextMessagesInMainThread},
        {8, &R::m_canSendFilesIntoRoomInDiscussion},
        {13, &R::m_canUseIntercom},
        {20, &R::m_uiCanSeeWhoReadTextMessageInMainThread},
        {25, &R::m_uiCanSeeUserPresenceStatuses},
    };
    for (const auto& [deniedKey, permission] : cases) {
        QByteArray bytes;
        // One key is Denied and the other 24 Inherited, so two fields with swapped keys would show
        // up in the bytes.
        for (char key = 1; key <= 25; ++key)
            bytes += entry(key, key == deniedKey ? 0 : 2);
        EXPECT_EQ(with(R(), permission, Denied).toByteArray(), bytes);
        EXPECT_EQ(R::fromByteArray(bytes), with(R(), permission, Denied));
    }
    EXPECT_THAT(R().toString().toStdString(),
                StartsWith("QString RoomPermissions[m_canSendTextMessagesInMainThread=2, "
                           "m_canSendTextMessagesInDiscussion=2, "));
}

TEST(RoomPermissions, haveNoOlderForm)
{
    LogCapture log;
    RoomPermissions permissions = RoomPermissions::allDenied();
    // Global permissions accept two Bools as their older form; here they are refused and the
    // target keeps its value.
    EXPECT_FALSE(RoomPermissions::fromByteArray(hex("0101 0101"), &permissions));
    EXPECT_EQ(permissions, RoomPermissions::allDenied());
    EXPECT_EQ(log.take(), QStringList{"ArgMap::fromByteArray failed"});

    EXPECT_TRUE(RoomPermissions::fromByteArray(RoomPermissions().toByteArray(), &permissions));
    EXPECT_EQ(permissions, RoomPermissions());
}

TEST(RoomPermissions, pickOfEachPairByThePlaceOfTheMessage)
{
    using R = RoomPermissions;
    const std::pair<const PermissionState& (R::*)(bool) const, char> keysInMainThread[] = {
        {&R::canSendTextMessages, 1},
        {&R::canEditOrDeleteOwnTextMessages, 3},
        {&R::canAttachOrDeleteFilesInOwnTextMessages, 5},
        {&R::canSendFilesIntoRoom, 7},
        {&R::canReactToTextMessagesWithEmoji, 9},
        {&R::uiCanSeeWhoReadTextMessage, 20},
    };
    for (const auto& [pick, key] : keysInMainThread) {
        // The key for discussions directly follows the one for the main thread. Opposite states
        // under the two show which field was picked: false takes the main thread, true the
        // discussion.
        const R permissions = R::fromByteArray(entry(key, Granted) + entry(key + 1, Denied));
        EXPECT_EQ((permissions.*pick)(false), Granted) << int(key);
        EXPECT_EQ((permissions.*pick)(true), Denied) << int(key);
    }
}

TEST(RoomPermissionsChain, resolvesEveryCombinationOfServerRoomAndMember)
{
    constexpr auto nudge = &RoomPermissions::m_canSendNudge;
    for (const PermissionState basic : {Denied, Granted}) {
        for (const PermissionState specific : PermissionState::all()) {
            for (const PermissionState personal : PermissionState::all()) {
                RoomPermissionsChain chain;
                chain.append(with(RoomPermissions::allGranted(), nudge, basic), false);
                // Only the middle level, the room, is appended as restricting: it can take a
                // permission away but cannot grant one.
                chain.append(with(RoomPermissions(), nudge, specific), true);
                chain.append(with(RoomPermissions(), nudge, personal), false);

                // A server denial is final. A room denial can be lifted by a personal grant:
                // Granted, Denied, Granted gives Granted, while Granted, Denied, Inherited gives
                // Denied.
                const bool isGranted =
                    basic == Granted && personal != Denied && (specific != Denied || personal == Granted);
                const PermissionState expected = isGranted ? Granted : Denied;
                SCOPED_TRACE(qPrintable(basic.name() + specific.name() + personal.name()));
                // The other permissions are Granted at the first level and Inherited after it, so
                // they must come out Granted whatever happens to this one.
                EXPECT_EQ(chain.derivative(), with(RoomPermissions::allGranted(), nudge, expected));
                EXPECT_EQ(chain.chainOf(nudge).derivativeState(), expected);
            }
        }
    }
}
