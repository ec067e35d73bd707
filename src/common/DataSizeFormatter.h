// Byte counts for the log, in three digits and a unit: "999B", "0.97KB", "10.0KB", "100KB". Decimals are cut
// off, never rounded.
#pragma once

#include <QString>

namespace DataSizeFormatter {

QString format(qint64 dataSize);

// "B" for 0 up to "EB" for 6, otherwise "?".
QString toLengthUnit(int unitIndex);

// The point and two decimals of part / 1024: ".50" for 512.
QString toPercentOf1024(int part);

} // namespace DataSizeFormatter
