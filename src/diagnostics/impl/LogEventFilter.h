// Admits log records by the function that wrote them. Its text has a wildcard pattern a line, each for the
// start of the short function name; empty lines and lines that begin with "#" do not count.
#pragma once

#include <QList>
#include <QRegularExpression>

struct LogEvent;

class LogEventFilter
{
public:
    explicit LogEventFilter(const QString& text = {});

    bool isMatch(const LogEvent& event) const;

private:
    QList<QRegularExpression> m_patterns;
};
