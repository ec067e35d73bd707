#include "client_server_protocol/OutgoingMessage.h"

#include "client_server_protocol/impl/ByteForm.h"
#include "serialization/DataFrame.h"

#include <mutex>

namespace client_server_protocol {

struct OutgoingMessage::Shared
{
    const QByteArray& plainFrame()
    {
        std::call_once(plainOnce, [this] {
            plain = DataFrame(message->toByteArray(Compression::Forbidden)).toByteArray();
        });
        return plain;
    }

    // Made from the plain frame, so that the fields are written once for both.
    const QByteArray& compressedFrame()
    {
        std::call_once(compressedOnce, [this] {
            const auto payload =
                QByteArrayView(plainFrame()).sliced(DataFrame::HeaderSize + byte_form::CodeSize);
            compressed = byte_form::isWorthCompressing(message->type(), payload)
                             ? DataFrame(byte_form::compressed(message->type(), payload)).toByteArray()
                             : plain;
        });
        return compressed;
    }

    std::shared_ptr<const NetworkMessage> message;
    std::once_flag plainOnce;
    std::once_flag compressedOnce;
    QByteArray plain;
    QByteArray compressed;
};

OutgoingMessage::OutgoingMessage(const NetworkMessage& message) : OutgoingMessage(message.clone()) {}

OutgoingMessage::OutgoingMessage(std::shared_ptr<const NetworkMessage> message)
    : m_shared(std::make_shared<Shared>())
{
    Q_ASSERT(message);
    m_shared->message = std::move(message);
}

const NetworkMessage& OutgoingMessage::message() const
{
    return *m_shared->message;
}

const QByteArray& OutgoingMessage::frame(Compression compression) const
{
    return compression == Compression::Allowed ? m_shared->compressedFrame() : m_shared->plainFrame();
}

} // namespace client_server_protocol
