// Where a message class departs from the rule that it reads exactly what it writes.
#include "client_server_protocol/Lists.h"
#include "client_server_protocol/messages/All.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <QDateTime>

#include <source_location>

using namespace client_server_protocol;
using namespace testing;
using namespace Qt::StringLiterals;

namespace {

using Here = std::source_location;
using Ids = QList<qint64>;
using Codes = QList<qint16>;

// An empty record, which many readers accept without a word.
const QByteArray none;
// Bytes that cannot be read as a list, in contrast to the empty ones above.
const QByteArray noList = hex("ff");

// Reads the list and compares the log, the text and the written form with what is expected. The
// text alone would not do, since it leaves out secrets and the rest of long values; the written
// form shows those differences. The default for the location is evaluated at the call, so a
// failure points to the line of the test.
template<class Message>
void expectRead(const ArgList& args, const Message& expected, const QStringList& lines = {},
                Here at = Here::current())
{
    const ScopedTrace trace(at.file_name(), int(at.line()), "");
    LogCapture log;
    const Message message = Message::fromArgs(args);
    // The log is taken before the messages are printed and written, so that it holds the lines of
    // the read alone.
    EXPECT_EQ(log.take(), lines);
    EXPECT_EQ(message.toString(), expected.toString());
    EXPECT_EQ(message.toArgs(), expected.toArgs());
}

// Without other lines given, the one line shows the list.
template<class Message>
void expectRefused(const ArgList& args, QStringList lines = {}, Here at = Here::current())
{
    // An empty list stands for the usual line, so a refusal without any line cannot be expected
    // through this function. QDebug puts the text in quotes, as the log does.
    if (lines.isEmpty())
        lines.append("Wrong args: " + QDebug::toString(args.toString()));
    // A refused read gives the same message as the default constructor. The location is passed on,
    // or failures would point here.
    expectRead(args, Message(), lines, at);
}

} // namespace

// Host and port may be missing together, but not the port alone: a list that ends after the host
// is refused, as the test of refusals shows.
TEST(OlderList, ofHandshakeOrLoginIsFilledUp)
{
    expectRead(listOf(7, 21), HandshakeRequest(7, 21, HostPort("", 0), {}));
    expectRead(listOf(7, 21, u"a"_s, quint16(1)), HandshakeRequest(7, 21, HostPort("a", 1), {}));
    expectRead(listOf(7, none, qint16(20), qint16(21), u"a"_s, quint16(1)),
               HandshakeResponse(7, 20, 21, HostPort("a", 1), {}, {}));

    // The client type counts only if the token follows it. With qint8(4) as the last item the type
    // stays Unknown; with a token behind it, the same 4 gives Android.
    const LoginRequest oldest(7, "ann", "pw", ClientType::Unknown, "", true);
    expectRead(listOf(7, u"ann"_s, u"pw"_s), oldest);
    expectRead(listOf(7, u"ann"_s, u"pw"_s, qint8(4)), oldest);
    expectRead(listOf(7, u"ann"_s, u"pw"_s, qint8(4), u"t"_s),
               LoginRequest(7, "ann", "pw", ClientType::Android, "t", true));
    // A missing id becomes -1 here, whereas the null LoginResponse has 0.
    expectRead(listOf(7, qint8(0), none), LoginResponse(7, LoginResponseStatus::Success, {}, -1, false));
    expectRead(listOf(7, qint8(0), none, 3ll), LoginResponse(7, LoginResponseStatus::Success, {}, 3, false));
}

