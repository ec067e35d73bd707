/*
 * Prints the last 30 lines of a failed test's log to the standard error output, each cut to 300
 * characters.
 */
#include "support/server/ServerFixture.h"

namespace {

constexpr qsizetype MaxPrintedLines = 30;
constexpr qsizetype MaxPrintedLength = 300;

} // namespace

LoggedTest::~LoggedTest()
{
    if (!HasFailure())
        return;
    const QStringList lines = m_log.take();
    for (const QString& line : lines.last(qMin(lines.size(), MaxPrintedLines)))
        fprintf(stderr, "log: %s\n", qPrintable(line.left(MaxPrintedLength)));
}
