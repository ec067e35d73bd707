// Runs the short jobs on the attachments' files away from the main thread: those of one attachment one after
// another and in their order, those of different attachments side by side.
#pragma once

#include <QHash>
#include <QQueue>
#include <QThreadPool>

#include <functional>
#include <memory>

class AttachmentFile;
class AttachmentFilePool;

struct FileJob
{
    // On the main thread, when the job's turn has come. False skips the work.
    std::function<bool()> mayBegin = [] { return true; };

    // On another thread, where it may also be destroyed: it captures nothing but values.
    std::function<void(AttachmentFile&)> work;

    // On the main thread, before the next job begins; also if the work was skipped or has thrown.
    std::function<void()> finish = [] {};
};

class FileJobQueue : public QObject
{
public:
    explicit FileJobQueue(AttachmentFilePool* files);

    // Waits for the work that has been handed to the threads. No job is finished any more.
    ~FileJobQueue() override;

    void enqueue(qint64 attachmentId, FileJob job);

    // The receiver gets what the work returns, or the result's empty value if it throws.
    template<class Result, class Work>
    void enqueue(qint64 attachmentId, Work work, std::function<void(const Result&)> receiver)
    {
        const auto result = std::make_shared<Result>();
        enqueue(attachmentId, {.work = [result, work](AttachmentFile& file) { *result = work(file); },
                               .finish = [result, receiver] { receiver(*result); }});
    }

    bool hasJobsOf(qint64 attachmentId) const { return m_jobs.contains(attachmentId); }

private:
    void beginFirst(qint64 attachmentId);
    void finishFirst(qint64 attachmentId);
    void callLater(void (FileJobQueue::*step)(qint64), qint64 attachmentId);

    AttachmentFilePool* const m_files;
    QHash<qint64, QQueue<FileJob>> m_jobs; // no queue is empty, and the first of each is under way
    QThreadPool m_threads;
};
