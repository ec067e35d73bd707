#include "StorageFixture.h"

#include <QFile>

using testing::ElementsAre;
using IdsById = QMap<qint64, Ids>;

namespace {

// The lobby holds 1 (with the replies 3 and 6), 2 and 5; the attic holds 4. Bob has written 2 and 3.
struct Messages : StorageFixture
{
    Messages()
    {
        const TextMessage question = addMessage(storage.get(), ann, lobby);
        addMessage(storage.get(), bob, lobby);
        addReply(storage.get(), bob, question);
        addMessage(storage.get(), ann, attic);
        addMessage(storage.get(), ann, lobby);
        addReply(storage.get(), ann, question);
    }

    TextMessageDao* dao() const { return storage->textMessageDao(); }
    TextMessage find(qint64 id) const { return dao()->findTextMessageByTextMessageId(id); }

    void makeIssue(qint64 id, IssueStatus status, const Ids& assignees)
    {
        TextMessage issue = find(id);
        issue.m_textMessageType = TextMessageType::Issue;
        issue.m_properties.m_issueStatus = status;
        issue.m_properties.m_issueAssignees = assignees;
        dao()->updateTextMessage(issue);
    }
};

} // namespace

TEST_F(Messages, everyFieldIsWrittenIntoItsColumn)
{
    TextMessageProperties properties;
    properties.m_textMessageReadTimestamps.insert(2, 99);
    const QString text = QString(2, QChar(0xfeff)) + "é" + QChar(0) + "'";
    const auto changed = TextMessage::of(1, 2, 2, 4, TextMessageType::Meeting, TextMarkupType::TextLatex,
                                         text, properties, 7, 8);
    dao()->updateTextMessage(changed);
    dao()->insertTextMessage(makeMessage(7, 1, 2, "", 4));

    EXPECT_EQ(find(1), changed);
    EXPECT_EQ(find(7), makeMessage(7, 1, 2, "", 4));
    EXPECT_THAT(query("SELECT USER_ID, ROOM_ID, PARENT_TEXT_MESSAGE_ID, TEXT_MESSAGE_TYPE, TEXT_MARKUP_TYPE, "
                      "quote(TEXT_MESSAGE_TEXT), CREATED_UTC_MILLIS, LAST_MODIFIED_UTC_MILLIS "
                      "FROM TEXT_MESSAGE WHERE TEXT_MESSAGE_ID IN (1, 7)"),
                ElementsAre("2|2|4|512|5|X'EFBBBFEFBBBFC3A90027'|7|8", "1|2|4|0|1|X''|7000|7001"));
}

TEST_F(Messages, mayBeChangedOftenBeforeTheyAreWritten)
{
    TextMessage changed = find(1);
    for (const qint64 time : {8, 9}) {
        changed.m_textMessageType = TextMessageType::Issue;
        changed.m_properties.m_textMessageReadTimestamps.insert(time, time);
        changed.m_lastModifiedUtcMillis = time;
        dao()->updateAllButText(changed);
    }
    EXPECT_EQ(dao()->textMessageIdToLastModifiedMap(1).value(1), 9);
    EXPECT_EQ(find(1), changed);

    dao()->updateAllButText(changed);
    dao()->deleteTextMessageByTextMessageId(6);
    changed.m_lastModifiedUtcMillis = 10;
    dao()->updateAllButText(changed);
    storage.reopen();
    EXPECT_EQ(find(1), changed);
}

