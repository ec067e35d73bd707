#include "push_notification_sender/impl/RingingCalls.h"

std::shared_ptr<const bool> RingingCalls::start(qint64 roomId, qint64 callerUserId, qint64 userId)
{
    if (m_isRinging.size() == m_isRinging.capacity()) // before it grows
        m_isRinging.removeIf([](const auto& entry) { return entry.value().expired(); });

    std::weak_ptr<bool>& known = m_isRinging[{{roomId, callerUserId}, userId}];
    std::shared_ptr<bool> isRinging = known.lock();
    if (!isRinging)
        known = isRinging = std::make_shared<bool>(true);
    return isRinging;
}

void RingingCalls::stop(qint64 roomId, qint64 callerUserId, qint64 userId)
{
    if (const std::shared_ptr<bool> isRinging = m_isRinging.take({{roomId, callerUserId}, userId}).lock())
        *isRinging = false;
}
