/*
 * Sends what Qt logs anywhere in the process to the innermost living capture. Each capture
 * remembers the outer one and the handler it replaced, and its destructor puts both back, so
 * captures must end in the reverse order of their start. One mutex guards them all, as any thread
 * may log.
 */
#include "support/LogCapture.h"

#include "common/LogBudget.h"

#include <algorithm>
#include <utility>

namespace {

QMutex mutex;
LogCapture* innermost = nullptr;

// Qt numbers its message types in the order in which they were invented.
int rank(QtMsgType type)
{
    // Qt has debug 0, warning 1, critical 2, fatal 3 and info 4. Doubling gives 0, 2, 4 and 6,
    // which leaves 1 free for info.
    return type == QtInfoMsg ? 1 : 2 * type;
}

} // namespace

LogCapture::LogCapture()
{
    const QMutexLocker lock(&mutex);
    m_outer = std::exchange(innermost, this);
    m_previousHandler = qInstallMessageHandler(handle);
}

LogCapture::~LogCapture()
{
    const QMutexLocker lock(&mutex);
    qInstallMessageHandler(m_previousHandler);
    innermost = m_outer;
}

QStringList LogCapture::take(QtMsgType least)
{
    const QMutexLocker lock(&mutex);
    QStringList texts;
    // Empties the list entirely, so lines below the asked severity are dropped too.
    for (const Line& line : std::exchange(m_lines, {})) {
        if (rank(line.type) >= rank(least))
            texts.append(line.text);
    }
    return texts;
}

bool LogCapture::contains(const QString& part) const
{
    const QMutexLocker lock(&mutex);
    return std::any_of(m_lines.begin(), m_lines.end(),
                       [&](const Line& line) { return line.text.contains(part); });
}

void LogCapture::handle(QtMsgType type, const QMessageLogContext&, const QString& text)
{
    // Qt aborts after a fatal message, and a text kept only in memory would be lost.
    if (type == QtFatalMsg)
        fprintf(stderr, "%s\n", qPrintable(text));
    const QMutexLocker lock(&mutex);
    if (innermost && LogBudget::admitLine())
        innermost->m_lines.append({type, text});
}
