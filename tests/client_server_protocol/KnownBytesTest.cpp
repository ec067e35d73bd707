// The bytes that existing clients send and expect. They are worked out by hand: never paste in what the code
// prints. Each group of digits is one item, its type first: 01 Bool, 02 Int8, 04 Int16, 05 UInt16, 06 Int32,
// 07 UInt32, 08 Int64, 0e Int16List, 12 Int64List, 18 ByteArray, 1a String, 1e Size.
#include "client_server_protocol/messages/All.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <source_location>

using namespace client_server_protocol;
using namespace testing;

// clang-format off
namespace {

void expectToRead(const QByteArray& bytes, const NetworkMessage& expected)
{
    const auto message = NetworkMessage::createFromByteArray(bytes);
    ASSERT_TRUE(message);
    EXPECT_EQ(message->toString(), expected.toString());
    EXPECT_EQ(message->toArgs().data(), expected.toArgs().data());
}

// Both ways. A peer may compress whatever it likes, so each message is read in that form too.
void expectBytes(const NetworkMessage& message, const QByteArray& digits,
                 std::source_location at = std::source_location::current())
{
    const ScopedTrace trace(at.file_name(), int(at.line()), message.type().name().toStdString());
    const QByteArray bytes = hex(digits);
    LogCapture log;
    EXPECT_EQ(message.toByteArray(Compression::Forbidden), bytes);
    expectToRead(bytes, message);
    expectToRead(hex("007f") + bytes.first(2) + qCompress(bytes.sliced(2)), message);
    EXPECT_THAT(log.take(), IsEmpty());
}

const ResponseError refusal("no");
const QByteArray refusalItem = "1809000000 0201 1a020000006e6f ";
const QByteArray data = hex("aabb");

const TextMessage textMessage = TextMessage::of(5, 3, 12, 4, TextMessageType::Issue, TextMarkupType::TextMarkdown,
                                                "hé", TextMessageProperties(), 1000, 2000);
const QByteArray textMessageItem =
    "18bc000000 080500000000000000 080300000000000000 080c00000000000000 080400000000000000 040001 0203"
    " 1a0300000068c3a9 1874000000"
    "     040100 1802000000 0203"
    "     040200 1809000000 080000000000000000"
    "     040300 1805000000 1800000000"
    "     040400 1802000000 0201"
    "     040500 1802000000 0201"
    "     040600 1805000000 1200000000"
    "     040700 1805000000 1800000000"
    "     040800 1809000000 08ffffffffffffffff"
    "     040900 1805000000 1800000000"
    " 08e803000000000000 08d007000000000000 ";
const QByteArray textMessageSetItem = "18c1000000 " + textMessageItem;

const Attachment attachment = Attachment::of(9, 5, 12, AttachmentState::ReadyForDownloadFromServerToClient, "a.txt",
                                             300, data, AttachmentProperties::of(true), 1000, 2000);
const QByteArray attachmentItem =
    "1858000000 080900000000000000 080500000000000000 080c00000000000000 020f 1a05000000612e747874"
    " 082c01000000000000 1802000000aabb 180a000000 040100 1802000000 0101 08e803000000000000 08d007000000000000 ";
const QByteArray attachmentSetItem = "185d000000 " + attachmentItem;

const TextMessageSet textMessages(textMessage);
const AttachmentSet attachments(QList<Attachment>{attachment});

UsersToRoomsChartResponse chartOfOneModerator()
{
    UserToRoomRelationProperties properties;
    properties.m_isModerator = true;
    const UserToRoomRelationSet relations(QList<UserToRoomRelation>{UserToRoomRelation::of(3, 12, properties)});
    return UsersToRoomsChartResponse(7, UsersToRoomsChart::of(3, EntityIdToLastModifiedMap{{3, 1000}},
                                                              EntityIdToLastModifiedMap{{12, 2000}}, relations));
}

QByteArray chartOfOneModeratorItems()
{
    QByteArray digits = "0607000000 1883010000 080300000000000000"
                        " 1810000000 0300000000000000e803000000000000"
                        " 1810000000 0c00000000000000d007000000000000"
                        " 184b010000 1846010000 080300000000000000 080c00000000000000 182f010000"
                        "     040100 1802000000 0101  040200 1802000000 0100"
                        "     040300 1802000000 0100  040400 1802000000 0100"
                        "     040500 18ff000000 18fa000000 ";
    for (char inheritedPermission = 1; inheritedPermission <= 25; ++inheritedPermission)
        digits += "04" + QByteArray(1, inheritedPermission).toHex() + "00 1802000000 0202 ";
    return digits;
}

} // namespace

