/*
 * Maps attachment ids to paths, and creates and deletes the files there together with their
 * folders. Creating a file and removing empty folders share one mutex. Once a file exists, its
 * folder is not empty and cannot be removed, so writing its content needs no lock.
 */
#include "attachment_file_storage/impl/AttachmentStorageUtil.h"

#include "common/Sha1.h"
#include "common/files/FileUtil.h"

#include <QDebug>
#include <QDir>
#include <QMutex>
#include <QtEndian>

namespace {

// The two that are named after the digest, and the root.
constexpr int FolderLevelCount = 3;

// Held while folders come and go, and never while a file's content is written or freed.
QBasicMutex foldersMutex;

} // namespace

QString AttachmentStorageUtil::attachmentFilePathName(qint64 attachmentId, const QString& rootDir)
{
    char idBytes[sizeof(attachmentId)];
    // A fixed byte order gives the same path on every machine.
    qToLittleEndian(attachmentId, idBytes);
    const QString hex = Sha1::hash(QByteArrayView(idBytes, sizeof(idBytes))).toHex();
    return rootDir + '/' + hex.first(2) + '/' + hex.sliced(2, 2) + '/' + hex.sliced(4);
}

QString AttachmentStorageUtil::thumbnailFilePathName(const QString& attachmentFilePathName)
{
    return attachmentFilePathName + "_thumb.png";
}

bool AttachmentStorageUtil::createFile(const QString& path, const std::function<bool()>& create)
{
    const QString folder = QFileInfo(path).path();
    const QMutexLocker lock(&foldersMutex);
    if (QDir::isRelativePath(folder) || !QDir().mkpath(folder)) {
        qCritical() << "Cannot create directory:" << folder;
        return false;
    }
    return create();
}

bool AttachmentStorageUtil::writeFile(const QString& path, const QByteArray& data)
{
    // Append creates a missing file under the lock without cutting an existing one; writeAll then
    // works outside the lock.
    return createFile(path, [&] { return FileUtil::open(path, QIODevice::Append) != nullptr; })
           && FileUtil::writeAll(path, data);
}

void AttachmentStorageUtil::deleteFile(const QString& path)
{
    QFile file(path);
    if (!file.exists())
        return;
    if (!file.remove()) {
        qCritical() << "Cannot delete file:" << path << ";" << file.errorString();
        return;
    }

    const QMutexLocker lock(&foldersMutex);
    QString folder = QFileInfo(path).path();
    // rmdir refuses a folder that is not empty, so the climb ends at the first one still in use:
    // from 3d/a8 to 3d to the root.
    for (int level = 0; level < FolderLevelCount && QDir().rmdir(folder); ++level)
        folder = QFileInfo(folder).path();
}
