// Calls for which a phone may still have to be woken. A push waits for its turn, and must not make a phone
// ring once the call is over.
#pragma once

#include <QHash>

#include <memory>

class RingingCalls
{
public:
    // True until the call stops for this user. It goes on being known for as long as somebody holds this.
    std::shared_ptr<const bool> start(qint64 roomId, qint64 callerUserId, qint64 userId);

    void stop(qint64 roomId, qint64 callerUserId, qint64 userId);

private:
    using Key = std::pair<std::pair<qint64, qint64>, qint64>;

    QHash<Key, std::weak_ptr<bool>> m_isRinging;
};
