// The tree of folders in which the files lie. Folders are made for the first file in them and go with the
// last. For any thread.
#pragma once

#include <QString>

#include <functional>

namespace AttachmentStorageUtil {

// <rootDir>/3d/a8/9ee273be13437e7ecf760f3fbd4dc0e8d1fe for the id 1, from the SHA-1 of its eight bytes.
QString attachmentFilePathName(qint64 attachmentId, const QString& rootDir);
QString thumbnailFilePathName(const QString& attachmentFilePathName);

// Makes the folders on the path and calls `create`, before a deletion can take them away again.
[[nodiscard]] bool createFile(const QString& path, const std::function<bool()>& create);

// Of one write. For a larger one the system looks for large runs of free memory to cache it in, which on a
// virtual machine has been measured to be five times slower.
inline constexpr qsizetype WriteSize = 64 * 1024;

// Creates the file or replaces its content.
[[nodiscard]] bool writeFile(const QString& path, const QByteArray& data);

// Also the folders that this leaves empty, the root among them. A missing file is no failure.
void deleteFile(const QString& path);

} // namespace AttachmentStorageUtil
