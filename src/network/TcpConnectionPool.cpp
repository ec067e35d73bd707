#include "network/TcpConnectionPool.h"

#include "network/impl/ConnectionMemory.h"
#include "network/impl/MessageEncoder.h"
#include "network/impl/TcpSocketWorker.h"
#include "network/impl/TcpSocketWorkerThreadPool.h"

#include <QSslSocket>

TcpConnectionPool::TcpConnectionPool(CommitQueue* commitQueue, LongWorkScheduler* turns, QObject* parent)
    : QObject(parent),
      m_commitQueue(commitQueue),
      m_turns(turns),
      m_memory(std::make_unique<ConnectionMemory>()),
      m_decoder(std::make_unique<MessageDecoder>()),
      m_encoder(std::make_unique<MessageEncoder>(m_memory->m_answers)),
      m_threads(std::make_unique<TcpSocketWorkerThreadPool>("TcpSocketWorkerThread"))
{
}

TcpConnectionPool::~TcpConnectionPool()
{
    // Not left to QObject, which would delete them when their threads have gone.
    blockSignals(true);
    qDeleteAll(m_connectionsByConnectionId.values());

    // Their threads go one after another, and answers may be given back even later.
    m_memory->m_arrivingRequests.close();
    m_memory->m_requestsInWork.close();
    m_memory->m_longWrites.close();
}

void TcpConnectionPool::createConnection(QSslSocket* socket)
{
    auto* connection = new TcpConnection(socket->peerAddress(), this);
    connection->m_socketWorker =
        new TcpSocketWorker(socket, connection, m_threads->nextThread(), m_turns, m_decoder.get(),
                            m_encoder.get(), m_memory.get(), m_timeouts);
    m_connectionsByConnectionId.insert(connection->connectionId(), connection);

    connect(connection, &TcpConnection::networkMessage, this, &TcpConnectionPool::networkMessage);
    connect(connection, &TcpConnection::disconnectedFromHost, connection, &QObject::deleteLater);
    connect(connection, &TcpConnection::userSessionIdSet, this, &TcpConnectionPool::onUserSessionIdSet);
    connect(connection, &TcpConnection::isAboutToBeDestroyed, this,
            &TcpConnectionPool::onConnectionIsAboutToBeDestroyed);
    emit connectionCreated(connection);
}

void TcpConnectionPool::setStrangerMemoryLimit(qint64 byteCount)
{
    m_memory->m_strangers.setLimit(byteCount);
}

void TcpConnectionPool::setRequestMemoryLimit(qint64 byteCount)
{
    m_memory->m_arrivingRequests.setLimit(byteCount);
    m_memory->m_requestsInWork.setLimit(byteCount);
    m_memory->m_longWrites.setLimit(byteCount);
    m_memory->m_answers->setLimit(byteCount);
}

TcpConnection* TcpConnectionPool::findConnectionByConnectionId(const QByteArray& connectionId) const
{
    return m_connectionsByConnectionId.value(connectionId);
}

TcpConnectionList TcpConnectionPool::connectionsByUserSessionId(const QByteArray& userSessionId) const
{
    return m_connectionsByUserSessionId.value(userSessionId);
}

void TcpConnectionPool::onUserSessionIdSet(TcpConnection* connection)
{
    m_connectionsByUserSessionId[connection->userSessionId()].prepend(connection);
    emit userSessionIdSet(connection);
}

void TcpConnectionPool::onConnectionIsAboutToBeDestroyed(TcpConnection* connection)
{
    emit connectionIsAboutToBeDestroyed(connection);

    m_connectionsByConnectionId.remove(connection->connectionId());
    forgetBinding(connection);
    emit connectionDestroyed();
}

void TcpConnectionPool::forgetBinding(TcpConnection* connection)
{
    const auto ofSession = m_connectionsByUserSessionId.find(connection->userSessionId());
    if (ofSession != m_connectionsByUserSessionId.end()) {
        ofSession->removeOne(connection);
        if (ofSession->isEmpty())
            m_connectionsByUserSessionId.erase(ofSession);
    }
}
