// The receiving half of a client in a test. Whatever arrives waits in an inbox until it is taken.
//
// All waiting runs the event loop, so the server may live in the same thread. A wait that fails, since the
// connection is closed or the time is up, ends the test.
#pragma once

#include "client_server_protocol/NetworkMessage.h"

#include <deque>
#include <functional>

class MessageInbox
{
public:
    using NetworkMessage = client_server_protocol::NetworkMessage;
    using Messages = std::deque<std::unique_ptr<NetworkMessage>>;

    virtual ~MessageInbox() = default;

    // Takes the first message of that class, and that the filter likes, waiting for it if need be.
    template<class Message>
    Message waitFor(const std::function<bool(const Message&)>& filter = {})
    {
        const std::unique_ptr<NetworkMessage> found =
            waitFor(Message::Type,
                    [&](const NetworkMessage& message) { return !filter || filter(*message.as<Message>()); });
        return *found->as<Message>();
    }

    // Takes all that the server has sent of that class so far, which is how to see that it has sent none.
    template<class Message>
    QList<Message> takeAll()
    {
        catchUp();
        QList<Message> taken;
        while (const auto message = take(Message::Type))
            taken.append(*message->template as<Message>());
        return taken;
    }

    // The same for all classes, in the order of arrival.
    Messages takeEverything();

    // A ping there and back: what the server has sent before is here afterwards.
    virtual void catchUp() = 0;

    // What has arrived and has not been taken.
    const Messages& inbox() const { return m_inbox; }

protected:
    using Filter = std::function<bool(const NetworkMessage&)>;

    // Whether nothing more can come.
    virtual bool isClosed() const { return false; }

    void add(std::unique_ptr<NetworkMessage> message) { m_inbox.push_back(std::move(message)); }

    // Both give null if there is none; the second waits first.
    std::unique_ptr<NetworkMessage> take(client_server_protocol::NetworkMessageType type,
                                         const Filter& filter = {});
    std::unique_ptr<NetworkMessage> takeWhenThere(client_server_protocol::NetworkMessageType type,
                                                  const Filter& filter);

private:
    std::unique_ptr<NetworkMessage> waitFor(client_server_protocol::NetworkMessageType type,
                                            const Filter& filter);

    Messages m_inbox;
};
