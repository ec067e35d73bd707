// Writes log lines, unbuffered, into files named by the time at which they were begun. A file that has
// grown beyond the limit is followed by a new one, and the oldest ones make room. Others may delete or
// truncate them.
#pragma once

#include "diagnostics/impl/LogFolder.h"

#include <QDeadlineTimer>
#include <QFile>

struct ApplicationLoggerConfig;

class RotatingLogFile
{
public:
    static LogFolder folder(const ApplicationLoggerConfig& config);

    // A line that cannot be written is dropped, as there is nowhere to complain; the next one tries a new
    // file. A changed directory also takes effect with the next new file.
    void write(const ApplicationLoggerConfig& config, const QByteArray& line);

private:
    [[nodiscard]] bool beginFile(const ApplicationLoggerConfig& config);
    bool isFoundDeleted();

    QFile m_file;
    // Both spare a second system call for every line.
    qint64 m_size = 0;
    QDeadlineTimer m_nextLook;
};
