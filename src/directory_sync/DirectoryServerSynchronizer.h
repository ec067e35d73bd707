// Keeps the users in step with the directory, if the options say so: at the start, when the options change,
// and whenever their interval has passed since the last time. It needs nothing but to exist.
#pragma once

#include "model/settings/DirectoryServerOptions.h"

#include <QHash>
#include <QTimer>

#include <memory>

class Engine;
class SynchronizationRun;

class DirectoryServerSynchronizer : public QObject
{
public:
    DirectoryServerSynchronizer(Engine* engine, const QString& caBundlePath, QObject* parent = nullptr);
    ~DirectoryServerSynchronizer() override;

private:
    void followOptions();
    void startRun();
    void scheduleNextRun();

    Engine* const m_engine;
    const QString m_caBundlePath;
    DirectoryServerOptions m_options;
    QTimer m_nextRunTimer;
    std::unique_ptr<SynchronizationRun> m_run;
    QHash<QString, QString> m_dnByFirstName; // of the last run
};
