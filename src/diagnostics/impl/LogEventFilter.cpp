/*
 * Compiles the filter's lines once and then tests each record's short function name against them.
 * One match is enough; without patterns nothing matches.
 */
#include "diagnostics/impl/LogEventFilter.h"

#include "common/StringUtil.h"
#include "diagnostics/LogEvent.h"

#include <algorithm>

LogEventFilter::LogEventFilter(const QString& text)
{
    for (const QString& line : StringUtil::splitTextToTrimmedNonBlankLines(text)) {
        // A wildcard pattern must cover the whole name; the added star makes "Worker::" admit
        // "Worker::run".
        const QRegularExpression pattern = QRegularExpression::fromWildcard(line + '*', Qt::CaseSensitive);
        if (!line.startsWith('#') && pattern.isValid())
            m_patterns.append(pattern);
    }
}

bool LogEventFilter::isMatch(const LogEvent& event) const
{
    const QString name = event.shortFunctionName();
    return std::any_of(m_patterns.begin(), m_patterns.end(),
                       [&](const QRegularExpression& pattern) { return pattern.match(name).hasMatch(); });
}
