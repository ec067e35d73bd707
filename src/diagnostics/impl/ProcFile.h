// Reads the kernel's text files under /proc.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

namespace ProcFile {

// Logs why if there is no result.
std::optional<QByteArray> read(const QString& path);

// The number that is the word with this index, from 0; 0 if it is missing or something else.
qint64 numberAt(const QByteArray& text, int wordIndex);

} // namespace ProcFile
