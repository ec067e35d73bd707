// Unpacks ZIP archives in memory. The unpacked size has no bound: not for archives that clients send.
#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>

namespace ZipUtil {

// Replaces the map by the files of the archive, under their paths with "/" as the separator. An archive that
// cannot be opened or holds a damaged file is logged and leaves the map as it was.
[[nodiscard]] bool extractToMemory(const QByteArray& archive, QMap<QString, QByteArray>* files);

} // namespace ZipUtil
