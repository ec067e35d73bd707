/*
 * Reads a whole file of the kernel as text and extracts numbers from it by position.
 */
#include "diagnostics/impl/ProcFile.h"

#include <QDebug>
#include <QFile>

std::optional<QByteArray> ProcFile::read(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        qCritical().noquote() << "Error open" << path;
        return std::nullopt;
    }
    return file.readAll();
}

// Any run of blanks or line breaks separates words. A missing word or one that is not a number
// gives 0.
qint64 ProcFile::numberAt(const QByteArray& text, int wordIndex)
{
    return text.simplified().split(' ').value(wordIndex).toLongLong();
}