TEST(KnownBytes, ofTheHandshake)
{
    expectBytes(HandshakeRequest(7, 21, HostPort("a.b", 7777), {32512, 1, 5}),
                "0100 0607000000 0615000000 1a03000000612e62 05611e 0e03000000 0100 0500 007f");
    expectBytes(HandshakeResponse(7, 20, 21, HostPort(), data, {0, 32512}),
                "0200 0607000000 1800000000 041400 041500 1a00000000 050000 1802000000aabb 0e02000000 0000 007f");
    expectBytes(HandshakeResponse(7, refusal, 21, 21, HostPort("b", 443), {}, {}),
                "0200 0607000000" + refusalItem + "041500 041500 1a0100000062 05bb01 1800000000 0e00000000");
    expectBytes(TcpPingRequest(7, 1000, 30), "0300 0607000000 08e803000000000000 041e00");
    expectBytes(TcpPingResponse(7, 1000, 2000), "0400 0607000000 08e803000000000000 08d007000000000000");
}

TEST(KnownBytes, ofTheLogin)
{
    expectBytes(LoginRequest(7, "ann", "pw", ClientType::Android, "t", false),
                "0700 0607000000 1a03000000616e6e 1a020000007077 0204 1a0100000074 0100");
    expectBytes(LoginResponse(7, LoginResponseStatus::Success, data, 3, true),
                "0800 0607000000 0200 1802000000aabb 080300000000000000 0101");
    expectBytes(LoginResponse(7, LoginResponseStatus::DirectoryServerMisconfigurationError, {}, -1, false),
                "0800 0607000000 0208 1800000000 08ffffffffffffffff 0100");
    expectBytes(InitConnectionRequest(7, data), "4e00 0607000000 1802000000aabb");
    expectBytes(InitConnectionResponse(7, InitConnectionStatus::StatusLoginRequired), "0600 0607000000 0201");
    expectBytes(LogoutRequest(-2), "9f00 06feffffff");
    expectBytes(LogoutResponse(7), "a000 0607000000 1800000000");
    expectBytes(RenewWebApiAccessTokenRequest(7, 3, 1000), "f300 0607000000 080300000000000000 08e803000000000000");
    expectBytes(RenewWebApiAccessTokenResponse(7, data), "f400 0607000000 1802000000aabb");
}

TEST(KnownBytes, ofWritingTextMessages)
{
    expectBytes(CreateTextMessageRequest(7, 12, 4, TextMessageType::Meeting, TextMarkupType::TextHtml, "hé", data),
                "c600 0607000000 080c00000000000000 080400000000000000 040002 0202 1a0300000068c3a9 1802000000aabb");
    expectBytes(CreateTextMessageResponse(7, 5), "c700 0607000000 1800000000 080500000000000000");
    expectBytes(CreateTextMessageResponse(7, refusal), "c700 0607000000" + refusalItem + "08ffffffffffffffff");
    expectBytes(UpdateTextMessageRequest(7, 5, TextMessageType::Issue, TextMarkupType::TextCode, "x", data),
                "c800 0607000000 080500000000000000 040001 0204 1a0100000078 1802000000aabb");
    expectBytes(UpdateTextMessageResponse(7, refusal), "c900 0607000000" + refusalItem + "08ffffffffffffffff");
    expectBytes(DeleteTextMessageRequest(7, 5), "ca00 0607000000 080500000000000000");
    expectBytes(TextMessageCreatedEvent(textMessage), "7700" + textMessageItem + "1800000000");
    expectBytes(TextMessageChangedEvent(textMessage), "7a00" + textMessageItem + "1800000000");
    expectBytes(TextMessageDeletedEvent(5), "1d00 080500000000000000");
    expectBytes(TypingStateBroadcast(3, 12, true, 5, 6),
                "3400 080300000000000000 080c00000000000000 0101 080500000000000000 080600000000000000");
}

TEST(KnownBytes, ofTheDetailsOfTextMessages)
{
    const QByteArray ids = "0607000000 080500000000000000 ";
    expectBytes(SetIssueAssigneesRequest(7, 5, {4, 3}), "0801" + ids + "1202000000 0300000000000000 0400000000000000");
    expectBytes(SetTextMessageUserReactionRequest(7, 5, "👍"), "1201" + ids + "1a04000000f09f918d");
    expectBytes(SetTextMessageTypeRequest(7, 5, TextMessageType::Issue), "1401" + ids + "040001");
    expectBytes(SetTextMessagePriorityRequest(7, 5, TextMessagePriority::Low), "1601" + ids + "0204");
    expectBytes(SetIssueTypeRequest(7, 5, IssueType::Bug), "1801" + ids + "0203");
    expectBytes(SetIssueStatusRequest(7, 5, IssueStatus::Declined), "1a01" + ids + "0207");
    expectBytes(SetMeetingDateTimeDurationRequest(7, 5, DateTimeDuration::of(1000, 2000)),
                "1c01" + ids + "1810000000 e803000000000000 d007000000000000");
}

