#include "network/impl/MessageDecoder.h"

#include "common/LogBudget.h"
#include "diagnostics/ExecutionMonitor.h"
#include "serialization/DataFrame.h"

#include <QDebug>
#include <QPromise>
#include <QtEndian>

using namespace client_server_protocol;

namespace {

constexpr int ThreadCount = 2;
constexpr qint64 ZlibBestRatio = 1032;

// About ten milliseconds of work.
constexpr qint64 MaxLightWeight = 4 * 1024 * 1024;

} // namespace

MessageDecoder::MessageDecoder()
{
    m_threads.setObjectName("MessageDecoder");
    m_threads.setMaxThreadCount(ThreadCount);
}

qint64 MessageDecoder::weightOf(const DataFrame& frame)
{
    const QByteArray& bytes = frame.data();
    const bool isCompressed =
        bytes.size() >= qsizetype(sizeof(qint16))
        && qFromLittleEndian<qint16>(bytes.data()) == NetworkMessageType::CompressionMark;
    return isCompressed ? qMin(bytes.size() * ZlibBestRatio, NetworkMessage::MaxInflatedSize) : bytes.size();
}

bool MessageDecoder::isHeavy(const DataFrame& frame)
{
    return weightOf(frame) > MaxLightWeight;
}

MessageDecoder::Result MessageDecoder::decode(const DataFrame& frame)
{
    Result message = NetworkMessage::createFromByteArray(frame.data());
    if (!message)
        qCritical() << "Cannot create NetworkMessage from DataFrame.";
    return message;
}

QFuture<MessageDecoder::Result> MessageDecoder::decodeAside(const DataFrame& frame, Priority priority,
                                                            std::shared_ptr<LogBudget> logBudget)
{
    const auto promise = std::make_shared<QPromise<Result>>();
    promise->start();
    const auto work = [promise, frame, logBudget] {
        const LogBudget::Scope logScope(logBudget.get());
        Result message;
        if (!promise->isCanceled())
            ExecutionMonitor::execute([&] { message = decode(frame); });
        promise->addResult(std::move(message));
        promise->finish();
    };
    m_threads.start(work, priority);
    return promise->future();
}
