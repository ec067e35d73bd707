// What clients send leaves some of each disk free. Otherwise the database on it could write nothing any more,
// and nobody could delete a file to make room.
#pragma once

#include <QString>

namespace DiskSpace {

// Whether so many bytes more can be stored in the folder. Of a volume that does not tell its size it is true.
[[nodiscard]] bool isEnoughIn(const QString& folder, qint64 bytesToCome = 0);

} // namespace DiskSpace
