#include "Figure.h"
#include "client_server_protocol/OutgoingMessage.h"
#include "client_server_protocol/messages/TextMessages.h"

using namespace client_server_protocol;

namespace {

// As a new message is announced: 200 characters, read by its author alone.
TextMessage buildMessage()
{
    static const QByteArray text =
        "Could everybody look at the draft of the quarterly report before Thursday? The figures for the "
        "north "
        "are still provisional, and we would like to send the final version to the board by Friday at seven.";
    TextMessage message;
    message.m_isNull = false;
    message.m_textMessageId = 123456;
    message.m_userId = 7;
    message.m_roomId = 42;
    message.m_text = QString::fromUtf8(text);
    message.m_createdUtcMillis = message.m_lastModifiedUtcMillis = 1'700'000'000'000;
    message.m_properties.m_textMessageReadTimestamps.insert(message.m_userId, message.m_createdUtcMillis);
    return message;
}

} // namespace

FIGURE(protocol, textMessageEvent)
{
    const auto throughBytes = [] {
        const TextMessageCreatedEvent event(buildMessage());
        keep(NetworkMessage::createFromByteArray(event.toByteArray(Compression::Forbidden)));
    };
    const auto copied = [] {
        const TextMessageCreatedEvent event(buildMessage());
        TextMessage copy = event.textMessage();
        copy.m_text.detach();
        copy.m_properties.m_textMessageReadTimestamps.insert(copy.m_userId, 0); // detaches them
        keep(std::make_unique<TextMessageCreatedEvent>(copy));
    };
    report("a new message's event written and read, beside a copy of its values",
           timeBoth(throughBytes, copied), atMost(3));
}

FIGURE(protocol, thousandReceivers)
{
    const TextMessageCreatedEvent event(buildMessage());
    const auto encodeFor = [&event](int receiverCount) {
        const OutgoingMessage outgoing = event;
        for (int i = 0; i < receiverCount; ++i)
            keep(outgoing.frame(Compression::Allowed).constData());
    };
    report("that event's compressed frame for 1,000 receivers, beside one",
           timeBoth([&] { encodeFor(1000); }, [&] { encodeFor(1); }), atMost(1.5));
}
