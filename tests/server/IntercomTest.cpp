#include "Office.h"

#include "client_server_protocol/messages/Presence.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "support/storage/Entities.h"

namespace {

struct Intercom : Office
{
    using Rooms = FlatSet<qint64>;

    UserIntercomSummary summary(const Rooms& listen, const Rooms& talk, const Rooms& watch,
                                const Rooms& stream) const
    {
        return UserIntercomSummary::of(ann.m_userId, listen, talk, watch, stream);
    }

    QList<UserIntercomSummary> announced()
    {
        QList<UserIntercomSummary> summaries;
        for (const auto& event : bobs.takeAll<UserIntercomSummaryChangedEvent>())
            summaries += event.userIntercomSummary();
        return summaries;
    }

    const Room other = addPublicRoom({ann, bob}, "Kitchen");
    const Rooms first{room.m_roomId};
    const Rooms second{other.m_roomId};
    const Rooms both{room.m_roomId, other.m_roomId};
};

} // namespace

TEST_F(Intercom, isAnnouncedToTheUsersRoomsOnceForEachChange)
{
    sessionOf(anns)->setUserIntercomSummary(summary(first, {}, {}, {}));
    sessionOf(anns)->setUserIntercomSummary(summary(first, {}, {}, {}));
    EXPECT_EQ(whoGot<UserIntercomSummaryChangedEvent>(), "ann bob");
}

TEST_F(Intercom, showsAllSessionsTogetherUntilTheyEndOrLoseTheirConnection)
{
    LoggedInClient& phone = logIn(ann, ClientType::Android, "token");
    sessionOf(anns)->setUserIntercomSummary(summary(first, first, first, {}));
    sessionOf(phone)->setUserIntercomSummary(summary(both, second, {}, second));
    EXPECT_THAT(announced(),
                ElementsAre(summary(first, first, first, {}), summary(both, both, first, second)));

    sessionOf(anns)->end();
    ASSERT_TRUE(anns.waitUntilClosed());
    EXPECT_THAT(announced(), ElementsAre(summary(both, second, {}, second)));

    disconnect(phone);
    EXPECT_THAT(announced(), ElementsAre(summary({}, {}, {}, {})));
}

TEST_F(Intercom, goesOffWhereTheRightToItIsLost)
{
    sessionOf(anns)->setUserIntercomSummary(summary(both, both, both, both));
    announced();

    UserToRoomRelation silenced = makeMembership(ann.m_userId, room.m_roomId);
    silenced.m_properties.m_personalRoomPermissions.m_canIntercomTalk = PermissionState::Denied;
    engine()->userToRoomRelationEngine()->updateUserToRoomRelation(silenced);
    EXPECT_THAT(announced(), ElementsAre(summary(both, second, both, both)));

    RoomPermissions basic = engine()->serverPropertyEngine()->basicPublicRoomPermissions();
    basic.m_canIntercomStreamVideo = PermissionState::Denied;
    engine()->serverPropertyEngine()->setBasicPublicRoomPermissions(basic);
    EXPECT_THAT(announced(), ElementsAre(summary(both, second, both, {})));

    Room quiet = other;
    quiet.m_properties.m_specificRoomPermissions.m_canIntercomTalk = PermissionState::Denied;
    engine()->roomEngine()->updateRoom(quiet);
    EXPECT_THAT(announced(), ElementsAre(summary(both, {}, both, {})));

    engine()->userToRoomRelationEngine()->deleteUserToRoomRelationByUserIdAndRoomId(ann.m_userId,
                                                                                    other.m_roomId);
    EXPECT_THAT(announced(), ElementsAre(summary(first, {}, first, {})));
}

TEST_F(Intercom, goesOffWhereOnlyHisRoleGaveAnAdministratorTheRightToIt)
{
    RoomPermissions basic = engine()->serverPropertyEngine()->basicPublicRoomPermissions();
    basic.m_canIntercomTalk = PermissionState::Denied;
    engine()->serverPropertyEngine()->setBasicPublicRoomPermissions(basic);

    change(ann, [](User& user) { user.m_isAdmin = true; });
    anns.ask<SetUserIntercomSummaryRequest>(first, first, first, first);
    EXPECT_THAT(announced(), ElementsAre(summary(first, first, first, first)));

    change(ann, [](User& user) { user.m_isAdmin = false; });
    EXPECT_THAT(announced(), ElementsAre(summary(first, {}, first, first)));
}
