// Work that takes long, written as an ordinary function that gives way:
//
//     LongWork<int> countMessages(QList<qint64> roomIds, const Engine* engine)
//     {
//         int count = 0;
//         for (const qint64 roomId : roomIds) {
//             count += countIn(roomId, engine);
//             co_await giveWay();
//         }
//         co_return count;
//     }
//
// While it waits others are served, so whatever it has looked up before may have changed. Its parameters are
// values, since references would be gone by then. It starts when somebody awaits it, or hands it to the
// LongWorkScheduler. All of it runs on the thread of that.
//
// Put what is to be awaited into a variable first: for most temporaries the compiler makes wrong code, so
// they do not compile here. Only giveWay, nextTurn, memoryForMuch, committed, pauseFor and thisRun
// are awaited directly.
#pragma once

#include "tasks/LongWorkRun.h"
#include "tasks/RunOnPool.h"

#include <QCoreApplication>

#include <optional>
#include <utility>

template<class T>
class LongWork;

namespace long_work {

// When a function has ended, the one that awaits it goes on.
struct ReturnToCaller
{
    bool await_ready() const noexcept { return false; }
    template<class Promise>
    void await_suspend(std::coroutine_handle<Promise> ended) const noexcept
    {
        ended.promise().m_run->goOnWith(ended.promise().m_caller);
    }
    void await_resume() const noexcept {}
};

struct PromiseBase
{
    std::suspend_always initial_suspend() const noexcept { return {}; }
    ReturnToCaller final_suspend() const noexcept { return {}; }
    void unhandled_exception() noexcept { m_exception = std::current_exception(); }

    void rethrowIfFailed() const
    {
        if (m_exception)
            std::rethrow_exception(m_exception);
    }

    LongWorkRun* m_run = nullptr;
    std::coroutine_handle<> m_caller;
    std::exception_ptr m_exception;
};

template<class T>
struct Promise : PromiseBase
{
    LongWork<T> get_return_object();
    void return_value(T value) { m_result.emplace(std::move(value)); }
    T takeResult()
    {
        rethrowIfFailed();
        return std::move(*m_result);
    }

    std::optional<T> m_result;
};

template<>
struct Promise<void> : PromiseBase
{
    LongWork<void> get_return_object();
    void return_void() const noexcept {}
    void takeResult() const { rethrowIfFailed(); }
};

} // namespace long_work

template<class T = void>
class [[nodiscard]] LongWork
{
public:
    using promise_type = long_work::Promise<T>;

    explicit LongWork(std::coroutine_handle<promise_type> handle) : m_handle(handle) {}
    LongWork(LongWork&& other) noexcept : m_handle(std::exchange(other.m_handle, nullptr)) {}
    ~LongWork()
    {
        if (m_handle)
            m_handle.destroy();
    }
    LongWork& operator=(LongWork&&) = delete;

    struct Awaiter
    {
        bool await_ready() const noexcept { return false; }
        template<class Caller>
        void await_suspend(std::coroutine_handle<Caller> caller) const noexcept
        {
            m_callee.promise().m_caller = caller;
            m_callee.promise().m_run = caller.promise().m_run;
            caller.promise().m_run->goOnWith(m_callee);
        }
        T await_resume() const { return m_callee.promise().takeResult(); }

        std::coroutine_handle<promise_type> m_callee;
    };
    Awaiter operator co_await() & noexcept { return {m_handle}; }
    Awaiter operator co_await() && = delete; // see above

private:
    friend class LongWorkRun;

    std::coroutine_handle<promise_type> m_handle;
};

template<class T>
LongWork<T> long_work::Promise<T>::get_return_object()
{
    return LongWork<T>(std::coroutine_handle<Promise>::from_promise(*this));
}

inline LongWork<void> long_work::Promise<void>::get_return_object()
{
    return LongWork<void>(std::coroutine_handle<Promise>::from_promise(*this));
}

namespace long_work {

class Wait
{
public:
    explicit Wait(LongWorkRun::Until until, int pauseMs = 0) : m_until(until), m_pauseMs(pauseMs) {}

