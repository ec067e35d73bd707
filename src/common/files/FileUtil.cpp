#include "common/files/FileUtil.h"

#include "common/ByteArrayUtil.h"

#include <QDebug>
#include <QResource>
#include <QUrl>

#include <functional>

namespace {

constexpr qsizetype pieceSize = 1024 * 1024;

bool readInPieces(const QString& path, const std::function<void(QByteArrayView)>& consume)
{
    QFile file(path);
    if (!file.exists()) {
        qCritical() << "File does not exist:" << path << ".";
        return false;
    }
    if (!file.open(QIODevice::ReadOnly)) {
        qCritical() << "Cannot open file:" << path << ";" << file.errorString();
        return false;
    }

    QByteArray buffer(pieceSize, Qt::Uninitialized);
    while (const qint64 size = file.read(buffer.data(), buffer.size())) {
        if (size < 0) {
            qCritical() << "Cannot read file:" << path << ";" << file.errorString();
            return false;
        }
        consume(QByteArrayView(buffer).first(size));
    }
    return true;
}

} // namespace

std::unique_ptr<QFile> FileUtil::open(const QString& path, QIODevice::OpenMode mode)
{
    auto file = std::make_unique<QFile>(path);
    if (!file->open(mode, QFile::ReadOwner | QFile::WriteOwner)) {
        qCritical() << "Failed to open File: " << path << mode;
        return nullptr;
    }
    return file;
}

bool FileUtil::writeAll(const QString& path, QByteArrayView data)
{
    const std::unique_ptr<QFile> file = open(path, QIODevice::WriteOnly | QIODevice::Truncate);
    if (!file)
        return false;

    // A short write means an error: QFile goes on by itself while it can. Small data only reaches its buffer,
    // so a full disk shows in the flush, whose failure closing the file would swallow.
    if (file->write(data.data(), data.size()) != data.size() || !file->flush()) {
        qCritical() << "Error write to File:" << path;
        return false;
    }
    return true;
}

bool FileUtil::writeAll(const QString& path, const QResource& resource)
{
    return writeAll(path, QByteArrayView(resource.data(), resource.size()));
}

bool FileUtil::readAll(const QString& path, QByteArray* data)
{
    QByteArray content;
    if (!readInPieces(path, [&](QByteArrayView piece) { content.append(piece); }))
        return false;
    *data = content;
    return true;
}

bool FileUtil::int64HashCode(const QString& path, qint64* hashCode)
{
    qint64 hash = 0;
    if (!readInPieces(path, [&](QByteArrayView piece) { hash = ByteArrayUtil::int64HashCode(piece, hash); }))
        return false;
    *hashCode = hash;
    return true;
}

bool FileUtil::containsAndroidContentSchema(const QString&)
{
    return false;
}

QString FileUtil::toAndroidCompatibleUri(const QString& path)
{
    return QUrl(path).toString(QUrl::EncodeSpaces | QUrl::EncodeUnicode | QUrl::EncodeReserved);
}

QString FileUtil::openModeToAndroidMode(QIODevice::OpenMode mode)
{
    const bool truncates = mode.testFlag(QIODevice::Truncate);
    if (mode.testFlag(QIODevice::ReadWrite))
        return truncates ? "rwt" : "rw";
    if (mode.testFlag(QIODevice::WriteOnly))
        return mode.testFlag(QIODevice::Append) ? "wa" : truncates ? "wt" : "w";
    return mode.testFlag(QIODevice::ReadOnly) ? "r" : "";
}
