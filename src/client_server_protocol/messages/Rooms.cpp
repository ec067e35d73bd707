#include "client_server_protocol/messages/Rooms.h"

#include <QDateTime>

namespace client_server_protocol {

TimeRange ClearChatHistoryRequest::toLocalTimeTopLevelTextMessageCreatedTimeRange() const
{
    if (isNull())
        return TimeRange();

    const bool hasAge = m_topLevelTextMessageMinAgeInMillis != -1;
    const bool hasRange = !m_topLevelTextMessageCreatedTimeRange.m_isNull;
    if (hasAge == hasRange) {
        qCritical() << (hasAge ? "Two different sources of truth" : "No source of truth");
        return TimeRange();
    }
    if (hasRange)
        return m_topLevelTextMessageCreatedTimeRange;

    qint64 end = 0;
    if (qSubOverflow(QDateTime::currentMSecsSinceEpoch(), m_topLevelTextMessageMinAgeInMillis, &end))
        end = std::numeric_limits<qint64>::max();
    return TimeRange(0, end);
}

} // namespace client_server_protocol
