#include "network/impl/MessageDecoder.h"

#include "common/LogBudget.h"
#include "diagnostics/BackgroundThread.h"
#include "diagnostics/ExecutionMonitor.h"
#include "serialization/DataFrame.h"

#include <QDebug>
#include <QPromise>

#include <bit>

using namespace client_server_protocol;

namespace {

constexpr int ThreadCount = 2;
constexpr qint64 ZlibBestRatio = 1032;

// About a millisecond of work.
constexpr qint64 MaxLightWeight = 256 * 1024;

} // namespace

MessageDecoder::MessageDecoder()
{
    m_threads.setObjectName("MessageDecoder");
    m_threads.setMaxThreadCount(ThreadCount);
}

qint64 MessageDecoder::weightOf(const DataFrame& frame)
{
    return std::clamp<qint64>(NetworkMessage::announcedSize(frame.data()), frame.data().size(),
                              NetworkMessage::MaxInflatedSize);
}

qint64 MessageDecoder::greatestWeightOf(const DataFrame& frame)
{
    return std::min<qint64>(frame.data().size() * ZlibBestRatio, NetworkMessage::MaxInflatedSize);
}

bool MessageDecoder::isHeavy(qint64 weight)
{
    return weight > MaxLightWeight;
}

MessageDecoder::Result MessageDecoder::decode(const DataFrame& frame, qint64 weight)
{
    Result message = NetworkMessage::createWithin(weight, frame.data());
    if (message && !*message)
        qCritical() << "Cannot create NetworkMessage from DataFrame.";
    return message;
}

QFuture<MessageDecoder::Result> MessageDecoder::decodeAside(const DataFrame& frame, qint64 weight,
                                                            Priority priority,
                                                            std::shared_ptr<LogBudget> logBudget)
{
    const auto promise = std::make_shared<QPromise<Result>>();
    promise->start();
    const auto work = [promise, frame, weight, logBudget] {
        stepBackOnThisThread();
        const LogBudget::Scope logScope(logBudget.get());
        Result message = nullptr;
        if (!promise->isCanceled())
            ExecutionMonitor::execute([&] { message = decode(frame, weight); });
        promise->addResult(std::move(message));
        promise->finish();
    };
    m_threads.start(work, priority - int(std::bit_width(quint64(weight))));
    return promise->future();
}