TEST_F(Messages, aLongTextLeavesTheFileWithItsMessageHoweverOftenThatHasChanged)
{
    if (query("PRAGMA secure_delete") != QStringList{"1"})
        GTEST_SKIP() << "This SQLite wipes nothing";
    TextMessage message = addMessage(storage.get(), ann, lobby, QString("secret").repeated(5'000));
    for (const qint64 userId : {1, 2}) {
        storage->commit();
        message.m_properties.m_textMessageReadTimestamps.insert(userId, 9);
        dao()->updateAllButText(message);
    }
    storage->commit();
    dao()->deleteTextMessageByTextMessageId(message.m_textMessageId);
    storage->commit();

    QFile file(storage.path());
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_FALSE(file.readAll().contains("secret"));
}

TEST_F(Messages, nothingIsOverwrittenInventedOrOrphaned)
{
    addAttachment(storage.get(), find(2));
    EXPECT_THROW(dao()->insertTextMessage(makeMessage(1, 1, 1, "again")), DataLayerException);
    EXPECT_THROW(dao()->insertTextMessage(makeMessage(7, 9, 1)), DataLayerException);
    EXPECT_THROW(dao()->insertTextMessage(makeMessage(7, 1, 9)), DataLayerException);
    EXPECT_THROW(dao()->deleteTextMessagesByRoomId(1), DataLayerException);
    dao()->updateTextMessage(makeMessage(7, 1, 1));

    EXPECT_EQ(find(1), makeMessage(1, 1, 1));
    EXPECT_EQ(dao()->textMessageCount(), 6);
}

TEST_F(Messages, eachDeleteTakesItsOwnOnly)
{
    dao()->deleteTextMessagesByRoomIdAndTextMessageIdRange(1, EntityIdRange::of(3, 5));
    EXPECT_EQ(dao()->selectAllTextMessageIds(), (Ids{1, 2, 4, 6}));
    dao()->deleteTextMessagesByUserId(2);
    EXPECT_EQ(dao()->selectAllTextMessageIds(), (Ids{1, 4, 6}));
    dao()->deleteTextMessagesByRoomId(2);
    EXPECT_EQ(dao()->selectAllTextMessageIds(), (Ids{1, 6}));
    dao()->deleteTextMessageByTextMessageId(1);
    EXPECT_EQ(dao()->selectAllTextMessageIds(), Ids{6});
    EXPECT_EQ(dao()->discussionChartByRoomId(1).childrenTextMessageIds(1), Ids{6});
}

TEST_F(Messages, areSelectedByAuthorRoomAndId)
{
    EXPECT_EQ(dao()->lastTextMessageByUserIdAndRoomId(2, 1), find(3));
    EXPECT_TRUE(dao()->lastTextMessageByUserIdAndRoomId(2, 2).isNull());
    EXPECT_EQ(dao()->lastTopLevelTextMessageInRoom(1), find(5));
    EXPECT_TRUE(dao()->lastTopLevelTextMessageInRoom(9).isNull());
    EXPECT_EQ(dao()->selectTextMessageIdsByUserId(1), (Ids{1, 4, 5, 6}));
    EXPECT_EQ(dao()->selectTextMessageIdsByUserIdAndRoomId(1, 2), Ids{4});
    EXPECT_EQ(dao()->selectUserIdsWhoCreatedTextMessagesInRoom(1), (Ids{1, 2}));
    EXPECT_EQ(dao()->selectUserIdsWhoCreatedTextMessagesInRoom(2), Ids{1});
    EXPECT_THAT(dao()->selectTextMessagesByTextMessageIds({}), ElementsAre());
}

TEST_F(Messages, aListMayHoldAsManyIdsAsAFrame)
{
    QList<qint64> ids(1'000'000);
    std::iota(ids.begin(), ids.end(), 5);
    EXPECT_THAT(dao()->selectTextMessagesByTextMessageIds(ids), ElementsAre(find(5), find(6)));
}

TEST_F(Messages, pagesHoldWhatIsNearestToTheirBoundary)
{
    EXPECT_EQ(dao()->selectLatestTextMessagesInRoom(1, 0, 3).ids(), (Ids{3, 5, 6}));
    EXPECT_EQ(dao()->selectLatestTextMessagesInRoom(1, 2, -1).ids(), (Ids{3, 5, 6}));
    EXPECT_EQ(dao()->selectLatestTextMessagesInRoom(1, 0, 0).ids(), Ids());

    EXPECT_EQ(dao()->selectPreviousTextMessagesInRoom(1, 0, 99, 2).ids(), (Ids{2, 5}));
    EXPECT_EQ(dao()->selectPreviousTextMessagesInRoom(1, 1, 6, 9).ids(), Ids{3});
    EXPECT_EQ(dao()->selectPreviousTextMessagesInRoom(1, 0, 1, 9).ids(), Ids());

    EXPECT_EQ(dao()->selectNextTextMessagesInRoom(1, 0, 0, 2).ids(), (Ids{1, 2}));
    EXPECT_EQ(dao()->selectNextTextMessagesInRoom(1, 1, 3, 9).ids(), Ids{6});
    EXPECT_EQ(dao()->selectNextTextMessagesInRoom(2, 1, 0, 9).ids(), Ids());
}

TEST_F(Messages, aSpanOfTimeIncludesItsStartAndNotItsEnd)
{
    const auto rangeOf = [&](qint64 from, qint64 to) {
        return dao()->topLevelTextMessageIdRangeByRoomIdAndCreatedTimeRange(1, TimeRange(from, to));
    };
    EXPECT_EQ(rangeOf(1000, 5000), EntityIdRange::of(1, 2));
    EXPECT_EQ(rangeOf(1001, 9000), EntityIdRange::of(2, 5));
    EXPECT_EQ(rangeOf(2500, 4500), EntityIdRange::of(5, 2));
    EXPECT_EQ(rangeOf(5001, 9000), EntityIdRange());
    EXPECT_EQ(rangeOf(0, 1000), EntityIdRange());
}

TEST_F(Messages, aRoomIsSynchronisedByIdsAndTimes)
{
    const EntityIdToLastModifiedMap all{{1, 1001}, {2, 2001}, {3, 3001}, {5, 5001}, {6, 6001}};
    EXPECT_EQ(dao()->textMessageIdToLastModifiedMap(1), all);
    EXPECT_EQ(dao()->textMessageIdToLastModifiedMap(1, EntityIdRange::of(2, 5)).entityIds(), (Ids{2, 3, 5}));
    EXPECT_TRUE(dao()->textMessageIdToLastModifiedMap(1, EntityIdRange::of(5, 2)).isEmpty());
    EXPECT_EQ(dao()->textMessageSummaryChecksum(1, 2), EntityPageList(all.paginate(2)).calculateChecksum());
    EXPECT_EQ(dao()->textMessageSummaryChecksum(9, 2), hex("da39a3ee5e6b4b0d3255bfef95601890afd80709"));
}

TEST_F(Messages, readMarksChangeNothingButWhatIsUnread)
{
    const auto unreadOf = [&](qint64 userId) {
        return dao()->unreadTextMessagesSummaryByUserId(userId).m_roomIdToUnreadTextMessageIds;
    };
    addMembership(storage.get(), ann, attic);
    dao()->setTextMessageReadTimestampsByTextMessageIds({1, 3, 99}, 1, 70);
    EXPECT_EQ(unreadOf(1), (IdsById{{1, {2, 5, 6}}, {2, {4}}}));
    EXPECT_EQ(unreadOf(2), (IdsById{{1, {1, 2, 3, 5, 6}}}));

    EXPECT_EQ(dao()->setReadTimestampsForUnreadTextMessagesInRoom(1, 1, 80), (Ids{2, 5, 6}));
    EXPECT_EQ(dao()->setReadTimestampsForUnreadTextMessagesInRoom(1, 1, 90), Ids());
    EXPECT_EQ(dao()->unreadTextMessagesSummaryByUserId(1),
              UnreadTextMessagesSummary::of(1, IdsById{{2, {4}}}));

    dao()->setTextMessageReadTimestampsByTextMessageIds({1}, 2, 95);
    TextMessage expected = makeMessage(1, 1, 1);
    expected.m_properties.m_textMessageReadTimestamps = {{1, 70}, {2, 95}};
    EXPECT_EQ(find(1), expected);
}

TEST_F(Messages, whatNobodyCanGetToIsNotUnread)
{
    addReply(storage.get(), ann, find(3));
    dao()->deleteTextMessageByTextMessageId(1);
    EXPECT_EQ(dao()->unreadTextMessagesSummaryByUserId(2),
              UnreadTextMessagesSummary::of(2, IdsById{{1, {2, 5}}}));
    EXPECT_EQ(dao()->unreadTextMessageCount(2, 1), 2);
}

TEST_F(Messages, aDamagedRowReadsWithDefaultsAndIsUnread)
{
    query(
        "UPDATE TEXT_MESSAGE SET TEXT_MESSAGE_TYPE = 7, TEXT_MARKUP_TYPE = 'x', PROPERTIES = x'18ffffff7f', "
        "TEXT_MESSAGE_TEXT = x'61ff62' WHERE TEXT_MESSAGE_ID = 4");
    EXPECT_EQ(find(4), makeMessage(4, 1, 2, QString("a") + QChar::ReplacementCharacter + "b"));
    EXPECT_EQ(dao()->setReadTimestampsForUnreadTextMessagesInRoom(2, 1, 80), Ids{4});
    EXPECT_TRUE(find(4).m_properties.m_textMessageReadTimestamps.contains(1));
}

TEST_F(Messages, theDiscussionChartIsTheShapeOfARoom)
{
    EXPECT_EQ(dao()->discussionChartByRoomId(1),
              DiscussionChart::of(1, Ids{1, 2, 5}, IdsById{{1, {3, 6}}},
                                  IdToTimeMap{{1, 1000}, {2, 2000}, {3, 3000}, {5, 5000}, {6, 6000}}));
    EXPECT_EQ(dao()->discussionChartByRoomId(9), DiscussionChart::of(9, Ids(), IdsById(), IdToTimeMap()));
}

TEST_F(Messages, theIssueChartHoldsWhatMatchesTheFilter)
{
    makeIssue(1, IssueStatus::Done, {7, 8});
    makeIssue(2, IssueStatus::Backlog, {});
    makeIssue(4, IssueStatus::Done, {9});
    EXPECT_EQ(dao()->selectTextMessagesByRoomIdsAndTextMessageType({1, 9}, TextMessageType::Issue).ids(),
              (Ids{1, 2}));

    IssueFilter filter;
    IssueChart chart = dao()->issueChart(filter);
    EXPECT_EQ(chart.m_textMessageIdsByIssueStatus,
              (QHash<IssueStatus, Ids>{{IssueStatus::Done, {1, 4}}, {IssueStatus::Backlog, {2}}}));
    EXPECT_EQ(chart.m_assigneesUserIds, (Ids{7, 8, 9}));

    filter.m_roomIds = {1};
    filter.m_isUnassignedIssuesIncluded = true;
    chart = dao()->issueChart(filter);
    EXPECT_EQ(chart.m_textMessageIdsByIssueStatus, (QHash<IssueStatus, Ids>{{IssueStatus::Backlog, {2}}}));
    EXPECT_EQ(chart.m_roomIds, Ids{1});
    EXPECT_EQ(chart.m_userIds, Ids{2});
}
