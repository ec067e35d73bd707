// Work for a thread pool, under the execution monitor, and the way back to the caller's thread.
//
//     runOnPool(this, [bytes] { return Sha1::hash(bytes); },
//               [this](const std::optional<QByteArray>& digest) { ... });
#pragma once

#include "diagnostics/BackgroundThread.h"
#include "diagnostics/ExecutionMonitor.h"

#include <QFutureWatcher>
#include <QPromise>
#include <QThreadPool>

#include <memory>
#include <optional>

// The work is run and destroyed on another thread: it may touch nothing but the values that it has captured.
// `then` never leaves this thread, which is the owner's. On a later turn it gets what the work has returned,
// or nothing if that has thrown. If the owner goes first, `then` is destroyed with it, uncalled.
template<class Work, class Then>
void runOnPool(QObject* owner, Work work, Then then, QThreadPool* pool = QThreadPool::globalInstance())
{
    const auto result = std::make_shared<std::optional<std::invoke_result_t<Work>>>();
    const auto promise = std::make_shared<QPromise<void>>();
    promise->start();

    auto* watcher = new QFutureWatcher<void>(owner);
    QObject::connect(watcher, &QFutureWatcherBase::finished, [watcher, result, then = std::move(then)] {
        watcher->deleteLater();
        then(*result);
    });
    watcher->setFuture(promise->future());

    pool->start([promise, result, work = std::move(work)] {
        stepBackOnThisThread();
        ExecutionMonitor::execute([&] { result->emplace(work()); });
        promise->finish();
    });
}
