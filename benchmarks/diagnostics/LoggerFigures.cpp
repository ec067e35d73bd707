#include "Figure.h"
#include "diagnostics/ApplicationLogger.h"

#include <QTemporaryDir>

// The whole way from qInfo() into the file, beside handing the finished line to an unbuffered file.
FIGURE(diagnostics, logLine)
{
    const QTemporaryDir directory;
    qputenv("XDG_DATA_HOME", directory.path().toLocal8Bit());

    ApplicationLoggerConfig config = ApplicationLoggerConfig::defaultConfiguration();
    config.m_writeLogEventsToSystemConsole = false;
    config.m_logFileMaximumSizeInBytes = 100 << 20;
    config.m_logFilesDirectory = directory.filePath("logs");
    ApplicationLogger::global()->setConfig(config);

    const auto log = [] {
        qInfo() << "The connection was closed by its peer, and its session is kept for later";
    };
    QByteArray line;
    const auto probe =
        QObject::connect(ApplicationLogger::global(), &ApplicationLogger::logEvent,
                         [&](const LogEvent& event) { line = event.toUtf8PlainText() + "\r\n"; });
    log();
    QObject::disconnect(probe);

    QFile file(directory.filePath("baseline"));
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        qFatal("Cannot open the baseline's file");
    report("a log line into a file", timeBoth(log, [&] { file.write(line); }), atMost(3));

    config.m_writeLogEventsToLogFile = false;
    ApplicationLogger::global()->setConfig(config);
    qInstallMessageHandler(nullptr);
}
