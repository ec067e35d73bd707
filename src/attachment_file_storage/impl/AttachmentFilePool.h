// Keeps the files open that have been used within the last five seconds, but never so many that descriptors
// could run out. A file that somebody still holds is closed when he lets go.
#pragma once

#include "common/GreenTimer.h"

#include <QDeadlineTimer>

#include <list>
#include <memory>

class AttachmentFile;

class AttachmentFilePool
{
public:
    static constexpr size_t MaxFileCount = 64;

    explicit AttachmentFilePool(const QString& rootDir, int idleTimeMs = 5000);

    QString pathOf(qint64 attachmentId) const;

    std::shared_ptr<AttachmentFile> getOrCreateAttachmentFile(qint64 attachmentId);

    // The same, but the pool does not keep it.
    std::shared_ptr<AttachmentFile> takeAttachmentFile(qint64 attachmentId);

private:
    struct Entry
    {
        qint64 attachmentId = 0;
        std::shared_ptr<AttachmentFile> file;
        QDeadlineTimer idleEnd;
    };

    void closeIdleFiles();

    const QString m_rootDir;
    const int m_idleTimeMs;
    std::list<Entry> m_entries; // the longest unused first
    GreenTimer m_timer;
};
