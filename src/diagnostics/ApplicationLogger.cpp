/*
 * Takes Qt's messages from the process-wide handler to their destinations. handleMessage() writes
 * a crash report first, lets the line budget drop other messages unless they are fatal, and passes
 * the rest to handle(), which renders the line and then filters and delivers it under the lock.
 * The configuration, the filter built from it, the log file and the tail change only under that
 * one mutex.
 */
#include "diagnostics/ApplicationLogger.h"

#include "common/LogBudget.h"
#include "diagnostics/impl/CrashReportUtil.h"

#include <QCoreApplication>

#include <cstdio>

namespace {

void writeToConsole(LogSeverity severity, const QByteArray& line)
{
    // Smaller values are more severe, so warnings and worse go to stderr.
    std::FILE* stream = severity.value() <= LogSeverity::Warning ? stderr : stdout;
    std::fputs(line.constData(), stream);
    // Users can write a zero into their texts. The next line must not end up behind this one.
    if (line.contains('\0'))
        std::fputs("\r\n", stream);
    // A redirected stream is usually buffered in blocks; without the flush, a crash would lose the
    // last lines.
    std::fflush(stream);
}

} // namespace

ApplicationLogger* ApplicationLogger::global()
{
    // Never destroyed: other threads may still be logging while the process exits.
    static ApplicationLogger* const logger = [] {
        auto* created = new ApplicationLogger(ApplicationLoggerConfig::defaultConfiguration());
        // Installed only after construction, because the constructor logs through setConfig(). The
        // handler calls global(), which would then re-enter the initialization of this very
        // static.
        qInstallMessageHandler(handleMessage);
        // Null brings back Qt's own handler.
        qAddPostRoutine([] { qInstallMessageHandler(nullptr); });
        return created;
    }();
    return logger;
}

void ApplicationLogger::handleMessage(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    // The file comes first and needs no lock: the crash may have left the logger locked for good.
    if (type == QtCriticalMsg && qstrcmp(context.category, CrashReportUtil::Category) == 0)
        CrashReportUtil::write(text);
    else if (type != QtFatalMsg && !LogBudget::admitLine())
        return;
    global()->handle(LogEvent::fromMessage(type, context, text));
}

ApplicationLogger::ApplicationLogger(const ApplicationLoggerConfig& config)
{
    // Lets queued connections copy the event to receivers in other threads.
    qRegisterMetaType<LogEvent>();
    setConfig(config);
}

ApplicationLoggerConfig ApplicationLogger::config() const
{
    const QMutexLocker lock(&m_mutex);
    return m_config;
}

void ApplicationLogger::setConfig(const ApplicationLoggerConfig& config)
{
    const QMutexLocker lock(&m_mutex);
    // Compared after clamping: asking for 5000 files while 1024 are in force is no change.
    if (config.clamped() == m_config)
        return;
    m_config = config.clamped();
    m_filter = LogEventFilter(m_config.m_logEventFilterConfig);

    // The new settings are already in force here, so in the process-wide logger these lines can
    // themselves be dropped by the new severity or filter.
    qInfo() << "Logs write to a log files are: "
            << (m_config.m_writeLogEventsToLogFile ? "ENABLED" : "DISABLED");
    if (m_config.m_writeLogEventsToLogFile)
        qInfo() << "Current Logs directory: " << logDir().absolutePath();
    qInfo() << "Current Crash Reports directory: " << crashReportsDir().absolutePath();
}

void ApplicationLogger::handle(const LogEvent& event)
{
    // Rendered before locking, so that threads wait for each other's writing only.
    const QByteArray line = event.toUtf8PlainText("\r\n");

    const QMutexLocker lock(&m_mutex);
    // With a limit of Warning, a Debug record has the larger value and is dropped.
    if (event.m_severity.value() > m_config.m_logSeverity.value())
        return;
    if (m_config.m_isLogFilterEnabled && !m_filter.isMatch(event))
        return;

    if (m_config.m_writeLogEventsToSystemConsole)
        writeToConsole(event.m_severity, line);
    if (m_config.m_writeLogEventsToLogFile)
        m_file.write(m_config, line);
    // Filled even when console and file are both switched off.
    m_tail.append(line);
    emit logEvent(event);
}

QString ApplicationLogger::logTail(int byteCount) const
{
    const QMutexLocker lock(&m_mutex);
    // The count is in bytes, so a cut inside a multi-byte character leaves a replacement character
    // at the end.
    return QString::fromUtf8(m_tail.bytes().mid(0, byteCount));
}

QDir ApplicationLogger::logDir() const
{
    return RotatingLogFile::folder(config()).dir();
}

QFileInfoList ApplicationLogger::logFilesListedByTime() const
{
    const QMutexLocker lock(&m_mutex);
    // Listed under the lock, so that this logger does not write to its files meanwhile.
    return RotatingLogFile::folder(m_config).filesOldestFirst();
}

QDir ApplicationLogger::crashReportsDir()
{
    return CrashReportUtil::folder().dir();
}

QFileInfoList ApplicationLogger::crashReportFilesListedByTime()
{
    return CrashReportUtil::folder().filesOldestFirst();
}

QString ApplicationLogger::createCrashReportFileName()
{
    return CrashReportUtil::createCrashReportFileName();
}

void ApplicationLogger::removeAllCrashReportFiles()
{
    CrashReportUtil::folder().removeAllButNewest(0);
}
