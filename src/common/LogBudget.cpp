#include "common/LogBudget.h"

#include <QDebug>

#include <utility>

namespace {

thread_local LogBudget* current = nullptr;

} // namespace

LogBudget::Scope::Scope(LogBudget* budget) : m_outer(std::exchange(current, budget)) {}

LogBudget::Scope::~Scope()
{
    // Told here, since a message handler cannot log.
    LogBudget* budget = std::exchange(current, nullptr);
    if (budget->takeNeedToTell())
        qWarning() << "Too many log lines; for up to a minute no more are written about" << budget->m_culprit;
    current = m_outer;
}

bool LogBudget::admitLine()
{
    return !current || current->spendLine();
}

bool LogBudget::spendLine()
{
    const QMutexLocker lock(&m_mutex);
    if (m_minuteEnd.hasExpired()) {
        m_minuteEnd.setRemainingTime(std::chrono::minutes(1));
        m_lineCount = 0;
    }
    if (++m_lineCount == LinesPerMinute + 1)
        m_needsToTell = true;
    return m_lineCount <= LinesPerMinute;
}

bool LogBudget::takeNeedToTell()
{
    const QMutexLocker lock(&m_mutex);
    return std::exchange(m_needsToTell, false);
}
