#include "diagnostics/impl/RotatingLogFile.h"

#include "diagnostics/ApplicationLoggerConfig.h"

#include <QDateTime>

#include <sys/stat.h>

namespace {

constexpr int LookIntervalMs = 1000;

} // namespace

LogFolder RotatingLogFile::folder(const ApplicationLoggerConfig& config)
{
    return LogFolder({config.m_logFilesDirectory, LogFolder::inApplicationData("logs")},
                     R"(????-??-??-??-??-??-???.log)");
}

void RotatingLogFile::write(const ApplicationLoggerConfig& config, const QByteArray& line)
{
    if (m_size > config.m_logFileMaximumSizeInBytes || isFoundDeleted())
        m_file.close();
    if (!m_file.isOpen() && !beginFile(config))
        return;

    const bool isFirst = m_size == 0;
    m_size += line.size();
    if (m_file.write(line) == line.size())
        return;

    // On a full disk every line ends here. Empty files would soon have pushed out those that tell why.
    m_file.close();
    if (isFirst)
        m_file.remove();
}

// Nobody would find the lines to come in a deleted file.
bool RotatingLogFile::isFoundDeleted()
{
    if (!m_file.isOpen() || !m_nextLook.hasExpired())
        return false;
    m_nextLook.setRemainingTime(LookIntervalMs);
    struct stat file = {};
    return fstat(m_file.handle(), &file) == 0 && file.st_nlink == 0;
}

bool RotatingLogFile::beginFile(const ApplicationLoggerConfig& config)
{
    const LogFolder logs = folder(config);
    const QString name = QDateTime::currentDateTimeUtc().toString(u"yyyy-MM-dd-hh-mm-ss-zzz") + ".log";
    m_file.setFileName(logs.dir().absoluteFilePath(name));
    // Appending, or the lines after a truncation by a log rotation would follow a gap of zeros.
    if (!m_file.open(QIODevice::Append | QIODevice::NewOnly | QIODevice::Unbuffered))
        return false;

    m_size = 0;
    logs.removeAllButNewest(config.m_logFilesMaximumNumber);
    return true;
}
