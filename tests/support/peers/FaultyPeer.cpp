#include "support/peers/FaultyPeer.h"

#include <stdexcept>

FaultyPeer::FaultyPeer(Fault fault, const QByteArrayList& answers)
{
    if (!m_server.listen(QHostAddress::LocalHost))
        throw std::runtime_error("The faulty peer cannot listen");

    QObject::connect(&m_server, &QTcpServer::newConnection, [=, this] {
        ++m_acceptedCount;
        QTcpSocket* socket = m_server.nextPendingConnection();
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
    return int(std::ranges::count_if(m_server.findChildren<QTcpSocket*>(), [](const QTcpSocket* socket) {
        return socket->state() == QAbstractSocket::ConnectedState;
    }));
}
