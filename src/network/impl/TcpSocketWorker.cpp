#include "network/impl/TcpSocketWorker.h"

#include "common/DataSizeFormatter.h"
#include "common/LogBudget.h"
#include "common/TimeUtil.h"
#include "network/NetworkUtil.h"
#include "network/TcpConnectionPool.h"
#include "network/impl/TcpSocketWorkerThread.h"

#include <QSslSocket>

using namespace client_server_protocol;

namespace {

// On a machine that is merely busy a timer is never off by more.
constexpr qint64 MaxTimerErrorMs = 1000;

// What the system may hold unsent: half a second on a line of 4 Mbit/s. On a fast line it lasts for a
// millisecond or more, in which the worker can add to it.
constexpr int MaxUnsentBytes = 256 * 1024;

} // namespace

TcpSocketWorkerStats::TcpSocketWorkerStats(const QHostAddress& peerAddress) : m_peerAddress(peerAddress)
{
    m_uptime.start();
}

void TcpSocketWorkerStats::onDataReceived(qint64 size)
{
    m_bytesReceived += size;
    m_uptimeAtLastDataMs = m_uptime.elapsed();
}

QString TcpSocketWorkerStats::toStringForLog() const
{
    return QString("Peer: %1, Uptime: %2, Sent: %3, Received: %4")
        .arg(m_peerAddress.toString(), TimeUtil::formatUptime(m_uptime.elapsed()),
             DataSizeFormatter::format(m_bytesSent), DataSizeFormatter::format(m_bytesReceived));
}

TcpSocketWorker::TcpSocketWorker(QSslSocket* socket, TcpConnection* connection, TcpSocketWorkerThread* thread,
                                 LongWorkScheduler* turns, MessageDecoder* decoder, MessageEncoder* encoder,
                                 ConnectionMemory* memory, const TcpConnectionTimeouts& timeouts)
    : m_socket(socket),
      m_connection(connection),
      m_thread(thread),
      m_endingTimeoutMs(timeouts.endingMs),
      m_stats(socket->peerAddress()),
      m_logBudget(std::make_shared<LogBudget>(socket->peerAddress().toString())),
      m_lane(std::make_shared<RequestLane>(thread->mainMailbox(), turns,
                                           [this, connection = QPointer(connection)] {
                                               if (connection)
                                                   onLaneTakesBreak(connection);
                                           })),
      m_sender(socket, m_lane.get(), encoder, m_logBudget, /*standstillTimeoutMs=*/timeouts.pingMs, this),
      m_receiver(socket, connection, thread, m_lane.get(), &m_sender, decoder, memory, m_logBudget, this)
{
    m_socket->setParent(this);
    m_silenceTimer.setSingleShot(true);
    m_silenceTimer.setInterval(timeouts.pingMs);
    m_thread->adopt(this, [this] { init(); });
}

TcpSocketWorker::~TcpSocketWorker()
{
    m_socket->disconnect(this);
    delete m_socket;
    qDebug() << "Destroyed;" << m_stats.toStringForLog();
}

void TcpSocketWorker::sendToClient(const OutgoingMessage& message)
{
    m_thread->mailbox()->post([this, message] { write(message); });
}

void TcpSocketWorker::sendToClients(const QList<TcpSocketWorker*>& workers, const OutgoingMessage& message)
{
    QHash<TcpSocketWorkerThread*, QList<TcpSocketWorker*>> workersByThread;
    for (TcpSocketWorker* worker : workers)
        workersByThread[worker->m_thread].append(worker);

    for (auto group = workersByThread.cbegin(); group != workersByThread.cend(); ++group) {
        group.key()->mailbox()->post([receivers = group.value(), message] {
            for (TcpSocketWorker* worker : receivers)
                worker->write(message);
        });
    }
}

void TcpSocketWorker::deliver(const QList<Delivery>& deliveries)
{
    QHash<TcpSocketWorkerThread*, QList<Delivery>> deliveriesByThread;
    for (const Delivery& delivery : deliveries)
        deliveriesByThread[delivery.first->m_thread].append(delivery);

    for (auto group = deliveriesByThread.cbegin(); group != deliveriesByThread.cend(); ++group) {
        group.key()->mailbox()->post([ofThread = group.value()] {
            for (const auto& [worker, message] : ofThread)
                worker->write(message);
        });
    }
}

void TcpSocketWorker::onLoggedIn()
{
    m_thread->mailbox()->post([this] { m_receiver.onLoggedIn(); });
}

void TcpSocketWorker::closeAndDeleteLater()
{
    m_thread->mailbox()->post([this] {
        m_isClosing = true;
        whenEndingTimeIsUp([this] { deleteLater(); });
        scheduleTurn();
    });
}