TEST(KnownBytes, ofTheHistory)
{
    expectBytes(TextMessagesInRoomRequest(7, 12, 4, 100, 20, MessageFetchDirection::Next),
                "7801 0607000000 080c00000000000000 080400000000000000 086400000000000000 0614000000 0101");
    expectBytes(TextMessagesInRoomResponse(7, 12, 4, textMessages, attachments, {{5, 2}}),
                "7901 0607000000 080c00000000000000 080400000000000000" + textMessageSetItem + attachmentSetItem
                    + "1813000000 0601000000 080500000000000000 0602000000");
    expectBytes(LatestTextMessagesInRoomRequest(7, 12, 100, 20),
                "a700 0607000000 080c00000000000000 086400000000000000 0614000000");
    expectBytes(LatestTextMessagesInRoomResponse(7, 12, textMessages, attachments),
                "a800 0607000000 080c00000000000000" + textMessageSetItem + "1800000000" + attachmentSetItem);
    expectBytes(TextMessageBundleRequest(7, {{12, 100}, {11, 5}}),
                "8101 0607000000 1204000000 0b00000000000000 0500000000000000 0c00000000000000 6400000000000000");
    expectBytes(TextMessageBundleResponse(7, textMessages, attachments),
                "8201 0607000000" + textMessageSetItem + attachmentSetItem);
    expectBytes(SetTextMessagesReadTimestampsRequest(7, {5}, {}),
                "e800 0607000000 1201000000 0500000000000000 1200000000");
}

TEST(KnownBytes, ofSynchronisation)
{
    const RoomChecksums checksums{{12, data}};
    const QByteArray checksumsItems = "0607000000 1810000000 080c00000000000000 1802000000aabb";
    expectBytes(TextMessageSummaryChecksumsRequest(7, 25), "3700 0607000000 0619000000");
    expectBytes(AttachmentSummaryChecksumsRequest(7, 25), "3d00 0607000000 0619000000");
    expectBytes(TextMessageSummaryChecksumsResponse(7, checksums), "3800" + checksumsItems);
    expectBytes(AttachmentSummaryChecksumsResponse(7, checksums), "3e00" + checksumsItems);

    const EntityPageList pages({EntityPage::of(5, 9, data)});
    const QByteArray room = "0607000000 080c00000000000000 ";
    const QByteArray pagesItem = "181e000000 1819000000 080500000000000000 080900000000000000 1802000000aabb";
    expectBytes(TextMessagePagesRequest(7, 12, 25), "3900" + room + "0619000000");
    expectBytes(AttachmentPagesRequest(7, 12, 25), "3f00" + room + "0619000000");
    expectBytes(TextMessagePagesResponse(7, 12, pages), "3a00" + room + pagesItem);
    expectBytes(AttachmentPagesResponse(7, 12, pages), "4000" + room + pagesItem);

    const EntityIdRange range = EntityIdRange::of(5, 9);
    const EntityIdToLastModifiedMap times{{6, 1000}};
    const QByteArray rangeItems = "080500000000000000 080900000000000000 ";
    const QByteArray timesItem = "1810000000 0600000000000000 e803000000000000";
    expectBytes(TextMessageIdToLastModifiedRequest(7, 12, range), "3b00" + room + rangeItems);
    expectBytes(AttachmentIdToLastModifiedRequest(7, 12, range), "4100" + room + rangeItems);
    expectBytes(TextMessageIdToLastModifiedResponse(7, 12, range, times), "3c00" + room + rangeItems + timesItem);
    expectBytes(AttachmentIdToLastModifiedResponse(7, 12, range, times), "4200" + room + rangeItems + timesItem);

    expectBytes(TextMessagesRequest(7, {5, 3}), "7800 0607000000 1810000000 0300000000000000 0500000000000000");
    expectBytes(AttachmentsRequest(7, {5, 3}), "7200 0607000000 1810000000 0300000000000000 0500000000000000");
    expectBytes(TextMessagesResponse(7, textMessages), "7900 0607000000" + textMessageSetItem + "1800000000");
    expectBytes(AttachmentsResponse(7, attachments), "7300 0607000000" + attachmentSetItem);
}

