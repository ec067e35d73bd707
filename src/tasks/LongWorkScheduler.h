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

    // How long one slice takes at most, unless a step of the work is longer. A writer's ends with a commit,
    // so with shorter ones he would wait for the disk more than he works.
    static constexpr int ReadingMs = 5;
    static constexpr int WritingMs = 40;

    // What reads is called through `readUnderOneLock`, which may be empty.
    explicit LongWorkScheduler(CommitQueue* commitQueue,
                               std::function<void(const std::function<void()>&)> readUnderOneLock = {});
    ~LongWorkScheduler() override;

    // The first turn is taken at once, unless other readers wait. An exception that ends the work passes
    // through whoever has given it the turn.
    void start(LongWork<void> work, LongWorkRun::Terms terms);

private:
    friend class LongWorkRun;

    void add(const Run& run);
    void onPass();
    bool mayRead() const;
    void write(const Run& run);
    void read(const Run& run);
    static Run takeFirst(std::deque<Run>& queue);

    CommitQueue* const m_commitQueue;
    const std::function<void(const std::function<void()>&)> m_readUnderOneLock;
    std::deque<Run> m_readers;
    std::deque<Run> m_writers;
    QTimer m_nextPass;               // repeats while anybody waits
    qint64 m_readingNanoseconds = 0; // since it last fired
};
