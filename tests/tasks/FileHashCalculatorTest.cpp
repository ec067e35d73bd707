#include "tasks/FileHashCalculator.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "tasks/FileHashCalculatorTask.h"

#include <QCryptographicHash>
#include <QPointer>
#include <QTemporaryFile>
#include <QThreadPool>

using namespace testing;

namespace {

constexpr qint64 Mebibyte = 1 << 20;
constexpr int AfterEveryPiece = -1;

class FileHashCalculatorTest : public Test
{
protected:
    FileHashCalculatorTest() { EXPECT_TRUE(file.open()); }

    template<class Sender>
    void recordResultsOf(Sender* sender)
    {
        QObject::connect(sender, &Sender::finished, [this](const QByteArray& digest, const QString& error) {
            EXPECT_EQ(QThread::currentThread(), file.thread());
            results.append({digest, error});
        });
    }

    // Returns when the calculator has deleted itself.
    void hash(const QString& path, int startCount = 1)
    {
        const QPointer calculator = new FileHashCalculator(path);
        recordResultsOf(calculator.data());
        while (startCount-- > 0)
            calculator->startAndDeleteWhenFinished();
        ASSERT_TRUE(waitUntil([&] { return calculator.isNull(); }));
    }

    // Hashes 25 MiB right here, with the given reaction to the progress of each piece.
    void hashLargeFile(const std::function<void(qint64)>& onProgress)
    {
        ASSERT_TRUE(file.resize(25 * Mebibyte));
        FileHashCalculatorTask task(file.fileName(), AfterEveryPiece);
        recordResultsOf(&task);
        QObject::connect(&task, &FileHashCalculatorTask::progress, [&](qint64 done, qint64 total) {
            EXPECT_EQ(total, 25 * Mebibyte);
            onProgress(done);
        });
        task.run();
    }

    QTemporaryFile file;
    QList<std::pair<QByteArray, QString>> results;
};

} // namespace

TEST_F(FileHashCalculatorTest, reportsTheDigestOrWhyThereIsNone)
{
    hash(file.fileName());
    ASSERT_TRUE(file.write("abc") == 3 && file.flush());
    hash(file.fileName());
    hash("/no/such/file");
    EXPECT_THAT(results, ElementsAre(Pair(hex("da39a3ee5e6b4b0d3255bfef95601890afd80709"), ""),
                                     Pair(hex("a9993e364706816aba3e25717850c26c9cd0d89d"), ""),
                                     Pair("", "Cannot open file: /no/such/file; No such file or directory")));
}

TEST_F(FileHashCalculatorTest, startsOnlyOnce)
{
    LogCapture log;
    hash(file.fileName(), 2);
    EXPECT_EQ(results.size(), 1);
    EXPECT_THAT(
        log.take(),
        ElementsAre("This method can only be called once for a single instance of FileHashCalculator."));
}

TEST_F(FileHashCalculatorTest, stopsItsTaskWhenDestroyed)
{
    ASSERT_TRUE(file.resize(1024 * 1024 * Mebibyte)); // sparse, and many minutes of work
    {
        FileHashCalculator calculator(file.fileName());
        recordResultsOf(&calculator);
        bool isUnderWay = false;
        QObject::connect(&calculator, &FileHashCalculator::progress, [&] { isUnderWay = true; });
        calculator.startAndDeleteWhenFinished();
        ASSERT_TRUE(waitUntil([&] { return isUnderWay; }));
    }
    EXPECT_TRUE(QThreadPool::globalInstance()->waitForDone(30'000));
    runPendingEvents();
    EXPECT_THAT(results, IsEmpty());
}

TEST_F(FileHashCalculatorTest, readsInPiecesOfTenMebibytes)
{
    ASSERT_TRUE(file.write("not only zeros") > 0 && file.flush());
    QList<qint64> steps;
    hashLargeFile([&](qint64 done) { steps.append(done / Mebibyte); });

    EXPECT_THAT(steps, ElementsAre(10, 20, 25));
    ASSERT_TRUE(file.seek(0));
    EXPECT_THAT(results,
                ElementsAre(Pair(QCryptographicHash::hash(file.readAll(), QCryptographicHash::Sha1), "")));
}

TEST_F(FileHashCalculatorTest, failsWhenTheFileShrinks)
{
    hashLargeFile([&](qint64) { file.resize(0); });
    ASSERT_THAT(results, ElementsAre(Pair("", _)));
    EXPECT_TRUE(results[0].second.startsWith("Cannot read file: " + file.fileName() + "; "));
}

TEST_F(FileHashCalculatorTest, stillAnswersAfterAnException)
{
    LogCapture log;
    hashLargeFile([](qint64) { throw std::runtime_error("no luck"); });
    EXPECT_THAT(results, ElementsAre(Pair("", "Cannot read file: " + file.fileName() + "; no luck")));
    EXPECT_THAT(log.take(), ElementsAre("std::exception:  no luck"));
}
