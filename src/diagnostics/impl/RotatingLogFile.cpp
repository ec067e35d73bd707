#include "diagnostics/impl/RotatingLogFile.h"

#include "diagnostics/ApplicationLoggerConfig.h"

#include <QDateTime>

#include <sys/stat.h>

LogFolder RotatingLogFile::folder(const ApplicationLoggerConfig& config)
{
    return LogFolder({config.m_logFilesDirectory, LogFolder::inApplicationData("logs")},
                     R"(????-??-??-??-??-??-???.log)");
}

void RotatingLogFile::write(const ApplicationLoggerConfig& config, const QByteArray& line)
{
    qint64 size = 0;
    if (struct stat file = {}; m_file.isOpen() && fstat(m_file.handle(), &file) == 0) {
        // Nobody would find the lines to come in a file that has been deleted.
        if (file.st_nlink == 0 || file.st_size > config.m_logFileMaximumSizeInBytes)
            m_file.close();
        else
            size = file.st_size;
    }
    if (!m_file.isOpen() && !beginFile(config))
        return;

    if (m_file.write(line) == line.size())
        return;

    // On a full disk every line ends here. Empty files would soon have pushed out those that tell why.
    m_file.close();
    if (size == 0)
        m_file.remove();
}

bool RotatingLogFile::beginFile(const ApplicationLoggerConfig& config)
{
    const LogFolder logs = folder(config);
    const QString name = QDateTime::currentDateTimeUtc().toString(u"yyyy-MM-dd-hh-mm-ss-zzz") + ".log";
    m_file.setFileName(logs.dir().absoluteFilePath(name));
    // Appending, or the lines after a truncation by a log rotation would follow a gap of zeros.
    if (!m_file.open(QIODevice::Append | QIODevice::NewOnly | QIODevice::Unbuffered))
        return false;

    logs.removeAllButNewest(config.m_logFilesMaximumNumber);
    return true;
}
