#include "tasks/FileHashCalculator.h"

#include "tasks/FileHashCalculatorTask.h"

#include <QDebug>

FileHashCalculator::FileHashCalculator(const QString& filePath, QObject* parent)
    : QObject(parent),
      m_filePath(filePath)
{
}

FileHashCalculator::~FileHashCalculator()
{
    SmartRunnable::requestInterruption(m_taskId);
}

void FileHashCalculator::startAndDeleteWhenFinished(QThreadPool* pool)
{
    if (m_taskId != NoTask) {
        qCritical() << "This method can only be called once for a single instance of FileHashCalculator.";
        return;
    }

    auto* task = new FileHashCalculatorTask(m_filePath);
    task->flushFileAndFoldersUpTo(m_topFolderToFlush);
    m_taskId = task->smartRunnableId();
    connect(task, &FileHashCalculatorTask::progress, this, &FileHashCalculator::progress);
    connect(task, &FileHashCalculatorTask::finished, this, &FileHashCalculator::onFinished);
    task->moveToThread(nullptr); // a pool thread will delete it
    pool->start(task);
}

void FileHashCalculator::onFinished(const QByteArray& result, const QString& errorString)
{
    // Asked for first, since a receiver may destroy this object along with its parent.
    deleteLater();
    emit finished(result, errorString);
}
