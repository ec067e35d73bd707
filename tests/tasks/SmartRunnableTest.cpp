#include "tasks/SmartRunnable.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QThreadPool>

#include <atomic>

namespace {

class Task : public SmartRunnable
{
public:
    explicit Task(std::function<void(Task&)> work = {}) : m_work(std::move(work)) {}

private:
    void runMonitored() override { m_work(*this); }

    std::function<void(Task&)> m_work;
};

} // namespace

TEST(SmartRunnable, isInterruptedByItsOwnIdOnly)
{
    const qint64 idOfGone = Task().smartRunnableId();
    const Task task;
    EXPECT_EQ(task.smartRunnableId(), idOfGone + 1);

    for (const qint64 id : {qint64(-1), idOfGone, idOfGone + 2})
        SmartRunnable::requestInterruption(id);
    EXPECT_FALSE(task.isInterruptionRequested());
    EXPECT_FALSE(Task().isInterruptionRequested());

    SmartRunnable::requestInterruption(task.smartRunnableId());
    EXPECT_TRUE(task.isInterruptionRequested());
}

TEST(SmartRunnable, doesNotStartOnceInterrupted)
{
    Task task([](Task&) { ADD_FAILURE(); });
    SmartRunnable::requestInterruption(task.smartRunnableId());
    task.run();
}

TEST(SmartRunnable, noticesAnInterruptionWhileItWorks)
{
    std::atomic_bool isWorking = false;
    auto* task = new Task([&](Task& self) {
        isWorking = true;
        while (!self.isInterruptionRequested())
            QThread::yieldCurrentThread();
    });
    const qint64 id = task->smartRunnableId();
    QThreadPool::globalInstance()->start(task);
    ASSERT_TRUE(waitUntil([&] { return isWorking.load(); }));

    SmartRunnable::requestInterruption(id);
    EXPECT_TRUE(QThreadPool::globalInstance()->waitForDone(30'000));
}

TEST(SmartRunnable, thatThrowsIsLoggedAndDeleted)
{
    LogCapture log;
    const auto token = std::make_shared<int>();
    QThreadPool::globalInstance()->start(new Task([token](Task&) { throw std::runtime_error("no luck"); }));
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_EQ(log.take(), QStringList{"std::exception:  no luck"});
    EXPECT_EQ(token.use_count(), 1);
}
