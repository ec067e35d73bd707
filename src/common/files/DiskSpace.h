// What clients send leaves some of each disk free. Otherwise the database on it could write nothing any more,
// and nobody could delete a file to make room.
#pragma once

#include <QString>

namespace DiskSpace {

// Whether so many bytes more can be stored beside the path. Of a volume whose size nobody tells it is true.
[[nodiscard]] bool isEnoughBeside(const QString& path, qint64 bytesToCome = 0);

} // namespace DiskSpace
