// A selection of connections to be addressed together. It owns none of them.
#pragma once

#include "network/TcpConnection.h"

#include <QList>

class TcpConnectionList : public QList<TcpConnection*>
{
public:
    using QList::QList;

    // Both bounds are included. Null entries and repetitions are logged and left out.
    TcpConnectionList allByClientProtocolVersionRange(qint16 min, qint16 max) const;

    // To all that have made their handshake. The message is encoded once, however many they are.
    void sendToAll(const client_server_protocol::OutgoingMessage& message,
                   IfWritesLost ifLost = IfWritesLost::Send) const;

    // The same to every entry, handshake or not.
    void sendToEach(const client_server_protocol::OutgoingMessage& message,
                    IfWritesLost ifLost = IfWritesLost::Send) const;

    // To each entry the message at its index. One call wakes each worker thread once.
    void sendOneToEach(const QList<client_server_protocol::OutgoingMessage>& messages) const;

    void removeAllByUserSessionId(const QByteArray& userSessionId);
};
