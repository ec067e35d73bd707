#include "common/files/DiskSpace.h"

#include <QDebug>
#include <QFileInfo>

#include <filesystem>

namespace {

constexpr std::uintmax_t MaxSpareSpace = 32 * 1024 * 1024;

} // namespace

bool isDiskSpaceLeftFor(qint64 byteCount, const QString& absolutePath)
{
    std::error_code unknown; // gives the largest numbers; some network volumes give a capacity of 0
    std::filesystem::path existing = QFileInfo(absolutePath).filesystemFilePath();
    while (existing.has_relative_path() && !std::filesystem::exists(existing, unknown))
        existing = existing.parent_path();

    const std::filesystem::space_info volume = std::filesystem::space(existing, unknown);
    const std::uintmax_t needed =
        std::min(MaxSpareSpace, volume.capacity / 8) + std::uintmax_t(std::max<qint64>(byteCount, 0));
    return volume.capacity == 0 || volume.available >= needed;
}

bool hasDiskSpaceFor(qint64 byteCount, const QString& absolutePath)
{
    const bool isSpaceLeft = isDiskSpaceLeftFor(byteCount, absolutePath);
    if (!isSpaceLeft)
        qCritical() << "Too little space left on the disk for:" << absolutePath;
    return isSpaceLeft;
}