TEST(KnownBytes, ofAttachments)
{
    const QByteArray ids = "0607000000 080900000000000000 ";
    expectBytes(CreateAttachmentRequest(7, 12, -1, "a", 300),
                "7000 0607000000 080c00000000000000 08ffffffffffffffff 1a0100000061 082c01000000000000");
    expectBytes(CreateAttachmentResponse(7, attachment), "7100 0607000000 1800000000" + attachmentItem);
    expectBytes(CreateAttachmentResponse(7, Attachment()), "7100 0607000000 1800000000 1800000000");
    expectBytes(AttachmentCreatedEvent(attachment), "7400" + attachmentItem);
    expectBytes(AttachmentChangedEvent(attachment), "7500" + attachmentItem);
    expectBytes(AttachmentDeletedEvent(9), "2400 080900000000000000");
    expectBytes(DeleteAttachmentRequest(7, 9), "c000" + ids);
    expectBytes(RenameAttachmentRequest(7, 9, "b"), "be00" + ids + "1a0100000062");
    expectBytes(MoveAttachmentToAnotherTextMessageRequest(7, 9, 5), "7601" + ids + "080500000000000000");
    expectBytes(UpdateAttachmentStateRequest(7, 9, AttachmentState::UploadFromClientToServerInProgress),
                "4a00" + ids + "0208");
    expectBytes(SetAttachmentFileChecksumRequest(7, 9, data), "0a01" + ids + "1802000000aabb");
    expectBytes(SetAttachmentThumbnailRequest(7, 9, data), "8900" + ids + "1802000000aabb");
    expectBytes(AttachmentThumbnailRequest(7, 9), "6e00" + ids);
    expectBytes(AttachmentThumbnailResponse(7, 9, data), "6f00 0607000000 1800000000 080900000000000000 1802000000aabb");
}

TEST(KnownBytes, ofTheTransferOfFiles)
{
    const QByteArray ids = "0607000000 080900000000000000 ";
    expectBytes(AttachmentFileInfoRequest(7, 9), "4c00" + ids);
    expectBytes(AttachmentFileInfoResponse(7, 9, true, 300), "4d00" + ids + "0101 082c01000000000000");
    expectBytes(AppendAttachmentChunkRequest(7, 9, 1ll << 32, data), "2700" + ids + "080000000001000000 1802000000aabb");
    expectBytes(AppendAttachmentChunkResponse(7, 9, AppendAttachmentChunkError::ChunkDataTooLongError),
                "2800 0607000000 1800000000 080900000000000000 0204");
    expectBytes(AttachmentChunkRequest(7, 9, 300, 1000), "2a00" + ids + "082c01000000000000 06e8030000");
    expectBytes(AttachmentChunkResponse(7, refusal, 9, 300, data),
                "2b00 0607000000" + refusalItem + "080900000000000000 082c01000000000000 1802000000aabb");
    expectBytes(AttachmentUploadProgressEvent(9, 300), "2900 080900000000000000 082c01000000000000");
    expectBytes(AttachmentChecksumCalculationProgressBroadcast(9, 300), "2e00 080900000000000000 082c01000000000000");
}

TEST(KnownBytes, ofCharts)
{
    expectBytes(UsersToRoomsChartRequest(7, data), "5c00 0607000000 1802000000aabb");
    expectBytes(UsersToRoomsChartResponse(7, UsersToRoomsChart()), "5d00 0607000000 1800000000");
    expectBytes(chartOfOneModerator(), "5d00" + chartOfOneModeratorItems());
}

TEST(KnownBytes, ofAudio)
{
    const auto opus = TarnelAudioFrame::of(data, 5, 960);
    const QByteArray opusItem = "180f000000 1802000000aabb 050500 07c0030000";
    expectBytes(TransmitOpusFrameCommand(-1, opus), "8a01 08ffffffffffffffff" + opusItem);
    expectBytes(OpusFrameEvent(3, 7, opus), "8b01 080300000000000000 0607000000" + opusItem);

    const auto old = OldTarnelAudioFrame::of(data, 5, 1000);
    const QByteArray oldItem = "1819000000 010180bb010a00 e803000000000000 0500000000000000 aabb";
    expectBytes(TransmitAudioFrameCommand(old), "a100" + oldItem);
    expectBytes(AudioFrameEvent(3, 7, old), "a200 080300000000000000 0607000000" + oldItem);

    expectBytes(EndCallRequest(7, 12, 3, CallEndReason::CallDeclined),
                "a301 0607000000 080c00000000000000 080300000000000000 0203");
    expectBytes(CallEndedEvent(12, 4, CallEndReason::CalleeIsBusy, 3),
                "a901 080c00000000000000 080400000000000000 0205 080300000000000000");
}

