// Decides how many layers of each sender's scalable video one receiver gets. All streams share his
// connection: when it is congested the richest of them loses a layer, and after a quiet time the poorest
// gains one.
//
// It has no clock and no timer. Each call is told the time, in milliseconds of a steady clock.
#pragma once

#include "server/media/SvcVideoStreamData.h"

#include <QByteArray>

#include <optional>
#include <vector>

class SvcVideoQualityManager
{
public:
    struct Admission
    {
        qint64 m_frameEventId;
        qsizetype m_layersCount; // from the front of the frame's layers
    };

    explicit SvcVideoQualityManager(qint64 nowMs);

    // Nothing if the receiver is too far behind to be sent this frame.
    std::optional<Admission> admitFrame(const QByteArray& senderKey, qsizetype layersCount, qint64 nowMs);

    // An id that is not awaited changes nothing.
    void onVideoFrameConfirmation(qint64 frameEventId, qint64 clientReceiveTimeMs, qint64 nowMs);

private:
    struct Stream
    {
        QByteArray m_senderKey;
        qint64 m_lastFrameMs = 0;
        SvcVideoStreamData m_data = {};
    };

    struct PendingEvent
    {
        QByteArray m_senderKey;
        qint64 m_frameEventId;
        qint64 m_sendTimeMs;
    };

    Stream* findStream(const QByteArray& senderKey);
    void removeExpiredStreams(qint64 nowMs);
    void decreaseQuality(qint64 nowMs);
    void increaseQuality(qint64 nowMs);

    qint64 m_nextFrameEventId = 1;
    std::vector<PendingEvent> m_pendingEvents;
    std::vector<Stream> m_streams; // the oldest first, which wins a tie
    qint64 m_lastDecreaseMs;
    qint64 m_lastIncreaseMs;
    qint64 m_lastCongestionMs;
};