TEST(OlderList, isFilledUp)
{
    expectRead(listOf(7, 1000ll), TcpPingRequest(7, 1000, 0));
    expectRead(listOf(7, 1000ll), TcpPingResponse(7, 1000, 0));
    expectRead(listOf(7), PresenceStatusesRequest(7, {}));
    expectRead(listOf(7, "a"_ba), UserPicturesChecksumResponse(7, "a", none));
    expectRead(listOf(7, none, 9ll),
               AppendAttachmentChunkResponse(7, 9, AppendAttachmentChunkError::NoError));
    expectRead(listOf(7, 9ll, 300ll), AttachmentChunkRequest(7, 9, 300, 1'024'000));
    expectRead(listOf(5ll, 9ll, true), TypingStateBroadcast(5, 9, true, -1, -1));
    expectRead(listOf(5ll, 9ll, true, 12ll), TypingStateBroadcast(5, 9, true, 12, -1));
    // The ids are sorted and freed of duplicates even if no times come with them.
    expectRead(listOf(7, Ids{2, 1, 2}), SetTextMessagesReadTimestampsRequest(7, {1, 2}, {}));
    // A list of five items is the older form: 0 is filled in between 12 and 100, and the bool at
    // the end becomes a direction, here true for Next.
    expectRead(listOf(7, 12ll, 100ll, 20, true),
               TextMessagesInRoomRequest(7, 12, 0, 100, 20, MessageFetchDirection::Next));

    const auto health = TarnelServerHealth::of(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16);
    // The last three values count only together. The list has two of them, 1000 and 2, and both
    // are dropped in favour of zeros.
    expectRead(listOf(7, health.toByteArray(), u"1.0"_s, qint16(20), qint16(21), 1000ll, 2),
               ServerHealthResponse(7, health, "1.0", 20, 21, 0, 0, 0));
}

TEST(RepeatedId, countsOnceWithItsLastTime)
{
    // Id 2 comes first with 30 and then with 20, and the later time wins. The times then follow
    // the sorted ids: 10 for 1 and 20 for 2.
    expectRead(listOf(7, Ids{2, 1, 2}, Ids{30, 10, 20}),
               SetTextMessagesReadTimestampsRequest(7, {1, 2}, {10, 20}));
}

// An item may be missing, but one that is there with another type is not replaced by the default:
// it refuses the whole message. Width matters too, so an int does not pass for a qint64, nor a
// qint64 for an int.
TEST(OptionalItem, mustHaveItsTypeIfItIsThere)
{
    expectRefused<TcpPingRequest>(listOf(7, 1000ll, 30));
    expectRefused<PresenceStatusesRequest>(listOf(7, u"a"_s));
    expectRefused<AttachmentChunkRequest>(listOf(7, 9ll, 300ll, 10ll));
    expectRefused<TypingStateBroadcast>(listOf(5ll, 9ll, true, u"a"_s));
    expectRefused<SetRoomNotificationsMutedRequest>(listOf(7, 42ll, qint8(1)));
    expectRefused<AttachmentPagesRequest>(listOf(7, 12ll, 25ll));
    // Five items make this the older form, which ends with a bool. The 20 at the end is none, so
    // the list is not taken for a newer one that lacks its direction.
    expectRefused<TextMessagesInRoomRequest>(listOf(7, 12ll, 5ll, 100ll, 20));
}

// These classes use the optional item only if nothing follows it. In (7, 25, 1) the 25 is no
// longer last, so the default of 10 applies, and nothing is logged.
TEST(OptionalItem, ofSomeCountsOnlyAtTheVeryEnd)
{
    expectRead(listOf(7), TextMessageSummaryChecksumsRequest(7, 10));
    expectRead(listOf(7, 25, 1), TextMessageSummaryChecksumsRequest(7, 10));
    expectRead(listOf(7, 25, 1), AttachmentSummaryChecksumsRequest(7, 10));
    expectRead(listOf(7, 12ll), TextMessagePagesRequest(7, 12, 10));
    expectRead(listOf(7, 12ll, 25, 0), TextMessagePagesRequest(7, 12, 10));
    expectRead(listOf(7, 12ll, 25, 0), AttachmentPagesRequest(7, 12, 10));
    expectRead(listOf(7, 42ll, true), SetRoomPinnedRequest(7, 42, true));
    // The extra item turns true into false. Appending anything to this list would therefore make
    // such a reader unpin the room instead of pinning it.
    expectRead(listOf(7, 42ll, true, 1), SetRoomPinnedRequest(7, 42, false));
    expectRead(listOf(7, 42ll, true, 1), SetRoomArchivedRequest(7, 42, false));
    expectRead(listOf(7, 42ll, true, 1), SetRoomNotificationsMutedRequest(7, 42, false));
}

