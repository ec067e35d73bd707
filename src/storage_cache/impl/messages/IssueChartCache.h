// The issue charts of the filters that were asked for last. Any change of an issue drops them all.
#pragma once

#include "storage/RoomDao.h"
#include "storage/TextMessageDao.h"

#include <QCache>

namespace storage_cache_impl {

class IssueChartCache
{
public:
    static constexpr qsizetype MaxFilters = 256;

    IssueChartCache(TextMessageDao* dao, RoomDao* rooms) : m_dao(dao), m_rooms(rooms) {}

    IssueChart issueChart(IssueFilter filter)
    {
        if (filter.m_roomIds.isEmpty())
            filter.m_roomIds = m_rooms->selectAllRooms().roomIds();
        if (const IssueChart* held = m_chartByFilter.object(filter))
            return *held;
        const IssueChart chart = m_dao->issueChart(filter);
        m_chartByFilter.insert(filter, new IssueChart(chart));
        return chart;
    }

    void onInserted(const TextMessage& message) { onDeleted(message); }

    void onUpdated(const TextMessage& message, const TextMessage& old)
    {
        onDeleted(old);
        onInserted(message);
    }

    void onDeleted(const TextMessage& message)
    {
        if (message.m_textMessageType == TextMessageType::Issue)
            clear();
    }

    void clear() { m_chartByFilter.clear(); }
    qsizetype size() const { return m_chartByFilter.size(); }

private:
    TextMessageDao* m_dao;
    RoomDao* m_rooms;
    QCache<IssueFilter, IssueChart> m_chartByFilter{MaxFilters};
};

} // namespace storage_cache_impl
