// Computes the SHA-1 digest of a file on the thread pool and reports back on its own thread. Destroying it
// early, for instance with its parent, stops the work.
//
//     auto* calculator = new FileHashCalculator(path, this);
//     connect(calculator, &FileHashCalculator::finished, this, &Upload::onHashed);
//     calculator->startAndDeleteWhenFinished();
#pragma once

#include <QObject>

class FileHashCalculator : public QObject
{
    Q_OBJECT

public:
    explicit FileHashCalculator(const QString& filePath, QObject* parent = nullptr);
    ~FileHashCalculator() override;

    void startAndDeleteWhenFinished();

signals:
    // At most twice a second, so not at all for a small file.
    void progress(qint64 bytesProcessed, qint64 bytesTotal);

    // Either the 20 bytes of the digest or an error text.
    void finished(const QByteArray& result, const QString& errorString);

private:
    static constexpr qint64 NoTask = -1;

    void onFinished(const QByteArray& result, const QString& errorString);

    const QString m_filePath;
    qint64 m_taskId = NoTask;
};
