#include "network/TcpConnection.h"

#include "common/CommitQueue.h"
#include "common/RandomUtil.h"
#include "network/TcpConnectionPool.h"
#include "network/impl/TcpSocketWorker.h"

#include <QDebug>

using namespace client_server_protocol;

namespace {

constexpr int ConnectionIdSize = 16;

} // namespace

TcpConnection::TcpConnection(const QHostAddress& peerAddress, TcpConnectionPool* pool)
    : QObject(pool),
      m_pool(pool),
      m_connectionId(RandomUtil::randomByteArray(ConnectionIdSize)),
      m_peerAddress(peerAddress)
{
    qDebug() << "TcpConnection created";
}

TcpConnection::~TcpConnection()
{
    emit isAboutToBeDestroyed(this);
    afterCommit([worker = m_socketWorker] { worker->closeAndDeleteLater(); });
    qDebug() << "TcpConnection destroyed";
}

void TcpConnection::setUserSessionId(const QByteArray& userSessionId)
{
    if (userSessionId.isEmpty()) {
        qCritical() << "The userSessionId is empty.";
    } else if (userSessionId == m_userSessionId) {
        qCritical() << "The userSessionId is already set to this value.";
    } else if (!m_userSessionId.isEmpty()) {
        qCritical() << "Attempt to change an already set m_userSessionId.";
    } else {
        m_userSessionId = userSessionId;
        m_socketWorker->onLoggedIn();
        emit userSessionIdSet(this);
    }
}

void TcpConnection::setAccount(const LongWorkScheduler::Account& account)
{
    m_socketWorker->lane()->setAccount(account);
}

void TcpConnection::clearUserSessionId()
{
    m_pool->forgetBinding(this);
    m_userSessionId.clear();
}

void TcpConnection::sendToClient(const OutgoingMessage& message, IfWritesLost ifLost)
{
    if (message.message().isResponse())
        m_socketWorker->lane()->countAnswer(message.message().roughSize());
    afterCommit([worker = m_socketWorker, message] { worker->sendToClient(message); }, ifLost);
}

// The worker outlives this task, even if the connection does not: what closes it stands further back in the
// same queue.
void TcpConnection::afterCommit(std::function<void()> handOver, IfWritesLost ifLost) const
{
    if (ifLost == IfWritesLost::Drop)
        m_pool->m_commitQueue->afterCommit(m_pool, std::move(handOver));
    else
        m_pool->m_commitQueue->inOrder(m_pool, std::move(handOver));
}

void TcpConnection::sendToClientWithDeletion(std::unique_ptr<NetworkMessage> message)
{
    if (message)
        sendToClient(OutgoingMessage(std::move(message)));
}

void TcpConnection::beginWorkAside()
{
    m_socketWorker->lane()->beginWorkAside();
}

void TcpConnection::endWorkAside()
{
    m_socketWorker->lane()->endWorkAside();
}

std::shared_ptr<void> TcpConnection::holdBackMessages()
{
    m_socketWorker->lane()->beginWorkAside(RequestLane::MaxWorkAside);
    const auto release = [connection = QPointer(this)](void*) {
        if (connection)
            connection->m_socketWorker->lane()->endWorkAside(RequestLane::MaxWorkAside);
    };
    return std::shared_ptr<void>(nullptr, release);
}