TEST(MissingOrMistypedItem, isForgivenByAFew)
{
    const CreateUserRequest withoutProfile(7, "ann", "pw", UserProperties::fromByteArray(none));
    expectRead(listOf(7, u"ann"_s, u"pw"_s), withoutProfile);
    // An int in place of the properties has the same effect as no item at all.
    expectRead(listOf(7, u"ann"_s, u"pw"_s, 1), withoutProfile);
    expectRead(listOf(7, none), CreatePrivateRoomResponse(7, -1));
    // The 12 is an int and not a qint64, so it is not taken as the id, and -1 remains.
    expectRead(listOf(7, none, 12), CreatePrivateRoomResponse(7, -1));
    expectRead(listOf(7), SimulateServerCrashRequest(7, SimulateServerCrashRequest::CurrentThread));
    // The mistyped first item costs the second one as well: qint8(1) has the right type, but 0 is
    // read.
    expectRead(listOf(u"a"_s, qint8(1)), SimulateServerCrashRequest(0, 0));
    expectRead(listOf(), ClearStorageCacheRequest(0));

    PingTimes times;
    times.m_roundTripTimesByUserId = {{0, {10, 12}}, {5, {}}};
    // Ids and lists of times alternate after the first item. The text in place of an id gives the
    // key 0, which keeps its times 10 and 12, and the 5 without a list gets an empty one.
    expectRead(listOf(9, u"a"_s, Codes{10, 12}, 5ll), PingTimesResponse(9, times));
}

// The item has to be there and to have its type, but its content is ignored, even if it holds a
// readable error or bytes that are no list.
TEST(AlwaysEmptyItem, isNeverLookedInto)
{
    const QByteArray error = ResponseError("no").toByteArray();
    expectRead(listOf(7, error, none), CreateAttachmentResponse(7, Attachment()));
    expectRead(listOf(7, noList, 9ll, qint8(3)),
               AppendAttachmentChunkResponse(7, 9, AppendAttachmentChunkError::WrongChunkOffsetError));
    expectRefused<CreateAttachmentResponse>(listOf(7, 1, none));

    expectRead(listOf(none, 1), TextMessageCreatedEvent(TextMessage()));
    // The 1.5 shows that not even the type of this item matters. Its place does: the next list
    // lacks the item and is refused.
    expectRead(listOf(7, 12ll, none, 1.5, none), LatestTextMessagesInRoomResponse(7, 12, {}, {}));
    expectRefused<LatestTextMessagesInRoomResponse>(listOf(7, 12ll, none, none));
}

// An unknown number does not refuse the message. It is logged once, with the exact words given
// here, and replaced by a value that depends on the class.
TEST(UnknownNumber, isLoggedAndGivesTheFallback)
{
    expectRead(listOf(7, qint8(7), none, 3ll, true),
               LoginResponse(7, LoginResponseStatus::UnknownError, {}, 3, true), {"Unexpected value: 7"});
    expectRead(listOf(7, qint8(2)), InitConnectionResponse(7, InitConnectionStatus::StatusUnknownError),
               {"Unexpected statusValue: 2"});
    // The fallback need not be an error: an unknown picture status reads as not modified, and the
    // unknown chunk error below reads as NoError.
    expectRead(listOf(7, qint8(-1), 9ll, none),
               RoomPictureResponse(7, PictureStatus::StatusNotModified, 9, {}),
               {"Unexpected statusValue: -1"});
    expectRead(listOf(7, none, 9ll, qint8(9)),
               AppendAttachmentChunkResponse(7, 9, AppendAttachmentChunkError::NoError),
               {"Unexpected value: 9"});
    expectRead(listOf(7, 12ll, 3ll, qint8(12)), EndCallRequest(7, 12, 3, CallEndReason::Unknown),
               {"Unexpected value: 12"});
    expectRead(listOf(7, qint8(7)),
               UserSelfRegistrationResponse(7, UserSelfRegistrationError::UnspecifiedError),
               {"Unhandled case: 7"});
    expectRead(listOf(7, qint8(9), u"a"_s),
               SendEmailAddressVerificationCodeResponse(
                   7, SendEmailAddressVerificationCodeError::UnspecifiedError, "a"),
               {"Unhandled case: 9"});
    // An unknown user status reads as Suspended, so the account is not taken for an active one.
    expectRead(listOf(7, 3ll, qint8(7)), SetUserStatusRequest(7, 3, UserStatus::Suspended),
               {"Unexpected intValue: 7"});
    expectRead(listOf(7, qint8(4)), SetPresenceStatusRequest(7, PresenceStatus::Undefined),
               {"Unexpected intValue: 4"});
}

