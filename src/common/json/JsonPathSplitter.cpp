#include "common/json/JsonPathSplitter.h"

#include "common/Scalars.h"

#include <QDebug>
#include <QRegularExpression>

namespace {

// Appends the key and the indexes of what stands between two dots. Returns what is wrong with it, or null.
const char* appendSegment(QString segment, QStringList* parts)
{
    if (segment.isEmpty())
        return "Empty path part encountered: ";

    QStringList indexes;
    while (segment.endsWith(u']')) {
        const qsizetype bracket = segment.lastIndexOf(u'[');
        if (bracket < 0)
            return "Invalid path format, \"[\" expected: ";
        indexes.prepend(segment.sliced(bracket + 1).chopped(1).trimmed());
        if (!JsonPathSplitter::isPositiveInteger(indexes.first()))
            return "Positive integer expected: ";
        segment = segment.first(bracket).trimmed();
    }

    if (JsonPathSplitter::isValidJsonKey(segment))
        parts->append(segment);
    else if (!segment.isEmpty())
        return "Invalid JSON key encountered: ";
    else if (!parts->isEmpty())
        return "Empty path part before array index: ";
    parts->append(indexes);
    return nullptr;
}

} // namespace

QStringList JsonPathSplitter::split(const QString& path, QString* errorText)
{
    *errorText = QString();
    if (path.trimmed().isEmpty())
        return {};

    QStringList parts;
    for (const QString& segment : path.split(u'.')) {
        if (const char* problem = appendSegment(segment.trimmed(), &parts)) {
            *errorText = problem + path;
            return {};
        }
    }
    return parts;
}

QStringList JsonPathSplitter::split(const QString& path)
{
    QString errorText;
    const QStringList parts = split(path, &errorText);
    if (!errorText.isNull())
        qDebug().noquote() << errorText;
    return parts;
}

bool JsonPathSplitter::isValidJsonKey(const QString& text)
{
    static const QRegularExpression key(R"(^[A-Za-z_][A-Za-z0-9_]*\z)");
    return key.match(text).hasMatch();
}

bool JsonPathSplitter::isPositiveInteger(const QString& text)
{
    qint64 number = 0;
    return Scalars::fromString(text, &number) && number >= 0;
}
