// A thread that takes a sample again and again for as long as anybody listens. All who ask for the same
// subject share one. Listeners come and go on the main thread.
#pragma once

#include <QSemaphore>
#include <QThread>
#include <QVariant>

#include <functional>
#include <memory>

class Sampler : public QThread
{
    Q_OBJECT

public:
    // Runs on the sampler's thread. If it can take long it must heed that thread's isInterruptionRequested().
    using Fetch = std::function<QVariant()>;

    // Calls onSample on the listener's thread. Sampling ends when the last result of this call is dropped.
    [[nodiscard]] static std::shared_ptr<Sampler> listen(const QString& subject, const Fetch& fetch,
                                                         const QObject* listener,
                                                         const std::function<void(const QVariant&)>& onSample,
                                                         int pauseMs = 1000);
    ~Sampler() override;

signals:
    void sampled(const QVariant& sample);

private:
    Sampler(const QString& subject, const Fetch& fetch, int pauseMs);

    void run() override;
    void runMonitored();

    const QString m_subject;
    const Fetch m_fetch;
    const int m_pauseMs;
    QSemaphore m_wakeUp; // cuts the pause short at the end
};
