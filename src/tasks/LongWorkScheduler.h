// Gives long work its turns, so that others are served in between.
//
//     engine->longWork()->start(clearHistory(roomId), {.m_pace = LongWorkRun::Pace::Writing});
#pragma once

#include "tasks/LongWork.h"

#include <QTimer>

#include <deque>

class CommitQueue;

class LongWorkScheduler : public QObject
{
public:
    using Run = std::shared_ptr<LongWorkRun>;

    // The longest slice, unless a single step takes longer. Each slice of a writer ends with a commit, so
    // with shorter ones he would mostly wait for the disk.
    static constexpr int ReadingMs = 5;
    static constexpr int WritingMs = 40;

    // Work that only reads takes its turns within `readUnderOneLock`, which may be empty.
    explicit LongWorkScheduler(CommitQueue* commitQueue,
                               std::function<void(const std::function<void()>&)> readUnderOneLock = {});
    ~LongWorkScheduler() override;

    // The work begins within this call, unless it only reads and others are waiting to read. An exception
    // that ends it in its first turn leaves this call, and later the event loop.
    void start(LongWork<void> work, LongWorkRun::Terms terms);

private:
    friend class LongWorkRun;

    // Who has got what he waited for is nearly done, and holds it in memory: he comes first.
    enum class Place { First, Last };

    void add(const Run& run, Place place);
    void onPass();
    bool mayRead() const;
    void read(const Run& run);
    static Run takeFirst(std::deque<Run>& queue);

    CommitQueue* const m_commitQueue;
    const std::function<void(const std::function<void()>&)> m_readUnderOneLock;
    std::deque<Run> m_readers;
    std::deque<Run> m_writers;
    QTimer m_nextPass;               // repeats while anybody waits
    qint64 m_readingNanoseconds = 0; // since it last fired
};
