#include "network/TcpConnection.h"

#include "common/RandomUtil.h"
#include "network/impl/TcpSocketWorker.h"

#include <QDebug>

using namespace client_server_protocol;

namespace {

constexpr int ConnectionIdSize = 16;

} // namespace

TcpConnection::TcpConnection(const QHostAddress& peerAddress, QObject* parent)
    : QObject(parent),
      m_connectionId(RandomUtil::randomByteArray(ConnectionIdSize)),
      m_peerAddress(peerAddress)
{
    qDebug() << "TcpConnection created";
}

TcpConnection::~TcpConnection()
{
    emit isAboutToBeDestroyed(this);
    m_socketWorker->closeAndDeleteLater();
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

void TcpConnection::sendToClient(const OutgoingMessage& message)
{
    Q_ASSERT(QThread::currentThread() == thread());
    m_socketWorker->sendToClient(message);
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
