// Says who has read what. Each mark sends its whole message, with all marks so far, to everybody who listens
// in the room: when three hundred read it, it would go out ninety thousand times. So the more bytes such news
// costs, the longer the next waits, for some seconds at most. Meanwhile the reader alone hears of his mark.
// Then the others get the message as it is.
#pragma once

#include "engine/SubEngine.h"
#include "model/messages/TextMessageSet.h"

#include <QDeadlineTimer>
#include <QSet>
#include <QTimer>

#include <deque>

class ReadMarkNews : public SubEngine
{
public:
    // How fast the news of all rooms together goes out. What takes less than 10 ms does not wait.
    static constexpr qint64 BytesPerMs = 20'000;
    static constexpr qint64 CheapBytes = 10 * BytesPerMs;
    static constexpr int LongestWaitMs = 3000;

    explicit ReadMarkNews(const EngineContext& context);

    // Until somebody counts them, there are no listeners.
    using CountListeners = std::function<qsizetype(qint64 roomId)>;
    void countListenersBy(CountListeners countListeners) { m_countListeners = std::move(countListeners); }

    void tell(const TextMessageSet& messages, const TextMessageSet& oldMessages, qint64 readerUserId);

private:
    struct Waiting
    {
        qint64 m_textMessageId;
        QDeadlineTimer m_end;
    };

    qint64 costOf(const TextMessageSet& messages) const;
    bool mayTellAtOnce(const TextMessageSet& messages);
    void tellLater(const TextMessageSet& messages);
    void tellNext();
    void scheduleNext();

    CountListeners m_countListeners = [](qint64) { return 0; };
    std::deque<Waiting> m_waiting;
    QSet<qint64> m_waitingIds;
    QDeadlineTimer m_paidOff; // until then the last news is still going out
    QTimer m_next;
};
