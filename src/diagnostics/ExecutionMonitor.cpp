#include "diagnostics/ExecutionMonitor.h"

#include "diagnostics/StackWalker.h"
#include "diagnostics/impl/FatalSignals.h"

#include <QDebug>
#include <QThread>

#include <cstdlib>

#include <cxxabi.h>

// The runtime binds the reference to a forced unwinding to no object, which the sanitizer would report.
__attribute__((no_sanitize("null"))) int ExecutionMonitor::execute(const std::function<void()>& task)
{
    FatalSignals::guardCurrentThread();
    try {
        task();
        return 0;
    } catch (const std::exception& exception) {
        qCritical() << "std::exception: " << exception.what();
    } catch (const abi::__forced_unwind&) {
        // The thread is being cancelled; swallowing that would abort the process.
        qCritical() << "Forced unwinding exception from glib";
        throw;
    } catch (...) {
        qCritical() << "Unexpected exception";
    }
    return 1;
}

void ExecutionMonitor::setCrashReportCallbackFunction(const std::function<void(const QString&)>& callback)
{
    FatalSignals::setReportCallback(callback);
}

QString ExecutionMonitor::dumpStack(int start, int max)
{
    return StackWalker::dumpStack(start, max);
}

void ExecutionMonitor::simulateCrashInCurrentThread()
{
    // In the first page, which is never mapped, but not null: compilers and sanitizers would step in.
    const volatile quintptr unmappedAddress = alignof(qint64);
    qDebug() << *reinterpret_cast<const qint64*>(unmappedAddress);
    std::abort();
}

void ExecutionMonitor::simulateCrashInNewThread()
{
    QThread* thread = QThread::create([] { execute(simulateCrashInCurrentThread); }); // ends with the process
    thread->setObjectName("ExecutionMonitorCrashSimulatorWorkerThread");
    thread->start();
}
