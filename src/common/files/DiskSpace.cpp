#include "common/files/DiskSpace.h"

#include <QDebug>
#include <QFileInfo>

#include <filesystem>

namespace {

constexpr std::uintmax_t MaxReserve = 32 * 1024 * 1024;

} // namespace

bool DiskSpace::isEnoughBeside(const QString& path, qint64 bytesToCome)
{
    std::error_code unknown; // gives the largest numbers; some network volumes give a capacity of 0
    const std::filesystem::space_info volume =
        std::filesystem::space(QFileInfo(path).filesystemPath(), unknown);
    const std::uintmax_t reserve = std::min(MaxReserve, volume.capacity / 8);
    if (volume.available >= reserve && volume.available - reserve >= quint64(std::max<qint64>(bytesToCome, 0)))
        return true;
    qCritical() << "Too little space left on the disk for:" << path;
    return false;
}
