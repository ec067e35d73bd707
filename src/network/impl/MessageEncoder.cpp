#include "network/impl/MessageEncoder.h"

#include "diagnostics/BackgroundThread.h"
#include "diagnostics/ExecutionMonitor.h"
#include "serialization/DataFrame.h"

#include <QPromise>

#include <bit>

using namespace client_server_protocol;

// Each message counts once, though it takes three times its size while it is made and compressed.
constexpr qint64 MaxSizeAtWork = 96 * 1024 * 1024;

MessageEncoder::MessageEncoder(std::shared_ptr<WaitingFrame::Room> roomForAnswers)
    : m_roomForAnswers(std::move(roomForAnswers)),
      m_memory(MaxSizeAtWork)
{
    m_threads.setObjectName("MessageEncoder");
}

MessageEncoder::~MessageEncoder()
{
    m_memory.close();
}

bool MessageEncoder::isSlowToEncode(const OutgoingMessage& message, Compression compression) const
{
    if (message.isSlowToEncode(compression))
        return true;
    return message.message().isResponse() && !m_roomForAnswers->has(DataFrame::MaxPayloadSize)
           && message.message().roughSize() > WaitingFrame::SmallAnswerSize;
}

WaitingFrame MessageEncoder::encode(const OutgoingMessage& message, Compression compression) const
{
    const QByteArray& frame = message.frame(compression);
    return message.message().isResponse() ? WaitingFrame::ofAnswer(frame, m_roomForAnswers) : frame;
}

QFuture<WaitingFrame> MessageEncoder::encodeAside(const OutgoingMessage& message, Compression compression)
{
    const auto promise = std::make_shared<QPromise<WaitingFrame>>();
    promise->start();
    const auto work = [this, promise, message, compression] {
        stepBackOnThisThread();
        if (!promise->isCanceled())
            ExecutionMonitor::execute([&] { promise->addResult(encode(message, compression)); });
        promise->finish();
    };

    // The smaller a message, the sooner its turn: a page of history does not wait behind a crowd's megabytes.
    const qsizetype size = message.message().roughSize();
    const int priority = -int(std::bit_width(size_t(size)));
    m_memory.askForRoom(size, [this, work, priority](const RequestMemory::Room& room) {
        m_threads.start([work, room] { work(); }, priority);
    });
    return promise->future();
}
