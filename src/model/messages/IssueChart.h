// The answer to an IssueFilter: the matching issues by status, and who and what occurs among them.
#pragma once

#include "model/messages/IssueStatus.h"

#include <QHash>

struct IssueChart
{
    QHash<IssueStatus, FlatSet<qint64>> m_textMessageIdsByIssueStatus;
    FlatSet<qint64> m_roomIds;
    FlatSet<qint64> m_userIds; // the authors
    FlatSet<qint64> m_assigneesUserIds;

    FlatSet<qint64> textMessageIdsByIssueStatus(IssueStatus status) const
    {
        return m_textMessageIdsByIssueStatus.value(status);
    }
};
