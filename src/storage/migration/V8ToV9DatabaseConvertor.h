// Turns the database of the previous generation into a new file, once. The old file is only read. The new one
// is written under another name and renamed when it is complete, so whenever the process ends, there is a
// finished database or none.
#pragma once

#include <QString>

namespace V8ToV9DatabaseConvertor {

// To be called at every start. True also when there is nothing to convert: without a v8 file, or with a v9
// file. A failure is logged, and the next start tries again. The caller holds the database's lock file:
// whatever unfinished files there are, are taken for those of a killed process and removed.
[[nodiscard]] bool tryToConvertIfNotExists(const QString& storageDirPath);

} // namespace V8ToV9DatabaseConvertor
