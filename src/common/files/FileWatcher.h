// Tells when the file at a path is created, deleted or changed. It polls, once a second at first, so it
// outlives any replacement of the file or its directory. A change shows in the modification time only.
#pragma once

#include <QObject>

#include <optional>

class GreenTimer;

class FileWatcher : public QObject
{
    Q_OBJECT

public:
    explicit FileWatcher(const QString& filePathName, QObject* parent = nullptr);

    const QString& filePathName() const { return m_filePathName; }

    // A new interval counts from the next poll.
    int checkIntervalInMillis() const;
    void setCheckIntervalInMillis(int intervalMs);

    // Whether the path names a regular file right now.
    bool isFileExist() const;

signals:
    void fileCreated();
    void fileDeleted();
    void fileTouched();
    void fileEitherCreatedOrDeletedOrTouched();

private slots:
    void service();

private:
    GreenTimer* m_timer;
    QString m_filePathName;
    std::optional<qint64> m_modificationTime; // at the last look; none while there is no file
};
