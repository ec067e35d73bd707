#include "diagnostics/CoreCrashReporter.h"

#include "diagnostics/impl/CrashReportUtil.h"

#include <QLoggingCategory>

void CoreCrashReporter::onCrashReport(const QString& report)
{
    const QLoggingCategory crash(CrashReportUtil::Category);
    qCCritical(crash).noquote() << report;
}
