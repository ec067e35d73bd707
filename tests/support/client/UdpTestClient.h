// The UDP side of a client that has logged in.
//
//     UdpTestClient anns(port, login.userSessionId(), tcp.waitFor<UdpCryptKeyChangedEvent>().udpCryptKey());
//     anns.catchUp();                                 // now the server knows where she is
//     bobs.send(TransmitOpusFrameCommand(roomId, frame));
//     EXPECT_EQ(anns.waitFor<OpusFrameEvent>().audioFrame(), frame);
//
// To see that nothing was relayed, let first the speaker catch up, then takeAll of the listener.
#pragma once

#include "network/udp/UdpDatagram.h"
#include "support/client/MessageInbox.h"

#include <QUdpSocket>

class UdpTestClient : public MessageInbox
{
public:
    UdpTestClient(quint16 port, const QByteArray& userSessionId, const QByteArray& key,
                  const QHostAddress& server = QHostAddress::LocalHost);

    // What has arrived under the old key stays in the inbox.
    void setKey(const QByteArray& key);

    void send(const NetworkMessage& message) { sendRaw(datagramOf(message)); }
    void sendRaw(const QByteArray& datagram);
    QByteArray datagramOf(const NetworkMessage& message);
    QByteArray datagramOf(const QByteArray& messageBytes);

    // The relay has then also dealt with all that was sent before.
    void catchUp() override;

    // Of all that have arrived, readable or not. It sends nothing, and so moves no address.
    int datagramCount();

    // Where the last of them came from.
    const QHostAddress& lastSenderAddress() const { return m_lastSenderAddress; }

private:
    void receive();

    const QHostAddress m_server;
    const quint16 m_port;
    const QByteArray m_userSessionIdHash;
    DatagramCipher m_cipher;
    QUdpSocket m_socket;
    int m_datagramCount = 0;
    QHostAddress m_lastSenderAddress;
};