// These two pass the number on as it came and log nothing, so code that uses it must expect values
// without a name.
TEST(UnknownNumber, isKeptByTwo)
{
    expectRead(listOf(7, qint8(7)), SimulateServerCrashRequest(7, 7));
    expectRead(listOf(7, 2), TestPushNotificationRequest(7, PushNotificationTarget(2)));
}

TEST(ReceivedValue, isPutRight)
{
    // The codes arrive unsorted and with 1 twice; they are kept in ascending order, each once.
    expectRead(listOf(7, 21, u"a"_s, quint16(1), Codes{5, 1, 32512, 1}),
               HandshakeRequest(7, 21, HostPort("a", 1), {1, 5, 32512}));
    // An address without a port or with a blank host counts as no address at all, so the other
    // half is dropped too.
    for (const auto& [host, port] : {std::pair(u"a"_s, 0), std::pair(u"  "_s, 443)})
        expectRead(listOf(7, none, qint16(20), qint16(21), host, quint16(port)),
                   HandshakeResponse(7, 20, 21, HostPort(), {}, {}));

    expectRead(listOf(7, 3ll, Ids{5, 3, 5}), AddUserToPublicRoomsRequest(7, 3, {3, 5}));
    // The 28 bytes hold three whole ids of eight bytes, 5, 3 and 5, in little-endian order. The
    // four bytes left over are ignored.
    expectRead(listOf(7, hex("0500000000000000 0300000000000000 0500000000000000 09000000")),
               TextMessagesRequest(7, {3, 5}));
    // Ids and their values alternate. Id 10 comes with 100 and then with 50, and the last value
    // wins.
    expectRead(listOf(7, Ids{10, 100, 10, 50}), TextMessageBundleRequest(7, {{10, 50}}));
    expectRead(listOf(7, 2, 5ll, "a"_ba, 5ll, "b"_ba), UserThumbnailsResponse(7, {{5, "b"}}));
    // A negative count gives no thumbnails here, while the list of counts in
    // TextMessagesInRoomResponse is refused for it.
    expectRead(listOf(7, -1), UserThumbnailsResponse(7, UserThumbnails()));
    // The nested list starts with its count. One pair, 10 and 3, is read, and the 99 behind it is
    // ignored.
    expectRead(listOf(7, 12ll, 0ll, none, none, listOf(1, 10ll, 3, 99).data()),
               TextMessagesInRoomResponse(7, 12, 0, {}, {}, {{10, 3}}));
    expectRead(listOf(7, 9ll, none, noList), SetRoomPictureRequest(7, 9, none, {}));
    // If a list has both an age and a range, the age wins. The next list has -1 as its age, so
    // there the range counts.
    expectRead(listOf(5, 9ll, 1000ll, 100ll, 200ll), ClearChatHistoryRequest(5, 9, 1000));
    expectRead(listOf(5, 9ll, -1ll, 0ll, 0ll), ClearChatHistoryRequest(5, 9, TimeRange(0, 0)));
}

