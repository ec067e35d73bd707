/*
 * Turns the send and receive times of confirmed frames into a smoothed measure of how far the
 * receiver falls behind, and keeps the count of layers within its limits.
 */
#include "server/media/SvcVideoStreamData.h"

#include <algorithm>

namespace {

// The average starts from the span of so many frames.
constexpr int WindowSize = 32;
constexpr double SampleWeight = 0.05;

} // namespace

void SvcVideoStreamData::setRecommendedLayersCount(qsizetype count)
{
    m_layersCount = int(std::clamp<qsizetype>(count, MinLayersCount, MaxLayersCount));
}

void SvcVideoStreamData::updateStatistics(qint64 serverSendTimeMs, qint64 clientReceiveTimeMs)
{
    const Times times{double(serverSendTimeMs), double(clientReceiveTimeMs)};
    // Read before the count goes up, so that frame 32 still gives the plain first sample and frame
    // 33 is the first to be weighted.
    const bool wasFull = m_framesInWindow == WindowSize;
    if (!wasFull && ++m_framesInWindow == 1)
        m_reference = times;
    if (m_framesInWindow < WindowSize)
        return;

    const double sendInterval = times.m_sent - m_reference.m_sent;
    const double receiveInterval = times.m_received - m_reference.m_received;
    m_reference = times;
    if (sendInterval == 0)
        return;
    const double sample = (receiveInterval - sendInterval) / sendInterval;
    m_frameIntervalDiffEMA =
        wasFull ? SampleWeight * sample + (1 - SampleWeight) * m_frameIntervalDiffEMA : sample;
}
