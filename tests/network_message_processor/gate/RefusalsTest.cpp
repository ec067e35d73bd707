#include "../ConversationFixture.h"

namespace {

constexpr char Denied[] = "Permission denied.";

QString denied(const QString& reason)
{
    return "Permission denied: " + reason;
}

QString asEvent(const QString& text)
{
    return "event: " + text;
}

class Refusals : public ConversationFixture
{
protected:
    struct Case
    {
        std::shared_ptr<Request> request;
        QString expected;

        template<class R>
        Case(const R& sent, const QString& text) : request(std::make_shared<R>(sent)),
                                                   expected(text)
        {
        }
    };

    // And sees that nothing has changed, and that nobody has been told otherwise.
    void expectRefused(TestClient& client, const QList<Case>& cases)
    {
        settle();
        const auto before = everything();
        for (const Case& each : cases)
            EXPECT_EQ(outcome(client, *each.request), each.expected) << qPrintable(each.request->toString());
        EXPECT_TRUE(everything() == before);
        waitForLateEvents();
        EXPECT_TRUE(annsPhone.takeEverything().empty());
    }

    std::tuple<RoomSet, UserToRoomRelationSet, TextMessageSet> everything() const
    {
        return {rooms()->allRooms(), memberships()->allUserToRoomRelations(),
                messages()->latestTextMessagesInRoom(roomId, 0, -1)};
    }

    // What only a moderator may do to the room, all refused for one reason.
    QList<Case> moderating(const QString& text) const
    {
        return {
            {make<RenamePublicRoomRequest>(roomId, "Mine"), text},
            {make<SetSpecificRoomPermissionsRequest>(roomId, RoomPermissions()), text},
            {make<SetPersonalRoomPermissionsRequest>(bob.m_userId, roomId, RoomPermissions()), text},
            {make<DeleteRoomRequest>(roomId), text},
            {make<ClearChatHistoryRequest>(roomId, qint64(0)), asEvent(text)},
            {make<SetAutoAddNewUsersToRoomRequest>(roomId, true), asEvent(text)},
            {make<SetCanUsersSelfAddToRoomRequest>(roomId, true), asEvent(text)},
            {make<SetCanUsersSelfRemoveFromRoomRequest>(roomId, false), asEvent(text)},
            {make<SetRoomPictureRequest>(roomId, QByteArray("png"), RoomPictureProperties()), asEvent(text)},
            {make<AddUserToPublicRoomRequest>(eve.m_userId, roomId), Denied},
            {make<AddUserToPublicRoomsRequest>(eve.m_userId, FlatSet<qint64>{roomId}), Denied},
            {make<RemoveUserFromPublicRoomRequest>(ann.m_userId, roomId), Denied},
        };
    }

    // What only its author or a moderator may do to a message.
    QList<Case> changing(qint64 id, const QString& text, const QString& textForIssueProperties) const
    {
        return {
            {editing(id, "Mine"), text},
            {make<DeleteTextMessageRequest>(id), text},
            {make<SetMeetingDateTimeDurationRequest>(id, DateTimeDuration::of(1, 2)), text},
            {make<SetTextMessagePriorityRequest>(id, TextMessagePriority::High), textForIssueProperties},
            {make<SetIssueTypeRequest>(id, IssueType::Bug), textForIssueProperties},
            {make<SetIssueStatusRequest>(id, IssueStatus::Done), textForIssueProperties},
            {make<SetIssueAssigneesRequest>(id, FlatSet<qint64>{1}), textForIssueProperties},
        };
    }