TEST(PingScores, ofOneUserAreReadInReverse)
{
    const auto response = PingScoresResponse::fromArgs(
        listOf(7, hex("0700000000000000 2800 0300 0700000000000000 3700 0900 ff")));

    // Both entries belong to user 7: 40 with 3 comes first in the bytes, then 55 with 9. The
    // values of one key come back with the last one inserted first, and the single byte at the end
    // is ignored.
    EXPECT_THAT(response.pingScores().values(7), ElementsAre(PingScore::of(55, 9), PingScore::of(40, 3)));
}

// Unlike surplus items, missing parts are not forgiven. The only line logged is the one about the
// whole list.
TEST(IncompleteValue, refusesItsMessage)
{
    // A summary is an id with four lists. The one for 3 is complete, but the one for 4 has only
    // two lists, which also costs the complete one.
    expectRefused<UserIntercomSummariesResponse>(
        listOf(7, 3ll, Ids(), Ids(), Ids(), Ids(), 4ll, Ids(), Ids()));
    expectRefused<UserThumbnailsResponse>(listOf(7, 2, 5ll, none));
    // Three numbers cannot be split into pairs, so 11 has no value.
    expectRefused<TextMessageBundleRequest>(listOf(7, Ids{10, 100, 11}));
    expectRefused<TextMessagesInRoomResponse>(listOf(7, 12ll, 0ll, none, none, listOf(2, 10ll, 3).data()));
    expectRefused<TextMessagesInRoomResponse>(listOf(7, 12ll, 0ll, none, none, listOf(-1).data()));
    expectRefused<SetMeetingDateTimeDurationRequest>(listOf(7, 5ll, none));
    expectRefused<TransmitAudioFrameCommand>(listOf(QByteArray(22, 1)));
    expectRefused<OpusFrameEvent>(listOf(3ll, 7, listOf(none, 5u, 960u).data()));
}

TEST(UnreadableRecord, isLoggedBeforeTheListThatItRefuses)
{
    // Each row has the type, the list and the start of the first line. An empty start fits any
    // line, so there only the number and order of the lines are checked.
    const std::tuple<NetworkMessageType, ArgList, QString> cases[] = {
        {NetworkMessageType::AttachmentSummaryChecksumsResponse, listOf(7, noList), "Cannot create args"},
        {NetworkMessageType::TextMessageSummaryChecksumsResponse, listOf(7, listOf(9ll).data()),
         "Wrong args: \"ArgList[Int64:9]\""},
        {NetworkMessageType::UsersToRoomsChartResponse, listOf(7, listOf(9ll).data()),
         "Wrong args: \"ArgList[Int64:9]\""},
        {NetworkMessageType::SetMeetingDateTimeDurationRequest, listOf(7, 5ll, QByteArray(8, 0)),
         "Wrong serializedForm.length()"},
        {NetworkMessageType::SetBasicPublicRoomPermissionsRequest, listOf(7, listOf(qint8(1)).data()), ""},
        {NetworkMessageType::UserPictureChangedEvent, listOf(noList), ""},
    };
    LogCapture log;
    for (const auto& [type, args, firstLine] : cases) {
        EXPECT_FALSE(NetworkMessage::createFromArgs(type, args));
        const QStringList lines = log.take();
        // The line of the record comes first, then that of the list around it. The third appears
        // because the read goes through createFromArgs; a direct fromArgs ends with the list.
        // ASSERT protects the access to lines[0] below.
        ASSERT_THAT(lines, ElementsAre(_, "Wrong args: " + QDebug::toString(args.toString()), _))
            << type.value();
        EXPECT_TRUE(lines[0].startsWith(firstLine)) << lines[0].toStdString();
    }
}

