// One sender's scalable video as one receiver gets it: with how many layers, and whether he keeps up. He does
// not if the frames reach him at longer intervals than those at which they leave the server.
#pragma once

#include <QtGlobal>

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
