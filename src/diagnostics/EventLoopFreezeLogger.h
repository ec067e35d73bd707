// Logs a warning whenever the event loop of its thread has been blocked for a noticeable time.
#pragma once

#include <QObject>

class EventLoopFreezeLogger : public QObject
{
public:
    explicit EventLoopFreezeLogger(QObject* parent = nullptr);

    // One tick of its timer, at this time of any clock that nobody sets.
    void onService(qint64 nowMs);

private:
    qint64 m_lastTickMs;
};
