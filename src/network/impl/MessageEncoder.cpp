#include "network/impl/MessageEncoder.h"

#include "diagnostics/BackgroundThread.h"
#include "diagnostics/ExecutionMonitor.h"

#include <QPromise>

#include <bit>

using namespace client_server_protocol;

MessageEncoder::MessageEncoder(std::shared_ptr<WaitingFrame::Room> roomForAnswers)
    : m_roomForAnswers(std::move(roomForAnswers))
{
    m_threads.setObjectName("MessageEncoder");
}

QFuture<WaitingFrame> MessageEncoder::encodeAside(const OutgoingMessage& message, Compression compression)
{
    const auto promise = std::make_shared<QPromise<WaitingFrame>>();
    promise->start();
    const auto work = [promise, message, compression, room = m_roomForAnswers] {
        stepBackOnThisThread();
        const auto encode = [&] {
            const QByteArray& frame = message.frame(compression);
            promise->addResult(message.message().isResponse() ? WaitingFrame::ofAnswer(frame, room) : frame);
        };
        if (!promise->isCanceled())
            ExecutionMonitor::execute(encode);
        promise->finish();
    };

    // The smaller a message, the sooner its turn: a page of history does not wait behind a crowd's megabytes.
    const int priority = -int(std::bit_width(size_t(message.message().roughSize())));
    m_threads.start(work, priority);
    return promise->future();
}
