// Clears the history of rooms in the background, some hundred messages at a time, so that others are served
// in between. What is still to be cleared is stored: a restart only interrupts it.
#pragma once

#include "common/TimeRange.h"
#include "engine/SubEngine.h"

#include <QTimer>

struct DiscussionChart;
struct LocalDataItem;

class HistoryCleaner : public SubEngine
{
public:
    explicit HistoryCleaner(const EngineContext& context);

    // With all replies below them. Those found under a message come before it.
    static QList<qint64> withReplies(const QList<qint64>& textMessageIds, const DiscussionChart& chart);

    // Begins a moment later.
    void clear(qint64 roomId, const TimeRange& span);

private:
    void clearNextPart();

    // True if nothing is left of what the item names.
    bool clearPartOf(const LocalDataItem& item);

    QTimer m_timer;
    qint64 m_itemId = 0; // to which these belong
    QList<qint64> m_textMessageIdsLeft;
};
