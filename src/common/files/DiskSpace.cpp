#include "common/files/DiskSpace.h"

#include <QDebug>

#include <filesystem>

namespace {

constexpr std::uintmax_t MaxReserve = 32 * 1024 * 1024;

} // namespace

bool DiskSpace::isEnoughIn(const QString& folder, qint64 bytesToCome)
{
    std::error_code unknown; // gives the largest numbers; some network volumes give a capacity of 0
    const std::filesystem::space_info volume = std::filesystem::space(folder.toStdString(), unknown);
    const std::uintmax_t reserve = std::min(MaxReserve, volume.capacity / 8);
    const std::uintmax_t needed = reserve + quint64(std::max<qint64>(bytesToCome, 0));
    if (volume.capacity == 0 || volume.available >= needed)
        return true;
    qCritical() << "Too little space left on the disk of:" << folder;
    return false;
}
