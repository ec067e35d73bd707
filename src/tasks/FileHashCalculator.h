// Computes the SHA-1 digest of a file on the thread pool and reports back on its own thread. Destroying it
// early, for instance with its parent, stops the work.
//
//     auto* calculator = new FileHashCalculator(path, this);
//     connect(calculator, &FileHashCalculator::finished, this, &Upload::onHashed);
//     calculator->startAndDeleteWhenFinished();
#pragma once

#include <QThreadPool>

class FileHashCalculator : public QObject
{
    Q_OBJECT

public:
    explicit FileHashCalculator(const QString& filePath, QObject* parent = nullptr);
    ~FileHashCalculator() override;

    // Before the start. A digest then also means that the file will survive a power cut: its bytes are on the
    // disk, and so are the entries that lead to it from the given folder.
    void flushFileAndFoldersUpTo(const QString& topFolder) { m_topFolderToFlush = topFolder; }

    void startAndDeleteWhenFinished(QThreadPool* pool = QThreadPool::globalInstance());

signals:
    // At most twice a second, so not at all for a small file.
    void progress(qint64 bytesProcessed, qint64 bytesTotal);

    // Either the 20 bytes of the digest or an error text.
    void finished(const QByteArray& result, const QString& errorString);

private:
    static constexpr qint64 NoTask = -1;

    void onFinished(const QByteArray& result, const QString& errorString);

    const QString m_filePath;
    QString m_topFolderToFlush;
    qint64 m_taskId = NoTask;
};