// Unreadable options cost one log line but not the message. That a message was created thus does
// not tell whether its options could be read.
TEST(UnreadableSettings, leaveTheirMessageWhole)
{
    LogCapture log;
    for (const auto& [type, args] : {
             std::pair(NetworkMessageType::SetDirectoryServerOptionsRequest, listOf(7, noList, true)),
             std::pair(NetworkMessageType::SetSmtpServerOptionsRequest, listOf(7, noList)),
             std::pair(NetworkMessageType::SetServerPushNotificationOptionsRequest, listOf(7, noList)),
             std::pair(NetworkMessageType::SetUserSelfRegistrationOptionsRequest, listOf(7, none)),
             std::pair(NetworkMessageType::SetWebClientOptionsRequest, listOf(7, noList)),
             std::pair(NetworkMessageType::SetUserPushNotificationOptionsRequest, listOf(7, noList)),
             std::pair(NetworkMessageType::SetUserSessionDiagnosticSettingsRequest, listOf(7, noList)),
             std::pair(NetworkMessageType::TelemetrySnapshotEvent, listOf(noList)),
         }) {
        EXPECT_TRUE(NetworkMessage::createFromArgs(type, args)) << type;
        EXPECT_THAT(log.take(), SizeIs(1)) << type;
    }
}

// These log the first item that could not be read, or the reason, in place of the whole list. An
// item of the wrong type is reported like a missing one: the int 5 is no qint64.
TEST(Refusal, hasWordsOfItsOwnInAFew)
{
    expectRefused<HandshakeRequest>(listOf(7, 21, u"a"_s), {"\"Cannot read quint16 by index 3\""});
    expectRefused<DeleteUserSessionRequest>(listOf(7), {"\"Cannot read QByteArray by index 1\""});
    expectRefused<RemoteControlEnabledEvent>(listOf(3ll, 12ll), {"\"Cannot read QList<qint64> by index 2\""});
    expectRefused<SetTextMessageUserReactionRequest>(listOf(7, 5), {"\"Cannot read qint64 by index 1\""});
    expectRefused<SetTextMessagesReadTimestampsRequest>(listOf(7, Ids{1, 2}, Ids{5}),
                                                        {"Wrong readTimestamps size"});
    for (const QByteArray& health : {none, noList})
        expectRefused<ServerHealthResponse>(listOf(7, health, u"1.0"_s, qint16(21), qint16(21)),
                                            {"Cannot create TarnelServerHealth from QByteArray"});
}

// A refused read gives these values, so changing a default constructor also changes what the
// receiver of a refused message sees.
TEST(NullMessage, hasOtherValuesThanZeroInSomeClasses)
{
    EXPECT_EQ(LoginResponse().toArgs(), listOf(0, qint8(3), none, 0ll, false));
    EXPECT_EQ(UserPictureResponse().toArgs(), listOf(0, qint8(1), 0ll, none));
    EXPECT_EQ(RoomPictureRequest().toArgs(), listOf(0, -1ll, -1ll));
    EXPECT_EQ(RoomPictureResponse().toArgs(), listOf(0, qint8(1), -1ll, none));
    EXPECT_EQ(ClonePublicRoomResponse().toArgs(), listOf(0, none, -1ll));
    EXPECT_EQ(ClearChatHistoryRequest().toArgs(), listOf(0, 0ll, -1ll, 0ll, 0ll));
    EXPECT_EQ(AttachmentPagesResponse().toArgs(), listOf(0, -1ll, none));
    EXPECT_EQ(UpdateAttachmentStateRequest().toArgs(), listOf(0, 0ll, qint8(1)));
    EXPECT_EQ(CreateTextMessageRequest().toArgs(), listOf(0, 0ll, 0ll, qint16(0), qint8(1), QString(), none));
    // The last two values differ here, -1 and 0, while an older list that lacks both is filled up
    // with -1 twice.
    EXPECT_EQ(TypingStateBroadcast().toArgs(), listOf(0ll, 0ll, false, -1ll, 0ll));
    EXPECT_EQ(SetTextMessagePriorityRequest().toArgs(), listOf(0, -1ll, qint8(3)));
    EXPECT_EQ(SetIssueStatusRequest().toArgs(), listOf(0, -1ll, qint8(1)));
    EXPECT_EQ(TransmitOpusFrameCommand().toArgs(), listOf(-1ll, none));
    EXPECT_EQ(RemoteUserInputEvent().toArgs(), listOf(-1ll, -1ll, -1ll, none));
    EXPECT_EQ(SetWebClientOptionsRequest().toArgs(), listOf(0, none));
    // These options are written as a list of two values even if they are null, in contrast to the
    // empty bytes of the web client options above.
    EXPECT_EQ(SetUserSelfRegistrationOptionsRequest().toArgs(), listOf(0, listOf(false, false).data()));
}

