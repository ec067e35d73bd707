#include "diagnostics/DiskUseInfoMonitor.h"

#include "diagnostics/impl/Sampler.h"

DiskUseInfoMonitor::DiskUseInfoMonitor(const QString& path, QObject* parent) : QObject(parent)
{
    const auto fetch = [path] { return QVariant::fromValue(DiskUseInfo::fetch(path)); };
    m_sampler = Sampler::listen("disk " + path, fetch, this, [this](const QVariant& sample) {
        m_info = sample.value<DiskUseInfo>();
        emit changed();
    });
}
