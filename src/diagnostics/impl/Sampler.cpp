#include "diagnostics/impl/Sampler.h"

#include "diagnostics/ExecutionMonitor.h"

#include <QElapsedTimer>
#include <QHash>

#include <algorithm>

namespace {

// A slow sample, such as the walk over a large tree, is followed by a pause of so many times its duration: an
// idle server must not keep a core and the disk busy with it.
constexpr int PauseFactor = 100;

QHash<QString, std::weak_ptr<Sampler>>& samplersBySubject()
{
    static QHash<QString, std::weak_ptr<Sampler>> samplers;
    return samplers;
}

} // namespace

std::shared_ptr<Sampler> Sampler::listen(const QString& subject, const Fetch& fetch, const QObject* listener,
                                         const std::function<void(const QVariant&)>& onSample, int pauseMs)
{
    std::shared_ptr<Sampler> sampler = samplersBySubject().value(subject).lock();
    if (!sampler) {
        sampler.reset(new Sampler(subject, fetch, pauseMs));
        samplersBySubject().insert(subject, sampler);
    }
    connect(sampler.get(), &Sampler::sampled, listener, onSample);
    sampler->start(LowestPriority); // does nothing if it runs already
    return sampler;
}

Sampler::Sampler(const QString& subject, const Fetch& fetch, int pauseMs)
    : m_subject(subject),
      m_fetch(fetch),
      m_pauseMs(pauseMs)
{
    setObjectName("Sampler of " + subject);
}

Sampler::~Sampler()
{
    samplersBySubject().remove(m_subject);
    requestInterruption();
    m_wakeUp.release();
    wait();
}

void Sampler::run()
{
    ExecutionMonitor::execute([this] { runMonitored(); });
}

void Sampler::runMonitored()
{
    while (!isInterruptionRequested()) {
        QElapsedTimer duration;
        duration.start();
        emit sampled(m_fetch());
        m_wakeUp.tryAcquire(1, std::max(m_pauseMs, PauseFactor * int(duration.elapsed())));
    }
}