TEST(KnownBytes, ofVideo)
{
    const QList layers{SvcVideoFrameLayer::of(QSize(16, 9), 100, "a"), SvcVideoFrameLayer::of(QSize(32, 18), 200, "b")};
    const auto scalable = SvcVideoFrame::of(5, true, layers, QSize(64, 36));
    const QByteArray scalableItem = "183d000000 0605000000 0101 0602000000"
                                    " 1e1000000009000000 0664000000 180100000061"
                                    " 1e2000000012000000 06c8000000 180100000062 1e4000000024000000";
    expectBytes(TransmitSvcVideoFrameRequest(7, scalable), "a300 0607000000" + scalableItem);
    expectBytes(TransmitSvcVideoFrameResponse(7, 1000), "a400 0607000000 08e803000000000000");
    expectBytes(SvcVideoFrameEvent(1, 3, scalable), "a500 080100000000000000 080300000000000000" + scalableItem);
    expectBytes(SvcVideoFrameEventConfirmationCommand(1, 1000), "a600 080100000000000000 08e803000000000000");

    const auto frame = TarnelVideoFrame::of(VideoCodingFormat::VP9, data, 2, true, 40, 1000, 2000, QSize(1, 25), "x");
    const QByteArray frameItem = "183a000000 0203 1802000000aabb 0602000000 0101 082800000000000000"
                                 " 08e803000000000000 08d007000000000000 1e0100000019000000 180100000078";
    expectBytes(TransmitVideoFrameRequest(7, frame), "7a01 0607000000" + frameItem);
    expectBytes(TransmitVideoFrameResponse(7), "7b01 0607000000");
    expectBytes(VideoFrameEvent(3, frame), "7c01 080300000000000000" + frameItem);

    expectBytes(CameraSnapshotBroadcast(3, data), "3300 080300000000000000 1802000000aabb");
    expectBytes(SendScreenVideoFrameRequest(7, 12, data), "f500 0607000000 080c00000000000000 1802000000aabb");
    expectBytes(ScreenVideoFrameEvent(12, 3, data), "f700 080c00000000000000 080300000000000000 1802000000aabb");
    expectBytes(RemoteUserInputEvent(12, 3, 4, data),
                "ab00 080c00000000000000 080300000000000000 080400000000000000 1802000000aabb");
}

TEST(KnownBytes, ofValuesWithAFormOfTheirOwn)
{
    expectBytes(PresenceStatusChangedEvent({{9, PresenceStatus::Sleeping}, {3, PresenceStatus::Away}}),
                "1000 1812000000 0300000000000000 03 0900000000000000 06");
    expectBytes(UserIntercomSummariesResponse(7, {UserIntercomSummary::of(3, FlatSet<qint64>{1}, FlatSet<qint64>{2},
                                                                          FlatSet<qint64>{4}, FlatSet<qint64>())}),
                "9400 0607000000 080300000000000000 1201000000 0100000000000000 1201000000 0200000000000000"
                " 1201000000 0400000000000000 1200000000");
    expectBytes(PingScoresResponse(7, {{3, PingScore::of(40, 2)}}), "9600 0607000000 180c000000 0300000000000000 2800 0200");
    expectBytes(UserThumbnailsResponse(7, {{9, "x"}, {4, ""}}),
                "d100 0607000000 0602000000 080400000000000000 1800000000 080900000000000000 180100000078");
    expectBytes(TestPushNotificationRequest(7, PushNotificationTarget::AllUsers), "4e01 0607000000 0601000000");
    expectBytes(FirebaseOptionsResponse(7, FirebaseOptions::of("a", "b", "c")),
                "8f01 0607000000 1a0100000061 1a0100000062 1a0100000063");
    expectBytes(ClearChatHistoryRequest(7, 12, 1000),
                "6801 0607000000 080c00000000000000 08e803000000000000 080000000000000000 080000000000000000");
    expectBytes(ClearChatHistoryRequest(7, 12, TimeRange(1000, 2000)),
                "6801 0607000000 080c00000000000000 08ffffffffffffffff 08e803000000000000 08d007000000000000");
}

TEST(KnownBytes, ofCompressedMessages)
{
    // The mark, the code, the length with its high byte first, and a zlib stream of one stored block.
    expectToRead(hex("007f 9f00 00000005 7801 01 0500 faff 0607000000 003f000e"), LogoutRequest(7));

    const QByteArray chart = chartOfOneModerator().toByteArray(Compression::Allowed);
    EXPECT_EQ(chart.first(9), hex("007f 5d00 0000018d 78"));
    EXPECT_EQ(qUncompress(chart.sliced(4)), hex(chartOfOneModeratorItems()));
}
// clang-format on
