// The half of FileHashCalculator that runs on the thread pool. Unless it is interrupted it ends with exactly
// one `finished`.
#pragma once

#include "tasks/SmartRunnable.h"

#include <QObject>

class FileHashCalculatorTask : public QObject, public SmartRunnable
{
    Q_OBJECT

public:
    explicit FileHashCalculatorTask(const QString& filePath, int progressIntervalMs = 500);

    void flushFileAndFoldersUpTo(const QString& topFolder) { m_topFolderToFlush = topFolder; }

signals:
    void progress(qint64 bytesProcessed, qint64 bytesTotal);
    void finished(const QByteArray& result, const QString& errorString);

private:
    void runMonitored() override;
    void hashFile();
    void fail(const QString& verb, const QString& reason);

    const QString m_filePath;
    const int m_progressIntervalMs;
    QString m_topFolderToFlush; // empty for no flush
};
