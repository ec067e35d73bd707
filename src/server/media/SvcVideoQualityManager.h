// Decides how many layers of each sender's scalable video one receiver gets. All streams share his
// connection: when it is congested the richest of them loses a layer, and after a quiet time the poorest
// gains one.
//
// It has no clock and no timer. Each call is told the time, in milliseconds of a steady clock.
#pragma once

#include <QByteArray>

#include <optional>
#include <vector>

// One sender's scalable video as one receiver gets it: with how many layers, and whether he keeps up. He does
// not if the frames reach him at longer intervals than those at which they leave the server.
class SvcVideoStreamData
{
public:
    static constexpr int MinLayersCount = 1;
    static constexpr int MaxLayersCount = 3;

    int recommendedLayersCount() const { return m_layersCount; }
    void setRecommendedLayersCount(qsizetype count);

    // For a frame that the receiver has confirmed. Each time is by its own clock.
    void updateStatistics(qint64 serverSendTimeMs, qint64 clientReceiveTimeMs);

    // By how much the receiver's intervals are longer, smoothed: 0.1 for a tenth. 0 for the first frames.
    double frameIntervalDiffEMA() const { return m_frameIntervalDiffEMA; }

private:
    // Not integers: the difference of two times that a client has made up could overflow.
    struct Times
    {
        double m_sent = 0;
        double m_received = 0;
    };

    int m_layersCount = MaxLayersCount;
    int m_framesInWindow = 0;
    Times m_reference; // the first frame until the window is full, then the latest
    double m_frameIntervalDiffEMA = 0;
};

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