TEST(ImportUsersRequest, keepsNullRecordsButNoBrokenOnes)
{
    const QByteArray ann = listOf(u"ann"_s, u"pw"_s, qint8(1), true, none, Ids{5, 3, 5}, Ids{4}).data();
    const auto expected =
        UserToImport::of("ann", "pw", UserStatus::Suspended, true, UserProperties::fromByteArray(none),
                         FlatSet<qint64>{3, 5}, FlatSet<qint64>{4});
    // The empty record stays in its place as a null user, so the result has as many users as the
    // list has records.
    EXPECT_THAT(ImportUsersRequest::fromArgs(listOf(7, listOf(none, ann).data())).usersToImport(),
                ElementsAre(UserToImport(), expected));

    LogCapture log;
    // One bad record refuses the whole message: bytes that are no list, an int among the records,
    // or a record that ends after the name.
    for (const QByteArray& users : {noList, listOf(ann, 1).data(), listOf(listOf(u"ann"_s).data()).data()}) {
        EXPECT_TRUE(ImportUsersRequest::fromArgs(listOf(7, users)).isNull());
        EXPECT_THAT(log.take(), SizeIs(1));
    }
}

// The loss happens while writing, in toArgs, and not while reading. The texts are sized so that
// two messages fit and the third does not; another frame limit may need another length.
TEST(TextMessagesResponse, leavesOutWhatWouldNotFitIntoAFrame)
{
    TextMessageSet messages;
    const QString text(3'000'000, 'x');
    for (qint64 id : {1, 2, 3})
        messages.insert(TextMessage::of(id, 3, 12, 0, TextMessageType(), TextMarkupType(), text,
                                        TextMessageProperties(), 0, 0));

    LogCapture log;
    const auto received = TextMessagesResponse::fromArgs(TextMessagesResponse(7, messages).toArgs());
    EXPECT_THAT(received.textMessages().textMessageIds().toList(), ElementsAre(1, 2));
    EXPECT_THAT(log.take(), ElementsAre("1 TextMessages were not serialized due to buffer overflow."));
}

TEST(ClearChatHistoryRequest, countsAnAgeBackFromNow)
{
    // The clock is the real one, so the exact end of the range is unknown. Adding the age of
    // 60'000 ms back gives the moment of the call, which must lie between this reading and the one
    // taken after it.
    const qint64 before = QDateTime::currentMSecsSinceEpoch();
    const TimeRange range =
        ClearChatHistoryRequest(7, 12, 60'000).toLocalTimeTopLevelTextMessageCreatedTimeRange();

    EXPECT_EQ(range.m_fromUtcInMillis, 0);
    EXPECT_THAT(range.m_toUtcInMillis + 60'000, AllOf(Ge(before), Le(QDateTime::currentMSecsSinceEpoch())));
}

TEST(ClearChatHistoryRequest, needsEitherAnAgeOrARange)
{
    const TimeRange range(100, 200);
    // The null request also lacks both an age and a range, yet it gives an empty range without a
    // line. The same lack in a request that is not null is logged, and so is having both; neither
    // yields a usable range.
    const std::tuple<ClearChatHistoryRequest, TimeRange, QStringList> cases[] = {
        {ClearChatHistoryRequest(7, 12, range), range, {}},
        {ClearChatHistoryRequest(), TimeRange(), {}},
        {ClearChatHistoryRequest(7, 12, -1), TimeRange(), {"No source of truth"}},
        {ClearChatHistoryRequest(7, 12, 5, range), TimeRange(), {"Two different sources of truth"}},
    };
    LogCapture log;
    for (const auto& [request, expected, lines] : cases) {
        EXPECT_EQ(request.toLocalTimeTopLevelTextMessageCreatedTimeRange(), expected);
        EXPECT_EQ(log.take(), lines);
    }
}
