#include "diagnostics/CpuUseInfoMonitor.h"
#include "diagnostics/DiskUseInfoMonitor.h"
#include "diagnostics/RamInfo.h"
#include "diagnostics/impl/CpuTicks.h"
#include "diagnostics/impl/Sampler.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QPointer>
#include <QTemporaryDir>

using namespace testing;

namespace {

void createFile(const QString& path, qint64 size)
{
    QFile file(path);
    ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()) && file.open(QIODevice::WriteOnly)
                && file.resize(size));
}

template<class Monitor>
auto firstSampleOf(const Monitor& monitor)
{
    EXPECT_TRUE(monitor.info().m_isNull);
    bool hasChanged = false;
    const QObject scope;
    QObject::connect(&monitor, &Monitor::changed, &scope, [&] { hasChanged = true; });
    EXPECT_TRUE(waitUntil([&] { return hasChanged; }));
    return monitor.info();
}

} // namespace

TEST(Sampler, isSharedBySubjectAndRunsWhileAnybodyListens)
{
    const QObject listener;
    int sampleCount = 0;
    const auto listen = [&](const QString& subject) {
        return Sampler::listen(
            subject, [] { return QVariant(1); }, &listener,
            [&](const QVariant& one) { sampleCount += one.toInt(); }, 1);
    };
    const auto keepsSampling = [&] {
        runPendingEvents();
        sampleCount = 0;
        return waitUntil([&] { return sampleCount >= 10; });
    };

    auto first = listen("a");
    auto second = listen("a");
    const QPointer<Sampler> thread = first.get();
    EXPECT_EQ(first, second);
    EXPECT_NE(first, listen("b"));

    first.reset();
    EXPECT_TRUE(keepsSampling());
    second.reset();
    EXPECT_TRUE(thread.isNull());

    const auto third = listen("a");
    EXPECT_TRUE(keepsSampling());
}

TEST(Sampler, endsWithoutSittingOutItsPause)
{
    const QObject listener;
    bool hasSample = false;
    const auto sampler = Sampler::listen(
        "a", [] { return QVariant(); }, &listener, [&](const QVariant&) { hasSample = true; }, 3'600'000);
    EXPECT_TRUE(waitUntil([&] { return hasSample; }));
}

TEST(Sampler, isBusyForAHundredthOfItsTimeAtMost)
{
    constexpr int DurationMs = 3;
    const QObject listener;
    QList<qint64> startTimes;
    const auto fetch = [] {
        const QVariant startTime = QDeadlineTimer::current().deadline();
        QThread::msleep(DurationMs);
        return startTime;
    };
    const auto sampler = Sampler::listen(
        "a", fetch, &listener, [&](const QVariant& startTime) { startTimes += startTime.toLongLong(); }, 1);
    ASSERT_TRUE(waitUntil([&] { return startTimes.size() == 2; }));
    EXPECT_GE(startTimes[1] - startTimes[0], 100 * DurationMs);
}

TEST(CpuTicks, areReadByPositionWhateverTheNameOfTheProcess)
{
    const CpuTicks ticks = CpuTicks::parse("cpu  1 2 4 8 16 32 64 128 256 512\ncpu0 9 9 9 9 9 9 9 9 9 9\n",
                                           "7 (a (b) c) S 1 2 3 4 5 6 7 8 9 10 100 20 9 9\n",
                                           "7 (a) R 1 2 3 4 5 6 7 8 9 10 30 4 9 9\n");
    EXPECT_THAT(ticks, FieldsAre(999, 24, 120, 34));
}

TEST(CpuTicks, giveEachShareOfTheOneBefore)
{
    const CpuTicks earlier{1000, 1000, 100, 10};
    EXPECT_THAT((CpuTicks{1200, 1600, 200, 20}.useSince(earlier)), FieldsAre(false, 25, 50, 10));
    EXPECT_THAT(earlier.useSince(earlier), FieldsAre(false, 0, 0, 0));
    EXPECT_THAT((CpuTicks{1000, 1000, 100, 11}.useSince(earlier)), FieldsAre(false, 0, 0, 0));
}

TEST(CpuUseInfoMonitor, getsASample)
{
    const CpuUseInfo info = firstSampleOf(CpuUseInfoMonitor());
    EXPECT_FALSE(info.m_isNull);
    EXPECT_THAT(info.m_systemBusyInPercents, AllOf(Ge(0), Le(100)));
}

TEST(DiskUseInfoMonitor, countsTheVisibleRegularFilesOfATree)
{
    const QTemporaryDir tree;
    createFile(tree.filePath("a"), 1);
    createFile(tree.filePath("b/c/d"), 20);
    createFile(tree.filePath(".hidden"), 300);
    ASSERT_TRUE(QFile::link(tree.filePath("a"), tree.filePath("link")));
    ASSERT_TRUE(QFile::link(tree.path(), tree.filePath("loop")));

    EXPECT_THAT(firstSampleOf(DiskUseInfoMonitor(tree.path())),
                FieldsAre(false, tree.path(), Gt(0), Gt(0), 21));
    EXPECT_EQ(firstSampleOf(DiskUseInfoMonitor(tree.filePath("b/c/d"))).m_usedBytes, 20);
    EXPECT_TRUE(firstSampleOf(DiskUseInfoMonitor(tree.filePath("missing"))).m_isNull);
}

TEST(DiskUseInfo, givesUpAWalkWhenItsThreadIsToStop)
{
    const QTemporaryDir tree;
    createFile(tree.filePath("a"), 1);
    const std::unique_ptr<QThread> thread(QThread::create([&] {
        QThread::currentThread()->requestInterruption();
        EXPECT_TRUE(DiskUseInfo::fetch(tree.path()).m_isNull);
    }));
    thread->start();
    thread->wait();
}

TEST(RamInfo, followsTheMemoryThatTheProcessUses)
{
    constexpr qint64 Size = 64 << 20;
    const RamInfo before = RamInfo::fetch();
    const QByteArray ballast(Size, 'x');
    const RamInfo after = RamInfo::fetch();

    EXPECT_THAT(after.m_currentProcessRamUseInBytes - before.m_currentProcessRamUseInBytes,
                AllOf(Gt(Size / 2), Lt(Size * 2)));
    EXPECT_THAT(after.m_systemFreeRamInBytes, AllOf(Gt(0), Lt(after.m_systemTotalRamInBytes)));
    EXPECT_GT(after.m_systemTotalRamInBytes, Size);

    EXPECT_EQ(RamInfo().toString(), "RamInfo[Null]");
    EXPECT_EQ(
        (RamInfo{false, 3, 2, 1}.toString()),
        "RamInfo[m_systemTotalRamInBytes=3, m_systemFreeRamInBytes=2, m_currentProcessRamUseInBytes=1]");
}
