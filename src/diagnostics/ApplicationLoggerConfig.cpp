/*
 * Supplies the default settings, forces the file limits into range and turns a configuration into
 * hex text and back. toHex() and fromHex() share one binary layout, a fixed head followed by the
 * filter as UTF-8, so a change to the fields, their order or the byte order must be made in both.
 * What fromHex() reads successfully also passes through clamped().
 */
#include "diagnostics/ApplicationLoggerConfig.h"

#include "common/ByteArrayUtil.h"

#include <QDataStream>
#include <QDebug>
#include <QIODevice>

#include <algorithm>

namespace {

constexpr qint64 SmallestFileSize = 1 << 20;
constexpr qint64 LargestFileSize = 1 << 30;
constexpr int LargestFileCount = 1024;

constexpr qint8 FormatMarker = 1;
// The size of the head: marker 1, two flags 2, severity 1, file size 8, file count 4, filter flag
// 1, filter length 4, together 21 bytes.
constexpr qsizetype FilterOffset = 21;

} // namespace

ApplicationLoggerConfig ApplicationLoggerConfig::defaultConfiguration()
{
    ApplicationLoggerConfig config;
    config.m_writeLogEventsToSystemConsole = true;
    config.m_writeLogEventsToLogFile = true;
    config.m_logSeverity = LogSeverity::Debug;
    config.m_logFileMaximumSizeInBytes = SmallestFileSize;
    config.m_logFilesMaximumNumber = 10;
    return config;
}

ApplicationLoggerConfig ApplicationLoggerConfig::clamped() const
{
    ApplicationLoggerConfig config = *this;
    // A default-constructed value has 0 for both limits, which become 1 MiB and one file.
    config.m_logFileMaximumSizeInBytes =
        std::clamp(m_logFileMaximumSizeInBytes, SmallestFileSize, LargestFileSize);
    config.m_logFilesMaximumNumber = std::clamp(m_logFilesMaximumNumber, 1, LargestFileCount);
    return config;
}

QString ApplicationLoggerConfig::toHex() const
{
    const QByteArray filter = m_logEventFilterConfig.toUtf8();
    QByteArray head;
    QDataStream out(&head, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << FormatMarker << m_writeLogEventsToSystemConsole << m_writeLogEventsToLogFile
        << qint8(m_logSeverity.value()) << m_logFileMaximumSizeInBytes << m_logFilesMaximumNumber
        << m_isLogFilterEnabled << qint32(filter.size());
    // The filter is appended raw, since its length is already the last field of the head.
    return (head + filter).toHex();
}

ApplicationLoggerConfig ApplicationLoggerConfig::fromHex(const QString& text)
{
    QByteArray bytes;
    // Anything shorter than the head is refused before reading, so the stream below cannot run out
    // of bytes.
    if (!ByteArrayUtil::fromHex(text.toUtf8(), &bytes) || bytes.size() < FilterOffset)
        return {};

    ApplicationLoggerConfig config;
    qint8 marker = 0;
    qint8 severity = 0;
    qint32 filterSize = 0;
    QDataStream in(bytes);
    in.setByteOrder(QDataStream::LittleEndian);
    in >> marker >> config.m_writeLogEventsToSystemConsole >> config.m_writeLogEventsToLogFile >> severity
        >> config.m_logFileMaximumSizeInBytes >> config.m_logFilesMaximumNumber >> config.m_isLogFilterEnabled
        >> filterSize;
    // The length must match exactly, so a truncated text and one with surplus bytes are both
    // refused. For 30 bytes in all, the filter must have 9.
    if (marker != FormatMarker || filterSize != bytes.size() - FilterOffset)
        return {};

    config.m_logSeverity = LogSeverity::fromInt(severity);
    config.m_logEventFilterConfig = QString::fromUtf8(bytes.sliced(FilterOffset));
    return config.clamped();
}

QString ApplicationLoggerConfig::toString() const
{
    QString text;
    // The temporary QDebug is destroyed at the end of this statement, which flushes its output
    // into the text before the return.
    QDebug(&text).nospace().noquote()
        << "ApplicationLoggerConfig[m_writeLogEventsToSystemConsole=" << m_writeLogEventsToSystemConsole
        << ", m_writeLogEventsToLogFile=" << m_writeLogEventsToLogFile
        << ", m_logSeverity=" << m_logSeverity.name()
        << ", m_logFileMaximumSizeInBytes=" << m_logFileMaximumSizeInBytes
        << " , m_logFilesMaximumNumber=" << m_logFilesMaximumNumber
        << " , m_isLogFilterEnabled=" << m_isLogFilterEnabled
        << " , m_logEventFilterConfig=" << m_logEventFilterConfig
        << ", m_logFilesDirectory=" << m_logFilesDirectory << ']';
    return text;
}
