#include "model/messages/IssueFilter.h"

namespace {

template<class T>
bool accepts(const FlatSet<T>& accepted, const T& value)
{
    return accepted.isEmpty() || accepted.contains(value);
}

template<class T>
size_t hashOf(const FlatSet<T>& set, size_t seed)
{
    return qHashRange(set.begin(), set.end(), seed);
}

} // namespace

bool IssueFilter::matches(const TextMessage& message) const
{
    return message.m_textMessageType == TextMessageType::Issue
           && matches(message.m_userId, message.m_roomId, message.m_properties);
}

bool IssueFilter::matches(qint64 userId, qint64 roomId, const TextMessageProperties& properties) const
{
    return accepts(m_userIds, userId) && accepts(m_roomIds, roomId)
           && matchesAssignees(properties.m_issueAssignees) && accepts(m_issueTypes, properties.m_issueType)
           && accepts(m_issueStatuses, properties.m_issueStatus)
           && accepts(m_priorities, properties.m_priority);
}

bool IssueFilter::matchesAssignees(const FlatSet<qint64>& assignees) const
{
    if (m_assigneesUserIds.isEmpty() && !m_isUnassignedIssuesIncluded)
        return true;
    if (assignees.isEmpty())
        return m_isUnassignedIssuesIncluded;
    return !m_assigneesUserIds.intersected(assignees).isEmpty();
}

size_t IssueFilter::hashCode(size_t seed) const
{
    return hashOf(m_userIds, seed) + hashOf(m_roomIds, seed) + hashOf(m_assigneesUserIds, seed)
           + hashOf(m_issueTypes, seed) + hashOf(m_issueStatuses, seed) + hashOf(m_priorities, seed)
           + qHash(m_isUnassignedIssuesIncluded ? 0xAAAAAAAAu : 0x55555555u, seed);
}

QString IssueFilter::toString() const
{
    return ToStringHelper("IssueFilter", Record::toString()).toString();
}
