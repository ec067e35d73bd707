#include "model/ByteForm.h"
#include "model/attachments/AttachmentFileInfo.h"
#include "model/sessions/UserIntercomSummary.h"
#include "model/sessions/UserSessionDiagnosticSettings.h"
#include "model/sessions/UserSessionInfo.h"

namespace {

using Rooms = FlatSet<qint64>;

UserSessionInfo session(const char* hash, qint64 created)
{
    return UserSessionInfo::of(hash, created, 0xc0a80102, ClientType::Android);
}

const QByteArray sessionBytes = hex("1801000000 61  08 0100000000000000  07 0201a8c0  02 04");

} // namespace

TEST(UserSessionInfo, isFourItemsOrNothing)
{
    expectByteForm(session("a", 1), sessionBytes);
    expectByteForm(UserSessionInfo(), {});
    expectRefused<UserSessionInfo>(sessionBytes.chopped(2), {cannotRead("qint8", 3)});
    expectRead(sessionBytes.chopped(1) + hex("09"),
               UserSessionInfo::of("a", 1, 0xc0a80102, ClientType::Unknown), {"Unexpected intValue: 9"});
}

TEST(UserSessionInfoList, isOneByteArrayForEachSessionInItsOrder)
{
    const UserSessionInfoList list = {session("a", 1), UserSessionInfo()};
    ArgList args;
    WireItem<UserSessionInfoList>::write(args, list);
    EXPECT_EQ(args.data(), hex("1820000000 1816000000") + sessionBytes + hex("1800000000"));

    ArgReader reader(args);
    EXPECT_EQ(WireItem<UserSessionInfoList>::read(reader).toString(),
              "QString UserSessionInfoList[QString UserSessionInfo[m_userSessionIdHash=61, "
              "m_userSessionCreatedUtcInMillis=1, m_clientIpV4Address=192.168.1.2, m_clientType=4], "
              "QString UserSessionInfo[Null]]");
}

TEST(UserSessionInfoList, replacesTheFirstOfAHashAndRemovesAll)
{
    UserSessionInfoList list = {session("a", 1), session("b", 2), session("a", 3)};
    list.setUserSessionInfo(session("a", 4));
    list.setUserSessionInfo(session("c", 5));
    EXPECT_THAT(list,
                testing::ElementsAre(session("a", 4), session("b", 2), session("a", 3), session("c", 5)));
    list.removeAllByUserSessionIdHash("a");
    EXPECT_THAT(list, testing::ElementsAre(session("b", 2), session("c", 5)));
}

TEST(UserSessionDiagnosticSettings, areThreeSwitchesOrTheOlderTwo)
{
    using Settings = UserSessionDiagnosticSettings;
    expectByteForm(Settings::of(true, false, true), hex("0101 0100 0101"));
    expectRead(Settings().toByteArray(), Settings::of(false, false, false));
    expectRead(hex("0101 0100"), Settings::of(true, false, false));
    expectRead(hex("0101 0100 0605000000"), Settings(), {cannotRead("bool", 2)});
    expectRead({}, Settings(), {cannotRead("bool", 0)});
    EXPECT_EQ(Settings::of(true, true, false).toString(),
              "QString UserSessionDiagnosticSettings[m_isVoiceEchoEnabled=true, "
              "m_isScreenSharingEchoEnabled=true, m_isVideoEchoEnabled=false]");
}

TEST(UserIntercomSummary, knowsWhatIsOnInWhichRoom)
{
    const auto summary = UserIntercomSummary::of(7, Rooms{1}, Rooms{2}, Rooms{3}, Rooms{4});
    for (qint64 roomId = 1; roomId <= 5; ++roomId) {
        EXPECT_EQ(summary.isAudioIntercomOnInRoom(roomId), roomId <= 2) << roomId;
        EXPECT_EQ(summary.isAnyIntercomOnInRoom(roomId), roomId <= 4) << roomId;
    }
    EXPECT_EQ(summary.toString(),
              "QString UserIntercomSummary[m_userId=7, m_roomIdsToReceiveAudioFrom.list()={1}, "
              "m_roomIdsToStreamAudioTo.list()={2}, m_roomIdsToReceiveCameraFrom.list()={3}, "
              "m_roomIdsToStreamCameraTo.list()={4}]");
}

TEST(UserIntercomSummary, findsTheRoomsInWhichAnySetDiffers)
{
    const auto before = UserIntercomSummary::of(7, Rooms{1, 2, 9}, Rooms{}, Rooms{4}, Rooms{9});
    const auto after = UserIntercomSummary::of(8, Rooms{9}, Rooms{2, 3}, Rooms{}, Rooms{5, 9});
    EXPECT_EQ(UserIntercomSummary::affectedRoomIds(before, after), Rooms({1, 2, 3, 4, 5}));
    EXPECT_TRUE(UserIntercomSummary::affectedRoomIds(before, before).isEmpty());
}

TEST(AttachmentFileInfo, isFourItemsEvenWhenNull)
{
    const auto info = AttachmentFileInfo::of(12, true, 4096, hex("0a1b"));
    expectByteForm(info, hex("080c00000000000000 0101 080010000000000000 1802000000 0a1b"));
    EXPECT_EQ(AttachmentFileInfo().toByteArray(),
              hex("080000000000000000 0100 080000000000000000 1800000000"));
    EXPECT_EQ(info.toString(), "AttachmentFileInfo[m_attachmentId=12, m_isFileExistOnServer=true, "
                               "m_uploadedPartSize=4096, m_uploadedPartChecksum=0a1b]");
    EXPECT_EQ(AttachmentFileInfo().toString(), "AttachmentFileInfo[Null]");
}
