// The logger behind qDebug(), qInfo() and their kin: it admits a record by severity and function, and writes
// its line to the console, to rotated files and to a tail in memory. A critical message of the category
// "crash" also becomes a crash report file. Any thread may call anything here.
#pragma once

#include "diagnostics/ApplicationLoggerConfig.h"
#include "diagnostics/LogEvent.h"
#include "diagnostics/impl/LogEventFilter.h"
#include "diagnostics/impl/LogTail.h"
#include "diagnostics/impl/RotatingLogFile.h"

#include <QMutex>
#include <QObject>

class ApplicationLogger : public QObject
{
    Q_OBJECT

public:
    // The logger of the process. From the first call until the application object is destroyed, all of
    // Qt's messages go to it.
    static ApplicationLogger* global();

    // What Qt calls with each of those messages.
    static void handleMessage(QtMsgType type, const QMessageLogContext& context, const QString& text);

    explicit ApplicationLogger(const ApplicationLoggerConfig& config);

    ApplicationLoggerConfig config() const;
    void setConfig(const ApplicationLoggerConfig& config); // out-of-range limits are clamped

    // When this returns, the operating system has the line.
    void handle(const LogEvent& event);

    // The first, that is the oldest, bytes of the tail; all of it for a negative count.
    QString logTail(int byteCount) const;

    // Directories are created when asked for. Lists begin with the oldest file.
    QDir logDir() const;
    QFileInfoList logFilesListedByTime() const;

    static QDir crashReportsDir();
    static QFileInfoList crashReportFilesListedByTime();
    static QString createCrashReportFileName();
    static void removeAllCrashReportFiles();

signals:
    // For every admitted record, on the thread that logged it and with the logger locked.
    void logEvent(const LogEvent& event);

private:
    // Recursive, since setConfig logs, and a receiver of logEvent or a crash may do so too.
    mutable QRecursiveMutex m_mutex;
    ApplicationLoggerConfig m_config;
    LogEventFilter m_filter;
    RotatingLogFile m_file;
    LogTail m_tail;
};
