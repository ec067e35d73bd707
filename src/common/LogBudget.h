// Limits the log lines that one stranger can cause, whichever function writes them. What this thread logs
// while a scope lives is taken from the budget, and dropped once the budget of the minute is spent.
//
//     const LogBudget::Scope scope(&m_logBudget);
//     NetworkMessage::createWithin(maxSize, bytesFromOutside);
#pragma once

#include <QDeadlineTimer>
#include <QMutex>
#include <QString>

class LogBudget
{
public:
    static constexpr int LinesPerMinute = 200;

    class Scope
    {
    public:
        explicit Scope(LogBudget* budget);
        ~Scope();

    private:
        Q_DISABLE_COPY_MOVE(Scope)

        LogBudget* m_outer;
    };

    // The one line that says that others are dropped names the culprit.
    explicit LogBudget(const QString& culprit) : m_culprit(culprit) {}

    // For message handlers: false if the line that this thread is logging is to be dropped.
    static bool admitLine();

private:
    bool spendLine();
    bool takeNeedToTell();

    const QString m_culprit;
    QMutex m_mutex;
    QDeadlineTimer m_minuteEnd;
    qint64 m_lineCount = 0;
    bool m_needsToTell = false;
};
