// The UDP side of a client that has logged in.
//
//     UdpTestClient anns(port, login.userSessionId(), tcp.waitFor<UdpCryptKeyChangedEvent>().udpCryptKey());
//     anns.catchUp();                                 // now the server knows where she is
//     bobs.send(TransmitOpusFrameCommand(roomId, frame));
//     EXPECT_EQ(anns.waitFor<OpusFrameEvent>().audioFrame(), frame);
//
// All waiting runs the event loop. To see that nothing was relayed, let first the speaker catch up, then
// takeAll of the listener.
#pragma once

#include "network/udp/UdpDatagram.h"

#include <QUdpSocket>

#include <deque>

class UdpTestClient
{
public:
    using NetworkMessage = client_server_protocol::NetworkMessage;

    UdpTestClient(quint16 port, const QByteArray& userSessionId, const QByteArray& key,
                  const QHostAddress& server = QHostAddress::LocalHost);

    // What has arrived under the old key stays in the inbox.
    void setKey(const QByteArray& key);

    void send(const NetworkMessage& message) { sendRaw(datagramOf(message)); }
    void sendRaw(const QByteArray& datagram);
    QByteArray datagramOf(const NetworkMessage& message);
    QByteArray datagramOf(const QByteArray& messageBytes);

    // A ping there and back: the relay has then dealt with all that was sent before, and what it has sent to
    // this client is here. Ends the program if no answer comes.
    void catchUp();

    // Takes the first message of that class, waiting for it if need be. Null when the time is up.
    template<class Message>
    Message waitFor()
    {
        const std::unique_ptr<NetworkMessage> found = takeWhenThere(Message::Type);
        return found ? *found->as<Message>() : Message();
    }

    // Catches up, and takes all of that class.
    template<class Message>
    QList<Message> takeAll()
    {
        catchUp();
        QList<Message> taken;
        while (const auto message = take(Message::Type))
            taken.append(*message->template as<Message>());
        return taken;
    }

    // Of all that have arrived, readable or not. It sends nothing, and so moves no address.
    int datagramCount();

    // Where the last of them came from.
    const QHostAddress& lastSenderAddress() const { return m_lastSenderAddress; }

private:
    std::unique_ptr<NetworkMessage> takeWhenThere(client_server_protocol::NetworkMessageType type);
    std::unique_ptr<NetworkMessage> take(client_server_protocol::NetworkMessageType type);
    void receive();

    const QHostAddress m_server;
    const quint16 m_port;
    const QByteArray m_userSessionIdHash;
    DatagramCipher m_cipher;
    QUdpSocket m_socket;
    std::deque<std::unique_ptr<NetworkMessage>> m_inbox;
    int m_datagramCount = 0;
    QHostAddress m_lastSenderAddress;
};
