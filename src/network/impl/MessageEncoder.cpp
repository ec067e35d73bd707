#include "network/impl/MessageEncoder.h"

#include "diagnostics/BackgroundThread.h"
#include "diagnostics/ExecutionMonitor.h"

#include <QPromise>

#include <bit>

using namespace client_server_protocol;

MessageEncoder::MessageEncoder()
{
    m_threads.setObjectName("MessageEncoder");
}

QFuture<void> MessageEncoder::encodeAside(const OutgoingMessage& message, Compression compression)
{
    const auto promise = std::make_shared<QPromise<void>>();
    promise->start();
    const auto work = [promise, message, compression] {
        stepBackOnThisThread();
        if (!promise->isCanceled())
            ExecutionMonitor::execute([&] { message.frame(compression); });
        promise->finish();
    };

    // The smaller a message, the sooner its turn: a page of history does not wait behind a crowd's megabytes.
    const int priority = -int(std::bit_width(size_t(message.message().roughSize())));
    m_threads.start(work, priority);
    return promise->future();
}