void TcpSocketWorker::init()
{
    m_socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    m_socket->setReadBufferSize(MessageReceiver::ReadBufferSize);
    NetworkUtil::limitUnsentBytes(*m_socket, MaxUnsentBytes);
    connect(m_socket, &QSslSocket::readyRead, this, &TcpSocketWorker::scheduleTurn);
    connect(m_socket, &QSslSocket::disconnected, this, &TcpSocketWorker::onSocketDisconnectedFromHost);
    connect(m_socket, &QSslSocket::encryptedBytesWritten, this, [this] {
        if (m_sender.hasUnwrittenFrames())
            scheduleTurn();
    });
    connect(&m_sender, &MessageSender::turnNeeded, this, &TcpSocketWorker::scheduleTurn);
    connect(&m_sender, &MessageSender::clientGivenUp, this, &TcpSocketWorker::cutOff);
    connect(&m_receiver, &MessageReceiver::turnNeeded, this, &TcpSocketWorker::scheduleTurn);
    connect(&m_receiver, &MessageReceiver::received, this, &TcpSocketWorker::onReceived);
    connect(&m_receiver, &MessageReceiver::clientGivenUp, this, &TcpSocketWorker::cutOff);
    connect(&m_silenceTimer, &GreenTimer::timeout, this, &TcpSocketWorker::onSilence);
    m_silenceTimer.start();

    // The socket may have received bytes, or lost its client, before these connections were made.
    scheduleTurn();
    if (!isConnected())
        onSocketDisconnectedFromHost();
}

void TcpSocketWorker::scheduleTurn()
{
    if (std::exchange(m_isTurnScheduled, true))
        return;
    m_thread->mailbox()->postFollowUp([worker = QPointer(this)] {
        if (worker)
            worker->takeTurn();
    });
}

void TcpSocketWorker::takeTurn()
{
    m_isTurnScheduled = false;
    const LogBudget::Scope logScope(m_logBudget.get());
    m_stats.onDataSent(m_sender.takeTurn());
    if (m_isClosing)
        goOnClosing();
    else
        m_receiver.takeTurn();
    m_receiver.giveUpOnGreedyStranger();
}

void TcpSocketWorker::write(const OutgoingMessage& message)
{
    m_sender.append(message);
    scheduleTurn();
}

// Runs on the main thread. The end of the break has to come behind the answers so far, and these may be
// waiting for a commit.
void TcpSocketWorker::onLaneTakesBreak(const TcpConnection* connection)
{
    connection->afterCommit([this] {
        m_thread->mailbox()->post([this] {
            m_sender.appendEndOfBreak();
            scheduleTurn();
        });
    });
}

bool TcpSocketWorker::isConnected() const
{
    return m_socket->state() == QAbstractSocket::ConnectedState;
}

void TcpSocketWorker::goOnClosing()
{
    // Closing with unread input resets the connection, which can destroy the last answer on its way.
    if (const qint64 unread = m_socket->bytesAvailable())
        m_socket->skip(unread);

    if (isConnected() && m_sender.isEmpty())
        m_socket->disconnectFromHost();
    if (m_socket->state() == QAbstractSocket::UnconnectedState)
        deleteLater();
}

// What the client has sent before is still read, for a few seconds at most. Then its connection ends.
void TcpSocketWorker::onSocketDisconnectedFromHost()
{
    m_lane->postAtOnce([connection = m_connection] {
        if (connection)
            connection->m_hasClientLeft = true;
    });
    qDebug() << "Disconnected From Host; peer:" << m_stats.peerAddress();
    whenEndingTimeIsUp([this] { cutOff(); });
    scheduleTurn();
}

void TcpSocketWorker::onReceived(qint64 size)
{
    m_stats.onDataReceived(size);
    m_hasSecondChance = false;
    if (isConnected())
        m_silenceTimer.start();
}

void TcpSocketWorker::onSilence()
{
    // The client is not to blame if the server does not read. Nor if the machine has slept: then the timer is
    // late, and runs before the bytes that have come meanwhile are read. So he gets the same time once more.
    const qint64 silenceMs = m_stats.millisSinceDataReceived();
    const bool isOnTime = qAbs(silenceMs - m_silenceTimer.interval()) < MaxTimerErrorMs;
    if (m_receiver.isPaused() || (!isOnTime && !std::exchange(m_hasSecondChance, true)))
        return m_silenceTimer.start();

    qDebug() << "Ping timeout; timeout:" << silenceMs << ", peer:" << m_stats.peerAddress();
    cutOff();
}

void TcpSocketWorker::whenEndingTimeIsUp(const std::function<void()>& giveUp)
{
    m_silenceTimer.stop();
    auto* timer = new GreenTimer(this);
    timer->setSingleShot(true);
    connect(timer, &GreenTimer::timeout, this, giveUp);
    timer->start(m_endingTimeoutMs);
}

void TcpSocketWorker::cutOff()
{
    m_socket->abort();
    m_receiver.reportDisconnect();
}
