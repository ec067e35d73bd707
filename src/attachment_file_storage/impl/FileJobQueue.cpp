#include "attachment_file_storage/impl/FileJobQueue.h"

#include "attachment_file_storage/impl/AttachmentFilePool.h"
#include "diagnostics/ExecutionMonitor.h"

#include <QScopeGuard>

namespace {

constexpr int ThreadCount = 4;

} // namespace

FileJobQueue::FileJobQueue(AttachmentFilePool* files) : m_files(files)
{
    m_threads.setObjectName("AttachmentFiles");
    m_threads.setMaxThreadCount(ThreadCount);
}

FileJobQueue::~FileJobQueue()
{
    m_threads.waitForDone();
}

void FileJobQueue::enqueue(qint64 attachmentId, FileJob job)
{
    Q_ASSERT(QThread::currentThread() == thread());
    QQueue<FileJob>& jobs = m_jobs[attachmentId];
    jobs.enqueue(std::move(job));
    if (jobs.size() == 1)
        beginFirst(attachmentId);
}

// The steps on the main thread use the database, which may throw. The queue moves on all the same.
void FileJobQueue::beginFirst(qint64 attachmentId)
{
    const FileJob job = m_jobs[attachmentId].head();
    auto skipWork = qScopeGuard([&] { callLater(&FileJobQueue::finishFirst, attachmentId); });
    if (!job.mayBegin())
        return;

    m_threads.start(
        [this, attachmentId, work = job.work, file = m_files->getOrCreateAttachmentFile(attachmentId)] {
            ExecutionMonitor::execute([&] { work(*file); });
            callLater(&FileJobQueue::finishFirst, attachmentId);
        });
    skipWork.dismiss();
}

void FileJobQueue::finishFirst(qint64 attachmentId)
{
    const FileJob job = m_jobs[attachmentId].dequeue();
    if (m_jobs[attachmentId].isEmpty())
        m_jobs.remove(attachmentId);
    else
        callLater(&FileJobQueue::beginFirst, attachmentId);
    job.finish();
}

void FileJobQueue::callLater(void (FileJobQueue::*step)(qint64), qint64 attachmentId)
{
    const auto call = [this, step, attachmentId] { (this->*step)(attachmentId); };
    QMetaObject::invokeMethod(this, call, Qt::QueuedConnection);
}
