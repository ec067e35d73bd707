#include "Office.h"

#include "client_server_protocol/messages/Presence.h"
#include "server/presence/PresenceStatusManager.h"

namespace {

struct Presence : Office
{
    // What Bob has been told about Ann since the last call: "Away Offline".
    std::string announced()
    {
        runPendingEvents();
        QStringList names;
        for (const auto& event : bobs.takeAll<PresenceStatusChangedEvent>())
            names += event.presenceStatuses().value(ann.m_userId).name();
        return names.join(' ').toStdString();
    }

    void choose(PresenceStatus status) { presence->setUserDefinedPresenceStatus(ann.m_userId, status); }

    PresenceStatusManager* presence = server()->presenceStatusManager();
};

} // namespace

TEST_F(Presence, isAnnouncedToTheUsersRoomsAndToAdministrators)
{
    choose(PresenceStatus::Sleeping);
    const PresenceStatuses expected{{ann.m_userId, PresenceStatus::Sleeping}};
    EXPECT_EQ(whoGot<PresenceStatusChangedEvent>([&](auto& e) { EXPECT_EQ(e.presenceStatuses(), expected); }),
              "ann bob admin");
    EXPECT_EQ(presence->finalPresenceStatusByUserId(ann.m_userId), PresenceStatus::Sleeping);
    EXPECT_EQ(presence->finalPresenceStatusByUserId(12345), PresenceStatus::Offline);
}

TEST_F(Presence, isAwayWhileNoSessionIsAttended)
{
    sessionOf(anns)->setIdleState(true);
    EXPECT_EQ(announced(), "Away");

    LoggedInClient& phone = logIn(ann, ClientType::iOS, "token");
    EXPECT_EQ(announced(), "Available");
    disconnect(phone);
    EXPECT_EQ(announced(), "Away");
    disconnect(resume(phone.m_userSessionId));
    EXPECT_EQ(announced(), "Available Away");

    sessionOf(logIn(ann, ClientType::Web))->setIdleState(true);
    EXPECT_EQ(announced(), "Available");
}

TEST_F(Presence, isAnnouncedOnceTheObserversCanBeLookedUpAgain)
{
    sessionOf(anns)->setIdleState(true);
    keepMembershipsFromBeingRead();
    bobs.waitFor<PresenceStatusChangedEvent>();
}

TEST_F(Presence, isAMeetingWhileTheIntercomCarriesSound)
{
    const FlatSet<qint64> on{room.m_roomId}, off;
    const auto switchTo = [&](auto... rooms) {
        sessionOf(anns)->setUserIntercomSummary(UserIntercomSummary::of(ann.m_userId, rooms...));
        return announced();
    };
    EXPECT_EQ(switchTo(on, off, off, off), "BusyMeeting");
    EXPECT_EQ(switchTo(off, off, on, on), "Available");
    EXPECT_EQ(switchTo(off, on, off, off), "BusyMeeting");

    sessionOf(anns)->setIdleState(true);
    EXPECT_EQ(announced(), "Away");
}

TEST_F(Presence, keepsAChosenStatusOverIdlenessAndLogins)
{
    choose(PresenceStatus::BusyWorking);
    EXPECT_EQ(announced(), "BusyWorking");
    sessionOf(anns)->setIdleState(true);
    EXPECT_EQ(announced(), "");

    disconnect(anns);
    EXPECT_EQ(announced(), "Offline");
    logIn(ann);
    EXPECT_EQ(announced(), "BusyWorking");
    choose(PresenceStatus::Available);
    EXPECT_EQ(announced(), "Available");
}

TEST_F(Presence, announcesOnlyWhatIsLeftAtTheEndOfAPass)
{
    choose(PresenceStatus::Sleeping);
    choose(PresenceStatus::Available);
    EXPECT_EQ(announced(), "");
}

TEST_F(Presence, losesNoAnnouncementToAnEarlyQuestion)
{
    const User carl = addUser("carl");
    server()->userSessionPool()->createUserSession(carl.m_userId, "an id", {});
    EXPECT_EQ(presence->finalPresenceStatusByUserId(carl.m_userId), PresenceStatus::Away);
    EXPECT_EQ(whoGot<PresenceStatusChangedEvent>(), "admin");
}
