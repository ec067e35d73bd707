#include "client_server_protocol/OutgoingMessage.h"

#include "client_server_protocol/impl/ByteForm.h"
#include "serialization/ArgList.h"
#include "serialization/DataFrame.h"

#include <atomic>
#include <mutex>

namespace client_server_protocol {

namespace {

constexpr qsizetype MaxQuickSize = 32 * 1024;

// Made by the first thread that asks. For all others it is one load, where std::call_once is a library call.
class LazyFrame
{
public:
    bool isMade() const { return m_isMade.load(std::memory_order_acquire); }

    template<class Make>
    const QByteArray& get(const Make& make)
    {
        if (!isMade()) {
            const std::lock_guard lock(m_mutex);
            if (!m_isMade.load(std::memory_order_relaxed)) {
                m_bytes = make();
                m_isMade.store(true, std::memory_order_release);
            }
        }
        return m_bytes;
    }

private:
    std::atomic<bool> m_isMade = false;
    std::mutex m_mutex;
    QByteArray m_bytes;
};

} // namespace

struct OutgoingMessage::Shared
{
    const QByteArray& plainFrame()
    {
        return plain.get([this] {
            if (!original)
                return DataFrame(message->toByteArray(Compression::Forbidden)).toByteArray();
            ArgList firstItem;
            firstItem.appendInt64(number);
            return patchedDataFrame(original->plainFrame(), byte_form::CodeSize, firstItem.data());
        });
    }

    // Made from the plain frame, so that the fields are written once for both. A response goes to one client,
    // and is spared the frame that he does not need.
    const QByteArray& compressedFrame()
    {
        return compressed.get([this] {
            if (message->isResponse())
                return DataFrame(message->toByteArray(Compression::Allowed)).toByteArray();
            const auto payload =
                QByteArrayView(plainFrame()).sliced(DataFrame::HeaderSize + byte_form::CodeSize);
            return byte_form::isWorthCompressing(message->type(), payload)
                       ? DataFrame(byte_form::compressed(message->type(), payload)).toByteArray()
                       : plainFrame();
        });
    }

    std::shared_ptr<const NetworkMessage> message;
    std::shared_ptr<Shared> original; // of one that is renumbered
    qint64 number = 0;
    LazyFrame plain;
    LazyFrame compressed;
};

OutgoingMessage::OutgoingMessage(const NetworkMessage& message) : OutgoingMessage(message.clone()) {}

OutgoingMessage::OutgoingMessage(std::shared_ptr<const NetworkMessage> message)
    : m_shared(std::make_shared<Shared>())
{
    Q_ASSERT(message);
    m_shared->message = std::move(message);
}

OutgoingMessage OutgoingMessage::renumbered(qint64 number) const
{
    Q_ASSERT(!message().type().isCompressionWorthIt());
    OutgoingMessage copy(m_shared->message);
    copy.m_shared->original = m_shared;
    copy.m_shared->number = number;
    return copy;
}

const NetworkMessage& OutgoingMessage::message() const
{
    return *m_shared->message;
}

const QByteArray& OutgoingMessage::frame(Compression compression) const
{
    return compression == Compression::Allowed ? m_shared->compressedFrame() : m_shared->plainFrame();
}

// What is never compressed is a block of bytes, such as a video frame, and only copied.
bool OutgoingMessage::isSlowToEncode(Compression compression) const
{
    const LazyFrame& frame = compression == Compression::Allowed ? m_shared->compressed : m_shared->plain;
    return !frame.isMade() && message().type().isCompressionWorthIt() && message().roughSize() > MaxQuickSize;
}

} // namespace client_server_protocol