    const qint64 annsMessageId = store(roomId);
    const QString notTheAuthor = denied("Requester is not the owner of this text message.");
};

TEST_F(Refusals, aStrangerIsToldToLogIn)
{
    QList<Case> cases = moderating("") + changing(annsMessageId, "", "");
    cases += {{posting(roomId, "Hello"), ""},
              {make<UsersToRoomsChartRequest>(QByteArray()), ""},
              {make<TextMessagesRequest>(PackedIdSet{annsMessageId}), ""}};
    for (Case& each : cases)
        each.expected =
            asEvent("You need to login first to perform this action: " + each.request->toString());
    expectRefused(connectClient(), cases);
}

TEST_F(Refusals, aNonMemberCanDoNothingInTheRoom)
{
    const QString notAMember = denied(
        QString("UserToRoomRelation not found by userId=%1 and roomId=%2.").arg(eve.m_userId).arg(roomId));
    const QList<Case> others{
        {posting(roomId, "Hello"), Denied},
        {posting(roomId, "Hello", annsMessageId), Denied},
        {make<SetTextMessageUserReactionRequest>(annsMessageId, "👍"), Denied},
        {make<SetTextMessageTypeRequest>(annsMessageId, TextMessageType::Issue), Denied},
        {make<SetRoomArchivedRequest>(roomId, true), Denied},
        {make<SetRoomPinnedRequest>(roomId, true), Denied},
        {make<SetRoomNotificationsMutedRequest>(roomId, true), Denied},
        {make<SetPublicRoomModeratorRequest>(roomId, bob.m_userId, true), notAMember},
        {make<ClonePublicRoomRequest>(roomId, "Copy"), asEvent(notAMember)},
        {make<LatestTextMessagesInRoomRequest>(roomId, 0, 10), asEvent(notAMember)},
        {make<TextMessagesInRoomRequest>(roomId, 0, 0, 10, MessageFetchDirection::Next), asEvent(notAMember)},
        {make<SetTextMessagesReadTimestampsRequest>(Ids{annsMessageId}, Ids()), ""}, // answered, not done
    };
    expectRefused(eves, moderating(notAMember) + changing(annsMessageId, notTheAuthor, notAMember) + others);
}

TEST_F(Refusals, aMemberNeitherModeratesNorChangesTheMessagesOfOthers)
{
    const QList<Case> others{
        {make<SetTextMessageTypeRequest>(annsMessageId, TextMessageType::Issue), notTheAuthor},
        {make<SetPublicRoomModeratorRequest>(roomId, bob.m_userId, true),
         denied("Room moderator or Admin privilege required.")},
        {make<CreatePrivateRoomRequest>(bob.m_userId), denied("Private chat with yourself.")},
    };
    expectRefused(bobs, moderating(denied("Moderator or admin rights required."))
                            + changing(annsMessageId, notTheAuthor, denied("Issue expected.")) + others);
}

TEST_F(Refusals, aSuspendedUserWritesNothingInTheMomentBeforeHisSessionsEnd)
{
    const qint64 ownId = bobs.ask(posting(roomId, "Mine")).createdTextMessageId();
    config().m_delays.endOfSessionsMs = 3'600'000;
    restart();
    TestClient& suspendeds = logIn(bob);
    User suspended = bob;
    suspended.m_status = UserStatus::Suspended;
    engine()->userEngine()->updateUser(suspended);

    const QList<Case> others{
        {posting(roomId, "Hello"), Denied},
        {make<SetTextMessageUserReactionRequest>(ownId, "👍"), Denied},
        {make<CreatePublicRoomRequest>("Mine"), Denied},
        {make<CreatePrivateRoomRequest>(eve.m_userId), Denied},
    };
    expectRefused(suspendeds, moderating(denied("UserStatus must be active."))
                                  + changing(ownId, Denied, denied("Issue expected.")) + others);
}

TEST_F(Refusals, theGateNamesAMissingMessage)
{
    const QString notFound = QString("TextMessage not found by textMessageId=%1.").arg(NoSuchId);
    const QList<Case> reacting{{make<SetTextMessageUserReactionRequest>(NoSuchId, "👍"), notFound}};
    expectRefused(anns, changing(NoSuchId, denied(notFound), denied(notFound)) + reacting);
}

TEST_F(Refusals, behindTheGateTheHandlersNameWhatIsMissing)
{
    const qint64 id = NoSuchId;
    const QString noRoom = QString("Room not found by roomId=%1.").arg(id);
    const QString noMessage = QString("TextMessage not found by textMessageId=%1").arg(id);
    const QList<Case> cases{
        {make<ClonePublicRoomRequest>(id, "Copy"), noRoom},
        {make<RenamePublicRoomRequest>(id, "Name"), noRoom},
        {make<DeleteRoomRequest>(id), noRoom},
        {make<SetAutoAddNewUsersToRoomRequest>(id, false), noRoom},
        {make<SetRoomPictureRequest>(id, QByteArray("png"), RoomPictureProperties()), noRoom},
        {make<RemoveUserFromPublicRoomRequest>(eve.m_userId, roomId), "User already removed from room"},
        {editing(id, "Text"), noMessage + '.'},
        {make<SetIssueAssigneesRequest>(id, FlatSet<qint64>()), noMessage + '.'},
        {make<SetIssueStatusRequest>(id, IssueStatus()), noMessage},
        {make<SetIssueTypeRequest>(id, IssueType()), noMessage},
        {make<SetMeetingDateTimeDurationRequest>(id, DateTimeDuration::of(1, 2)), noMessage},
        {make<SetTextMessagePriorityRequest>(id, TextMessagePriority()), noMessage},
        {make<SetTextMessageTypeRequest>(id, TextMessageType()), noMessage},
        {make<DeleteTextMessageRequest>(id), ""},
    };
    for (const Case& each : cases)
        EXPECT_EQ(outcomeBehindGate(ann, *each.request), each.expected)
            << qPrintable(each.request->toString());
}

} // namespace
