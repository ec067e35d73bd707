#include "network/EpollEventDispatcher.h"

#include "support/Test.h"

#include <QElapsedTimer>
#include <QSocketNotifier>
#include <QThread>
#include <QTimer>

#include <sys/eventfd.h>
#include <unistd.h>

namespace {

// Runs the test on a thread that has the dispatcher.
void withDispatcher(const std::function<void(QEventLoop&)>& test)
{
    const std::unique_ptr<QThread> thread(QThread::create([&] {
        QEventLoop loop;
        test(loop);
    }));
    thread->setEventDispatcher(new EpollEventDispatcher);
    thread->start();
    ASSERT_TRUE(thread->wait(30'000));
}

// A descriptor that is ready to be read from the start.
struct Readable
{
    explicit Readable(const std::function<void()>& onActivated)
    {
        QObject::connect(&notifier, &QSocketNotifier::activated, onActivated);
    }

    ~Readable()
    {
        notifier.setEnabled(false);
        close(int(notifier.socket()));
    }

    QSocketNotifier notifier{eventfd(1, 0), QSocketNotifier::Read};
};

TEST(EpollEventDispatcher, repeatsATimerNeverEarlyAndFiresNoneThatWasStopped)
{
    withDispatcher([](QEventLoop& loop) {
        QElapsedTimer clock;
        clock.start();
        QTimer repeating, stopped;
        int count = 0;
        stopped.callOnTimeout([&] { EXPECT_EQ(count, 0); });
        repeating.callOnTimeout([&] {
            stopped.stop();
            if (++count == 3)
                loop.quit();
        });
        repeating.start(10);
        stopped.start(10);

        loop.exec();
        EXPECT_GE(clock.elapsed(), 30);
    });
}

TEST(EpollEventDispatcher, watchesASocketThatTakesTheNumberOfAClosedOneInTheSamePass)
{
    withDispatcher([](QEventLoop& loop) {
        int count = 0;
        std::optional<Readable> socket(std::in_place, [] {});
        loop.processEvents();

        socket.emplace([&] { ++count; });
        loop.processEvents();
        EXPECT_EQ(count, 1);
    });
}

TEST(EpollEventDispatcher, passesOverASocketThatAnEarlierOneOfThePassHasClosed)
{
    withDispatcher([](QEventLoop& loop) {
        int count = 0;
        std::optional<Readable> sockets[2];
        for (const int i : {0, 1}) {
            sockets[i].emplace([&, i] {
                ++count;
                sockets[1 - i].reset();
            });
        }
        loop.processEvents();
        EXPECT_EQ(count, 1);
    });
}

// Without timers nothing else would end its wait.
TEST(EpollEventDispatcher, missesNoCallFromAnotherThread)
{
    QThread thread;
    thread.setEventDispatcher(new EpollEventDispatcher);
    QObject receiver;
    receiver.moveToThread(&thread);
    thread.start();

    int count = 0;
    for (int i = 0; i < 2'000; ++i)
        QMetaObject::invokeMethod(
            &receiver, [&] { ++count; }, Qt::BlockingQueuedConnection);
    thread.quit();

    EXPECT_TRUE(thread.wait(30'000));
    EXPECT_EQ(count, 2'000);
}

} // namespace
