// Hands out the turns of the main thread, to ordinary requests and to long work alike. Whoever asks for
// little passes by those who ask for much.
//
//     scheduler->takeTurn(account, [=](QDeadlineTimer) { answer(request); });
//     scheduler->start(clearHistory(roomId), {.m_pace = LongWorkRun::Pace::Writing});
//
// Whoever cannot begin at once waits in one of four lines: ordinary requests, long work that writes, those
// who read a little, and those who read much. In each pass, which is one round of the event loop, every line
// has its own time, which no other can use up. Within a line come first those who have used least lately.
// All that is written in a pass has one commit, so with much of it the pass is over for the requests, and for
// long work after one slice. Whoever reads much needs one of a few places in memory, and keeps it until his
// answer is encoded.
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

    // What the turns of a line may take in a pass. A single step can exceed it. A pass with writes ends in a
    // commit, so with less they would mostly wait for the disk.
    static constexpr int ReadingMs = 5;
    static constexpr int WritingMs = 40;

    static constexpr int MaxLargeReaders = 6;

    // Work that only reads takes its turns within `readUnderOneLock`, which may be empty.
    explicit LongWorkScheduler(CommitQueue* commitQueue,
                               std::function<void(const std::function<void()>&)> readUnderOneLock = {});
    ~LongWorkScheduler() override;

    // One for all connections and requests of a user. Without a user it is a new one.
    Account accountOf(qint64 userId);

    // The turn begins within this call, unless others come first. Whoever has had to wait may do more in it
    // than one thing, until the time that it is given has passed.
    using Turn = std::function<void(QDeadlineTimer end)>;
    void takeTurn(const Account& account, Turn turn);

    // The work begins within this call, unless it has to wait. An exception that ends it in its first slice
    // leaves this call, and later the event loop.
    void start(LongWork<void> work, LongWorkRun::Terms terms);

private:
    friend class LongWorkRun;

    struct Waiting
    {
        qint64 place() const;

        Account m_account; // may be null
        Turn m_turn;
        Run m_run = {}; // null for an ordinary request
        qint64 m_arrival = TimeAccount::now();
    };

    using Queue = std::multimap<qint64, Waiting>; // by the places that they had when they came

    struct Line
    {
        const qint64 m_nanosecondsOfPass;
        qint64 m_usedNanoseconds = 0;
        Queue m_queue = {};
    };

    Line* lineOf(const LongWorkRun& run);
    Waiting nextTurnOf(const Run& run) const;
    void add(const Run& run) { add(lineOf(*run), nextTurnOf(run)); }
    Queue::iterator add(Line* line, Waiting waiting);
    Queue::iterator nextOf(Line* line) const;
    void onPass();
    void takeOut(Line* line, Queue::iterator next);
    void take(const Waiting& next, Line* line);
    void wakeUp(int pauseMs = 0);

    CommitQueue* const m_commitQueue;
    const std::function<void(const std::function<void()>&)> m_readUnderOneLock;
    QHash<qint64, Account> m_accountByUserId;
    Line m_requests{WritingMs * 1'000'000};
    Line m_longWriters{WritingMs / 2 * 1'000'000};
    Line m_readers{ReadingMs * 1'000'000};
    Line m_largeReaders{ReadingMs * 1'000'000};
    const std::shared_ptr<const void> m_largeReaderPlaces = std::make_shared<char>(); // a copy for each
    QTimer m_nextPass;             // repeats while anybody waits
    qint64 m_innerNanoseconds = 0; // of the turns that have begun within the present one
};
