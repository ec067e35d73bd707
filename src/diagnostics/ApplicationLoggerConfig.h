// What the application logger admits and where it writes it.
//
//     ApplicationLoggerConfig config = ApplicationLoggerConfig::defaultConfiguration();
//     config.m_logFilesDirectory = "/var/log/tarnel";
#pragma once

#include "diagnostics/LogSeverity.h"

struct ApplicationLoggerConfig
{
    bool m_writeLogEventsToSystemConsole = false;
    bool m_writeLogEventsToLogFile = false;
    LogSeverity m_logSeverity = LogSeverity::Critical; // the least severe that is admitted
    qint64 m_logFileMaximumSizeInBytes = 0;
    int m_logFilesMaximumNumber = 0;
    bool m_isLogFilterEnabled = false;
    QString m_logEventFilterConfig; // a wildcard pattern a line, for the start of "Class::method"
    QString m_logFilesDirectory;    // empty for the default location

    static ApplicationLoggerConfig defaultConfiguration();

    // With files of 1 MiB to 1 GiB, and 1 to 1024 of them.
    [[nodiscard]] ApplicationLoggerConfig clamped() const;

    // Everything but the directory. A text that cannot be read gives the default-constructed value.
    QString toHex() const;
    static ApplicationLoggerConfig fromHex(const QString& text);

    QString toString() const;
    bool operator==(const ApplicationLoggerConfig&) const = default;
};
