// The crash report files, which lie in the user's application data.
#pragma once

#include "diagnostics/impl/LogFolder.h"

namespace CrashReportUtil {

// A critical message of this logging category is a crash report.
inline constexpr char Category[] = "crash";

LogFolder folder();
QString createCrashReportFileName();

// Writes the text into a new file, below a header that says what crashed, when and where.
void write(const QString& text);

} // namespace CrashReportUtil
