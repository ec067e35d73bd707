#include "diagnostics/CoreCrashReporter.h"

#include "diagnostics/ApplicationLogger.h"
#include "diagnostics/impl/CrashReportUtil.h"

#include <QLoggingCategory>

void CoreCrashReporter::onCrashReport(const QString& report)
{
    if (!QLoggingCategory(CrashReportUtil::Category).isCriticalEnabled())
        return;

    // Not qCCritical(): Qt keeps the messages of a thread from the logger while that thread is logging, and
    // it may have been when it faulted.
    const QMessageLogContext context(__FILE__, __LINE__, Q_FUNC_INFO, CrashReportUtil::Category);
    ApplicationLogger::handleMessage(QtCriticalMsg, context, report);
}
