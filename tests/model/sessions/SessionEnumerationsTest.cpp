#include "common/LogText.h"
#include "model/sessions/ClientType.h"
#include "model/sessions/PresenceStatus.h"
#include "support/LogCapture.h"
#include "support/Test.h"

TEST(ClientType, hasSevenPlatformsOfWhichTwoAreMobile)
{
    LogCapture log;
    QStringList texts;
    for (int number = 0; number <= 7; ++number) {
        const ClientType type = ClientType::fromInt(number);
        texts.append(type.name() + (type.isMobile() ? " (mobile)" : ""));
    }
    EXPECT_THAT(texts, testing::ElementsAre("Unknown", "Windows", "MacOS", "LinuxDesktop", "Android (mobile)",
                                            "iOS (mobile)", "Web", "Unknown"));
    EXPECT_EQ(log.take(), QStringList{"Unexpected intValue: 7"});
}

TEST(PresenceStatus, hasNoNumberFour)
{
    LogCapture log;
    QStringList texts;
    for (int number = 0; number <= 7; ++number) {
        const PresenceStatus status = PresenceStatus::fromInt(number);
        texts.append(status.displayName() + (status.isLoggedIn() ? "" : " (out)"));
    }
    EXPECT_THAT(texts, testing::ElementsAre("Undefined (out)", "Offline (out)", "Available", "Away",
                                            "Undefined (out)", "Busy Working", "Sleeping", "Busy Meeting"));
    EXPECT_EQ(log.take(), QStringList{"Unexpected intValue: 4"});
    EXPECT_EQ(logText(PresenceStatus::all()),
              "{Undefined, Offline, Available, Away, BusyWorking, Sleeping, BusyMeeting}");
}

TEST(PresenceStatus, thatWasCastFromAnUnknownNumberIsNamedByIt)
{
    LogCapture log;
    EXPECT_EQ(PresenceStatus(PresenceStatus::Value(4)).name(), "4");
    EXPECT_TRUE(log.contains("Unhandled case:"));
}
