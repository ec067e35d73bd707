// Selects issues. An empty set places no condition, so the default filter accepts them all.
#pragma once

#include "model/messages/TextMessage.h"

struct IssueFilter : Record<IssueFilter>
{
    FlatSet<qint64> m_userIds; // the authors
    FlatSet<qint64> m_roomIds;
    FlatSet<qint64> m_assigneesUserIds;
    FlatSet<IssueType> m_issueTypes;
    FlatSet<IssueStatus> m_issueStatuses;
    FlatSet<TextMessagePriority> m_priorities;
    bool m_isUnassignedIssuesIncluded = false; // "nobody" counts as one more of the assignees

    FIELDS(m_userIds, m_roomIds, m_assigneesUserIds, m_issueTypes, m_issueStatuses, m_priorities,
           m_isUnassignedIssuesIncluded)

    bool matches(const TextMessage& message) const;
    bool matches(qint64 userId, qint64 roomId, const TextMessageProperties& properties) const;
    bool matchesAssignees(const FlatSet<qint64>& assignees) const;

    size_t hashCode(size_t seed) const;
    friend size_t qHash(const IssueFilter& filter, size_t seed = 0) { return filter.hashCode(seed); }

    QString toString() const;
};
