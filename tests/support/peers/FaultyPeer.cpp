/*
 * Plays a list of answers to each connection, one per arrival of data, then keeps silent or
 * closes.
 */
#include "support/peers/FaultyPeer.h"

#include "support/Require.h"

FaultyPeer::FaultyPeer(Fault fault, const QByteArrayList& answers)
{
    require(m_server.listen(QHostAddress::LocalHost), "The faulty peer cannot listen.");

    QObject::connect(&m_server, &QTcpServer::newConnection, [=, this] {
        ++m_acceptedCount;
        QTcpSocket* socket = m_server.nextPendingConnection();
        // Each connection has its own copy of the list: with one answer, its second arrival meets
        // the fault.
        QObject::connect(socket, &QTcpSocket::readyRead, [=, unsent = answers]() mutable {
            socket->readAll();
            if (!unsent.isEmpty())
                socket->write(unsent.takeFirst());
            else if (fault == HangsUp)
                socket->close();
        });
    });
}

int FaultyPeer::openCount() const
{
    // Closed sockets remain children of the server, so the state decides.
    return int(std::ranges::count_if(m_server.findChildren<QTcpSocket*>(), [](const QTcpSocket* socket) {
        return socket->state() == QAbstractSocket::ConnectedState;
    }));
}
