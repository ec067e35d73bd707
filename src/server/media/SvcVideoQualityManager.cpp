/*
 * Takes two things as congestion: too many frames without a confirmation, and receive intervals
 * that stretch beyond the send intervals. admitFrame renews the sender's stream and notes an
 * admitted frame as pending under a new id; the confirmation of that id ends the wait, feeds both
 * times into the stream's average and leads to decreaseQuality or increaseQuality. Streams and
 * pending events age out inside these calls, so nothing changes between them.
 */
#include "server/media/SvcVideoQualityManager.h"

#include <algorithm>

namespace {

// The average of a stream's intervals starts from the span of so many frames.
constexpr int WindowSize = 32;
// One interval of double length, a sample of 1, lifts an average of 0 to 0.05, still below
// MaxUncongestedIntervalDiff.
constexpr double SampleWeight = 0.05;

constexpr size_t MaxPendingEventCount = 40;

// Events that were lost with the receiver's network are never confirmed, and must not bar him for good.
constexpr qint64 PendingEventLifetimeMs = 10'000;

// A sender silent for longer is forgotten; if he returns, he starts again with all layers and no
// average.
constexpr qint64 StreamLifetimeMs = 10'000;
constexpr qint64 DecreaseIntervalMs = 2500;
constexpr qint64 IncreaseIntervalMs = 20'000;
constexpr double MaxUncongestedIntervalDiff = 0.08;

constexpr auto hasFewerLayers = [](const auto& a, const auto& b) {
    return a.m_data.recommendedLayersCount() < b.m_data.recommendedLayersCount();
};

// False if it is at the limit.
bool changeLayersCount(SvcVideoStreamData& stream, int step)
{
    const int before = stream.recommendedLayersCount();
    stream.setRecommendedLayersCount(before + step);
    return stream.recommendedLayersCount() != before;
}

} // namespace

void SvcVideoStreamData::setRecommendedLayersCount(qsizetype count)
{
    m_layersCount = int(std::clamp<qsizetype>(count, MinLayersCount, MaxLayersCount));
}

void SvcVideoStreamData::updateStatistics(qint64 serverSendTimeMs, qint64 clientReceiveTimeMs)
{
    const Times times{double(serverSendTimeMs), double(clientReceiveTimeMs)};
    const bool wasFull = m_framesInWindow == WindowSize;
    // Frame 1 sets the reference, frames 2 to 31 just count, and frame 32 gives the first sample
    // over the whole span.
    if (!wasFull && ++m_framesInWindow == 1)
        m_reference = times;
    if (m_framesInWindow < WindowSize)
        return;

    const double sendInterval = times.m_sent - m_reference.m_sent;
    const double receiveInterval = times.m_received - m_reference.m_received;
    m_reference = times;
    if (sendInterval == 0)
        return;
    // Sent 1000 ms apart and received 1100 ms apart gives 0.1. As each difference stays within one
    // clock, the clocks need not agree.
    const double sample = (receiveInterval - sendInterval) / sendInterval;
    m_frameIntervalDiffEMA =
        wasFull ? SampleWeight * sample + (1 - SampleWeight) * m_frameIntervalDiffEMA : sample;
}

SvcVideoQualityManager::SvcVideoQualityManager(qint64 nowMs)
    : m_lastDecreaseMs(nowMs),
      m_lastIncreaseMs(nowMs),
      m_lastCongestionMs(nowMs)
{
}

std::optional<SvcVideoQualityManager::Admission>
SvcVideoQualityManager::admitFrame(const QByteArray& senderKey, qsizetype layersCount, qint64 nowMs)
{
    removeExpiredStreams(nowMs);
    Stream* stream = findStream(senderKey);
    if (!stream)
        stream = &m_streams.emplace_back(Stream{senderKey});
    // Noted before the frame can be refused, or a congested stream would expire while its sender
    // goes on.
    stream->m_lastFrameMs = nowMs;

    std::erase_if(m_pendingEvents, [&](const PendingEvent& event) {
        return nowMs - event.m_sendTimeMs > PendingEventLifetimeMs;
    });
    if (m_pendingEvents.size() >= MaxPendingEventCount) {
        decreaseQuality(nowMs);
        return std::nullopt;
    }

    const qsizetype admittedCount = std::min<qsizetype>(layersCount, stream->m_data.recommendedLayersCount());
    // Takes the count down to what the sender has. At 3 for a sender of 2 layers, a decrease to 2
    // would take nothing away.
    stream->m_data.setRecommendedLayersCount(admittedCount);
    m_pendingEvents.push_back({senderKey, m_nextFrameEventId, nowMs});
    return Admission{m_nextFrameEventId++, admittedCount};
}

void SvcVideoQualityManager::onVideoFrameConfirmation(qint64 frameEventId, qint64 clientReceiveTimeMs,
                                                      qint64 nowMs)
{
    const auto pending = std::ranges::find(m_pendingEvents, frameEventId, &PendingEvent::m_frameEventId);
    if (pending == m_pendingEvents.end())
        return;
    const PendingEvent event = std::move(*pending);
    m_pendingEvents.erase(pending);

    // Comes first, so that the old average of a silent sender does not count as congestion below.
    removeExpiredStreams(nowMs);
    Stream* stream = findStream(event.m_senderKey);
    if (!stream)
        return;
    stream->m_data.updateStatistics(event.m_sendTimeMs, clientReceiveTimeMs);

    const auto isCongested = [](const Stream& any) {
        return any.m_data.frameIntervalDiffEMA() > MaxUncongestedIntervalDiff;
    };
    if (std::ranges::any_of(m_streams, isCongested))
        decreaseQuality(nowMs);
    else
        increaseQuality(nowMs);
}

SvcVideoQualityManager::Stream* SvcVideoQualityManager::findStream(const QByteArray& senderKey)
{
    const auto found = std::ranges::find(m_streams, senderKey, &Stream::m_senderKey);
    return found == m_streams.end() ? nullptr : &*found;
}

void SvcVideoQualityManager::removeExpiredStreams(qint64 nowMs)
{
    std::erase_if(m_streams,
                  [&](const Stream& stream) { return nowMs - stream.m_lastFrameMs > StreamLifetimeMs; });
}

// Here and below there is at least one stream.
void SvcVideoQualityManager::decreaseQuality(qint64 nowMs)
{
    // Noted even when it is too soon for a decrease, as it restarts the wait in increaseQuality.
    m_lastCongestionMs = nowMs;
    if (nowMs - m_lastDecreaseMs < DecreaseIntervalMs)
        return;
    if (changeLayersCount(std::ranges::max_element(m_streams, hasFewerLayers)->m_data, -1))
        m_lastDecreaseMs = nowMs;
}

void SvcVideoQualityManager::increaseQuality(qint64 nowMs)
{
    // After an increase at 0 and congestion at 15,000, the next increase comes at 35,000 at the
    // earliest.
    if (nowMs - std::max(m_lastIncreaseMs, m_lastCongestionMs) < IncreaseIntervalMs)
        return;
    if (changeLayersCount(std::ranges::min_element(m_streams, hasFewerLayers)->m_data, +1))
        m_lastIncreaseMs = nowMs;
}
