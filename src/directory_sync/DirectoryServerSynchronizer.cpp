#include "directory_sync/DirectoryServerSynchronizer.h"

#include "common/CommitQueue.h"
#include "directory_sync/impl/SynchronizationRun.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/settings/ServerPropertyWatcher.h"

namespace {

constexpr qint64 ShortestIntervalMs = 1000;
constexpr qint64 LongestIntervalMs = 24LL * 24 * 60 * 60 * 1000; // about what a timer can count

} // namespace

DirectoryServerSynchronizer::DirectoryServerSynchronizer(Engine* engine, const QString& caBundlePath,
                                                         QObject* parent)
    : QObject(parent),
      m_engine(engine),
      m_caBundlePath(caBundlePath)
{
    m_nextRunTimer.setSingleShot(true);
    connect(&m_nextRunTimer, &QTimer::timeout, this, &DirectoryServerSynchronizer::startRun);
    connect(new ServerPropertyWatcher(ServerPropertyType::DirectoryServerOptions, engine, this),
            &ServerPropertyWatcher::serverPropertyChanged, this, &DirectoryServerSynchronizer::followOptions);
    connect(engine->commitQueue(), &CommitQueue::writesLost, this,
            &DirectoryServerSynchronizer::followOptions, Qt::QueuedConnection);
    followOptions();
}

DirectoryServerSynchronizer::~DirectoryServerSynchronizer() = default;

void DirectoryServerSynchronizer::followOptions()
{
    const DirectoryServerOptions options = m_engine->serverPropertyEngine()->directoryServerOptions();
    if (options == m_options)
        return;

    m_options = options;
    m_run.reset();
    if (options.m_isDirectoryServerEnabled && options.m_isUserSyncEnabled)
        m_nextRunTimer.start(0);
    else
        m_nextRunTimer.stop();
}

void DirectoryServerSynchronizer::startRun()
{
    scheduleNextRun(); // stands if the database fails in the next line
    m_run = std::make_unique<SynchronizationRun>(m_engine, m_options, m_caBundlePath, m_dnByFirstName);
    m_nextRunTimer.stop();

    connect(m_run.get(), &SynchronizationRun::finished, this, [this] {
        m_dnByFirstName = m_run->dnByFirstName();

        // It is still inside its signal, and must not outlive this object.
        m_run->setParent(this);
        m_run.release()->deleteLater();
        scheduleNextRun();
    });
}

void DirectoryServerSynchronizer::scheduleNextRun()
{
    m_nextRunTimer.start(
        int(std::clamp(m_options.m_userSyncIntervalInMillis, ShortestIntervalMs, LongestIntervalMs)));
}
