#include "network/TcpConnectionList.h"

#include "network/impl/TcpSocketWorker.h"

#include <QDebug>
#include <QSet>

namespace {

bool isNullEntry(const TcpConnection* connection)
{
    if (!connection)
        qCritical() << "The nullptr encountered while a Connection* expected.";
    return !connection;
}

} // namespace

TcpConnectionList TcpConnectionList::allByClientProtocolVersionRange(qint16 min, qint16 max) const
{
    TcpConnectionList selected;
    selected.reserve(size());
    QSet<const TcpConnection*> taken;
    taken.reserve(size());
    for (TcpConnection* connection : *this) {
        if (isNullEntry(connection))
            continue;
        if (connection->clientProtocolVersion() < min || connection->clientProtocolVersion() > max)
            continue;
        if (taken.contains(connection)) {
            qCritical() << "Duplicate connection encountered. Ignored.";
            continue;
        }
        taken.insert(connection);
        selected.append(connection);
    }
    return selected;
}

void TcpConnectionList::sendToAll(const client_server_protocol::OutgoingMessage& message,
                                  IfWritesLost ifLost) const
{
    allByClientProtocolVersionRange(0, std::numeric_limits<qint16>::max()).sendToEach(message, ifLost);
}

void TcpConnectionList::sendToEach(const client_server_protocol::OutgoingMessage& message,
                                   IfWritesLost ifLost) const
{
    if (isEmpty())
        return;
    QList<TcpSocketWorker*> workers;
    workers.reserve(size());
    for (const TcpConnection* connection : *this)
        workers.append(connection->m_socketWorker);
    first()->afterCommit([workers, message] { TcpSocketWorker::sendToClients(workers, message); }, ifLost);
}

void TcpConnectionList::sendOneToEach(const QList<client_server_protocol::OutgoingMessage>& messages) const
{
    Q_ASSERT(messages.size() == size());
    if (isEmpty())
        return;
    QList<TcpSocketWorker::Delivery> deliveries;
    deliveries.reserve(size());
    for (qsizetype i = 0; i < size(); ++i)
        deliveries.append({at(i)->m_socketWorker, messages[i]});
    first()->afterCommit([deliveries] { TcpSocketWorker::deliver(deliveries); }, IfWritesLost::Send);
}

void TcpConnectionList::removeAllByUserSessionId(const QByteArray& userSessionId)
{
    removeIf([&](const TcpConnection* connection) {
        return isNullEntry(connection) || connection->userSessionId() == userSessionId;
    });
}