    bool await_ready() const noexcept { return false; }
    template<class Caller>
    bool await_suspend(std::coroutine_handle<Caller> caller)
    {
        m_run = caller.promise().m_run;
        m_hasWaited = m_run->wait(caller, m_until, m_pauseMs);
        return m_hasWaited;
    }
    bool await_resume()
    {
        if (m_hasWaited)
            m_run->checkMayGoOn();
        return m_hasWaited;
    }

private:
    const LongWorkRun::Until m_until;
    const int m_pauseMs;
    LongWorkRun* m_run = nullptr;
    bool m_hasWaited = false;
};

// Gives the run itself, without a wait.
class ThisRun
{
public:
    bool await_ready() const noexcept { return false; }
    template<class Caller>
    bool await_suspend(std::coroutine_handle<Caller> caller)
    {
        m_run = caller.promise().m_run;
        return false;
    }
    LongWorkRun* await_resume() const noexcept { return m_run; }

private:
    LongWorkRun* m_run = nullptr;
};

// For a result that comes from elsewhere, at once or later.
template<class T>
class Answer
{
public:
    using Receive = std::function<void(const T&)>;
    using Ask = std::function<void(const Receive&)>;

    Answer(Ask ask, LongWorkRun::Requester requester) : m_ask(std::move(ask)), m_requester(requester) {}

    struct Awaiter
    {
        bool await_ready() const noexcept { return false; }
        template<class Caller>
        bool await_suspend(std::coroutine_handle<Caller> caller)
        {
            m_run = caller.promise().m_run;
            const auto wakeUp = std::make_shared<std::function<void()>>();
            m_answer->m_ask([result = m_result, wakeUp](const T& value) {
                result->emplace(value);
                if (*wakeUp)
                    std::exchange(*wakeUp, nullptr)();
            });
            m_hasWaited = !m_result->has_value();
            if (m_hasWaited)
                *wakeUp = m_run->waitForWakeUp(caller, m_answer->m_requester);
            return m_hasWaited;
        }
        T await_resume()
        {
            if (m_hasWaited)
                m_run->checkMayGoOn();
            return std::move(**m_result);
        }

        Answer* m_answer;
        std::shared_ptr<std::optional<T>> m_result = std::make_shared<std::optional<T>>();
        LongWorkRun* m_run = nullptr;
        bool m_hasWaited = false;
    };
    Awaiter operator co_await() & { return {this}; }
    Awaiter operator co_await() && = delete;

private:
    const Ask m_ask;
    const LongWorkRun::Requester m_requester;
};

} // namespace long_work

// Gives the LongWorkRun at once. Whoever hands on much that he has read hands on its placeInMemory with it.
inline long_work::ThisRun thisRun()
{
    return {};
}

// Each of these gives true if others may have been served meanwhile. It throws if the work may not go on, or
// if writes have been lost: its own, or some that it may have read.

// Between two steps of a loop. It costs next to nothing as long as there is time left.
inline long_work::Wait giveWay()
{
    return long_work::Wait(LongWorkRun::Until::TimeIsNeeded);
}

// After a step that has taken a slice of its own.
inline long_work::Wait nextTurn()
{
    return long_work::Wait(LongWorkRun::Until::NextTurn);
}

// Before a step that makes megabytes at once, on the pool for example. Few readers may do so at a time.
inline long_work::Wait memoryForMuch()
{
    return long_work::Wait(LongWorkRun::Until::MemoryIsFree);
}

// Until what has been written is on the disk.
inline long_work::Wait committed()
{
    return long_work::Wait(LongWorkRun::Until::Committed);
}

inline long_work::Wait pauseFor(int ms)
{
    return long_work::Wait(LongWorkRun::Until::PauseHasEnded, ms);
}

// Asks somebody else, who gets a function to call with the result. If he drops it uncalled, the work ends.
// The requester's next messages wait until then, unless he may go on.
//
//     auto isWritten = answerOf<bool>([=](const auto& receive) { storage->write(bytes, receive); });
//     if (co_await isWritten)
template<class T>
long_work::Answer<T> answerOf(typename long_work::Answer<T>::Ask ask,
                              LongWorkRun::Requester requester = LongWorkRun::Requester::Waits)
{
    return {std::move(ask), requester};
}

// The result of work on the thread pool, which may touch nothing but the values that it has captured. If it
// throws, the long work ends. The requester may go on with other things.
template<class Work>
auto onPool(Work work)
{
    using Result = std::invoke_result_t<Work>;
    const auto ask = [work = std::move(work)](const std::function<void(const Result&)>& receive) {
        runOnPool(QCoreApplication::instance(), work, [receive](const std::optional<Result>& result) {
            if (result)
                receive(*result);
        });
    };
    return long_work::Answer<Result>(ask, LongWorkRun::Requester::GoesOn);
}
