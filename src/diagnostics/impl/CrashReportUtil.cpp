/*
 * Writes a crash report to a file of its own, named by the current UTC time, in a folder shared
 * with whoever lists the reports.
 */
#include "diagnostics/impl/CrashReportUtil.h"

#include <QCoreApplication>
#include <QDateTime>

#include <cstdio>

// The pattern must fit the names made below, or reports would not be found when the folder falls
// back to the working directory.
LogFolder CrashReportUtil::folder()
{
    return LogFolder({LogFolder::inApplicationData("crash_reports")}, "crash-*.log");
}

// The day comes first, so the order of the names is not that of time.
QString CrashReportUtil::createCrashReportFileName()
{
    return "crash-" + QDateTime::currentDateTimeUtc().toString(u"dd-MM-yyyy-hh-mm-ss") + ".log";
}

void CrashReportUtil::write(const QString& text)
{
    QFile file(folder().dir().absoluteFilePath(createCrashReportFileName()));
    // Unbuffered, so the bytes reach the system during the write and do not depend on an orderly
    // exit. If the file cannot be opened, the report is dropped silently.
    if (!file.open(QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered))
        return;

    const QStringList lines = {"Please, send this crash report to application manufacturer.",
                               "",
                               "Timestamp: " + QDateTime::currentDateTimeUtc().toString(Qt::TextDate),
                               "Application: " + QCoreApplication::applicationName(),
                               "Version: " + QCoreApplication::applicationVersion(),
                               "Platform: " + QSysInfo::prettyProductName(),
                               "",
                               text};
    const QByteArray content = lines.join("\r\n").toUtf8();
    // The path is announced only if every byte was accepted.
    if (file.write(content) == content.size())
        std::fprintf(stderr, "Wrote new Crash Report by path:  \"%s\"\n", qPrintable(file.fileName()));
}
