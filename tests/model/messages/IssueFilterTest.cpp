/*
 * Checks which messages an issue filter lets through. A filter holds several sets, and a message
 * must satisfy each set that is not empty; a default filter therefore accepts any issue, but no
 * other type of message. Assignees follow a rule of their own, because an issue may have none and
 * a flag decides whether that fits.
 */
#include "model/messages/IssueFilter.h"

#include "support/Test.h"

TEST(IssueFilter, everySetThatIsNotEmptyIsACondition)
{
    TextMessage issue = TextMessage::of(1, 2, 4, 0, TextMessageType::Issue, TextMarkupType(), QString(),
                                        TextMessageProperties(), 0, 0);
    issue.m_properties.m_issueAssignees = {5};
    // One shared value is enough for a set: room 4 fits {4,9}. Type, status and priority match the
    // defaults of the message properties.
    const IssueFilter fitting = IssueFilter::of(
        FlatSet<qint64>{2}, FlatSet<qint64>{4, 9}, FlatSet<qint64>{5},
        FlatSet<IssueType>{IssueType::Epic, IssueType::Task}, FlatSet<IssueStatus>{IssueStatus::Backlog},
        FlatSet<TextMessagePriority>{TextMessagePriority::Normal}, false);
    EXPECT_TRUE(IssueFilter().matches(issue));
    EXPECT_TRUE(fitting.matches(issue));
    EXPECT_EQ(fitting.toString(), "IssueFilter[m_userIds={2}, m_roomIds={4,9}, m_assigneesUserIds={5}, "
                                  "m_issueTypes={Task, Epic}, m_issueStatuses={Backlog}, "
                                  "m_priorities={Normal}, m_isUnassignedIssuesIncluded=false]");

    // Each copy differs from the fitting filter in one set, so a refusal or a changed hash can be
    // traced to that set alone.
    QList<IssueFilter> refusing(6, fitting);
    refusing[0].m_userIds = {3};
    refusing[1].m_roomIds = {9};
    refusing[2].m_assigneesUserIds = {6};
    refusing[3].m_issueTypes = {IssueType::Bug};
    refusing[4].m_issueStatuses = {IssueStatus::Done};
    refusing[5].m_priorities = {TextMessagePriority::Low};
    for (const IssueFilter& filter : refusing) {
        EXPECT_FALSE(filter.matches(issue)) << qPrintable(filter.toString());
        EXPECT_NE(qHash(filter), qHash(fitting));
    }

    issue.m_textMessageType = TextMessageType::Meeting;
    EXPECT_FALSE(IssueFilter().matches(issue));
}

TEST(IssueFilter, nobodyCountsAsAnAssignee)
{
    // With no names and no flag there is no condition. The flag alone accepts only issues without
    // an assignee; names alone need one of them among the assignees; both together accept either
    // case.
    const struct
    {
        FlatSet<qint64> named;
        bool isUnassignedIncluded;
        bool acceptsNobody, acceptsFive, acceptsSix;
    } cases[] = {
        {{}, false, true, true, true},
        {{}, true, true, false, false},
        {{5}, false, false, true, false},
        {{5}, true, true, true, false},
    };
    for (const auto& row : cases) {
        IssueFilter filter;
        filter.m_assigneesUserIds = row.named;
        filter.m_isUnassignedIssuesIncluded = row.isUnassignedIncluded;
        SCOPED_TRACE(qPrintable(filter.toString()));
        EXPECT_EQ(filter.matchesAssignees({}), row.acceptsNobody);
        // One named assignee is enough: 5 fits even though 4 is not in the filter.
        EXPECT_EQ(filter.matchesAssignees({4, 5}), row.acceptsFive);
        EXPECT_EQ(filter.matchesAssignees({6}), row.acceptsSix);
    }
}
