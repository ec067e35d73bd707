// A TLS client that blocks, checks nothing and copies nothing, so that in a transfer of gigabytes it is never
// the slower side. Any failure ends the program. For one thread at a time.
#pragma once

#include "client_server_protocol/NetworkMessage.h"

#include <openssl/types.h>

class PlainClient
{
public:
    using NetworkMessage = client_server_protocol::NetworkMessage;

    explicit PlainClient(quint16 port);
    ~PlainClient();
    Q_DISABLE_COPY_MOVE(PlainClient)

    void write(const QByteArray& bytes);

    // Valid until the next read.
    const QByteArray& read(qsizetype size);

    void send(const NetworkMessage& message);

    // Passes over all frames up to one of that type, and gives its payload undecoded.
    const QByteArray& skipTo(client_server_protocol::NetworkMessageType type);

    template<class Message>
    Message waitFor()
    {
        return *NetworkMessage::createFromByteArray(skipTo(Message::Type))->template as<Message>();
    }

private:
    BIO* m_stream = nullptr;
    QByteArray m_buffer;
};
