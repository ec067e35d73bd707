/*
 * Turns running CPU totals into shares per interval by keeping the previous reading inside the
 * fetch function.
 */
#include "diagnostics/CpuUseInfoMonitor.h"

#include "diagnostics/impl/CpuTicks.h"
#include "diagnostics/impl/Sampler.h"

#include <utility>

CpuUseInfoMonitor::CpuUseInfoMonitor(QObject* parent) : QObject(parent)
{
    const auto fetch = [previous = CpuTicks()]() mutable {
        const std::optional<CpuTicks> now = CpuTicks::fetch();
        // A failed reading gives a null sample and keeps the previous totals, so the next good one
        // covers the gap.
        return QVariant::fromValue(now ? now->useSince(std::exchange(previous, *now)) : CpuUseInfo());
    };
    m_sampler = Sampler::listen("CPU", fetch, this, [this](const QVariant& sample) {
        m_info = sample.value<CpuUseInfo>();
        emit changed();
    });
}
