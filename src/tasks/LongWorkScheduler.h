// Hands out the turns of the main thread, to ordinary requests and to long work alike. Whoever asks for
// little passes by those who ask for much.
//
//     scheduler->takeTurn(account, [=](QDeadlineTimer) { answer(request); });
//     scheduler->start(clearHistory(roomId), {.m_pace = LongWorkRun::Pace::Writing});
//
// A pass is one round of the event loop. All that is written in it has one commit.
#pragma once

#include "tasks/LongWork.h"
#include "tasks/TimeAccount.h"

#include <QHash>
#include <QTimer>

#include <map>

class CommitQueue;

class LongWorkScheduler : public QObject
{
public:
    using Run = std::shared_ptr<LongWorkRun>;
    using Account = std::shared_ptr<TimeAccount>;

    // What all turns of a pass may take together, those that only read apart from the others. A single step
    // can exceed it. A pass with writes ends in a commit, so with less they would mostly wait for the disk.
    static constexpr int ReadingMs = 5;
    static constexpr int WritingMs = 40;

    // Who is in debt, or reads much at once, does so at the same time as few others, each until his answer is
    // encoded: what they have read lies in memory.
    static constexpr int MaxLargeReaders = 6;

    // Work that only reads takes its turns within `readUnderOneLock`, which may be empty.
    explicit LongWorkScheduler(CommitQueue* commitQueue,
                               std::function<void(const std::function<void()>&)> readUnderOneLock = {});
    ~LongWorkScheduler() override;

    // One for all connections and requests of a user. Without a user it is a new one.
    Account accountOf(qint64 userId);

    // The turn begins within this call, unless its account is in debt or the time for newcomers is used up.
    // Whoever had to wait may do more in his turn than one thing, until the time that it is given has passed.
    using Turn = std::function<void(QDeadlineTimer end)>;
    void takeTurn(const Account& account, Turn turn);

    // The work begins within this call if there is time left. An exception that ends it in its first slice
    // leaves this call, and later the event loop.
    void start(LongWork<void> work, LongWorkRun::Terms terms);

private:
    friend class LongWorkRun;

    struct Waiting
    {
        qint64 place() const
        {
            return m_account && m_arrival > 0 ? m_account->placeSince(m_arrival) : m_arrival;
        }

        Account m_account; // may be null
        Turn m_turn = {};
        qint64 m_arrival = 0; // 0 of who comes first, whatever he owes
        bool m_readsMuch = false;
    };

    using Queue = std::multimap<qint64, Waiting>; // by the places that they had when they came

    // What a kind of turn may take in a pass, and who waits for one.
    struct Budget
    {
        bool isUsedUp() const { return m_usedNanoseconds >= m_nanoseconds; }

        const qint64 m_nanoseconds;
        qint64 m_usedNanoseconds = 0;
        Queue m_queue = {};
    };

    // Who has got what he waited for is nearly done, and holds it in memory: he comes first.
    enum class Place { First, Last };

    void add(const Run& run, Place place);
    void add(Queue* queue, Waiting waiting);
    Budget* budgetOf(const Run& run);
    bool mayReadNow(const Waiting& reader) const;
    Waiting nextTurnOf(const Run& run);
    void onPass();
    static Queue::iterator firstOf(Queue* queue);
    void takeOut(Queue* queue, Queue::iterator next, Budget* budget);
    void take(const Waiting& next, Budget* budget);
    void wakeUp(int pauseMs = 0);

    CommitQueue* const m_commitQueue;
    const std::function<void(const std::function<void()>&)> m_readUnderOneLock;
    QHash<qint64, Account> m_accountByUserId;
    Budget m_reading{ReadingMs * 1'000'000};
    Queue m_readersWithoutPlace;
    const std::shared_ptr<const void> m_largeReaderPlaces = std::make_shared<char>(); // a copy for each
    Budget m_writing{WritingMs * 1'000'000};
    bool m_isLeftToNewcomers = false; // the present pass
    QTimer m_nextPass;                // repeats while anybody waits
    qint64 m_innerNanoseconds = 0;    // of the turns that have begun within the present one
};
