// Opens, reads and writes whole files. Every failure is logged here and leaves the output untouched.
#pragma once

#include <QFile>

#include <memory>

class QResource;

namespace FileUtil {

// Null when the file cannot be opened. One that it creates is for this user alone.
std::unique_ptr<QFile> open(const QString& path, QIODevice::OpenMode mode);

// Replaces the content of the file, which is created if need be.
[[nodiscard]] bool writeAll(const QString& path, QByteArrayView data);

// Writes the bytes as they are stored, compressed or not.
[[nodiscard]] bool writeAll(const QString& path, const QResource& resource);

[[nodiscard]] bool readAll(const QString& path, QByteArray* data);

// ByteArrayUtil::int64HashCode of the content, without holding all of it in memory.
[[nodiscard]] bool int64HashCode(const QString& path, qint64* hashCode);

// Android hands out "content:" addresses in place of paths. There are none on this platform.
bool containsAndroidContentSchema(const QString& path);
QString toAndroidCompatibleUri(const QString& path);
QString openModeToAndroidMode(QIODevice::OpenMode mode);

} // namespace FileUtil
