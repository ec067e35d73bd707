#include "http_server_core/impl/ServerSocketHandler.h"

#include <QSslSocket>

#include <sys/socket.h>

namespace http_server_core_impl {

namespace {

// How far a socket reads ahead. A body is taken from it at once; requests that wait for their turn are not.
constexpr qint64 ReadBufferSize = 64 << 10;

} // namespace

ServerSocketHandler::ServerSocketHandler(HttpServer* server, QTcpSocket* socket, QObject* parent)
    : QObject(parent),
      m_server(server),
      m_socket(socket),
      m_reader(socket, server->m_limits, server->m_spoolMemory),
      m_writer(socket)
{
    socket->setParent(this);
    socket->setReadBufferSize(ReadBufferSize);
    connect(socket, &QTcpSocket::readyRead, this, &ServerSocketHandler::onReadyRead);
    connect(socket, &QTcpSocket::disconnected, this, &ServerSocketHandler::end);
    connect(&m_timeout, &GreenTimer::timeout, this, &ServerSocketHandler::end);

    auto* sslSocket = qobject_cast<QSslSocket*>(socket);
    if (sslSocket && sslSocket->isEncrypted())
        connect(sslSocket, &QSslSocket::encryptedBytesWritten, this, &ServerSocketHandler::onBytesWritten);
    else
        connect(socket, &QTcpSocket::bytesWritten, this, &ServerSocketHandler::onBytesWritten);

    if (socket->state() == QAbstractSocket::ConnectedState)
        readNextRequestLater();
    else
        end();
}

ServerSocketHandler::~ServerSocketHandler()
{
    // Work that dies with the context may still try to answer.
    m_state = State::Closing;
}

void ServerSocketHandler::onReadyRead()
{
    if (m_state == State::ReadingHead)
        readHead();
    else if (m_state == State::ReadingBody)
        readBody();
    else if (m_state == State::Writing || m_state == State::Discarding)
        discardBody();
}

// The reader gets more only when it needs more, so requests sent ahead wait in the network.
Progress ServerSocketHandler::feed(Progress (HttpRequestStreamReader::*read)())
{
    const Progress progress = (m_reader.*read)();
    if (progress != Progress::Incomplete || m_socket->bytesAvailable() == 0)
        return progress;
    m_reader.append(m_socket->read(m_socket->bytesAvailable()));
    return (m_reader.*read)();
}

void ServerSocketHandler::readHead()
{
    const HttpLimits& limits = m_server->m_limits;
    switch (feed(&HttpRequestStreamReader::readHead)) {
    case Progress::Incomplete:
        return m_timeout.start(m_reader.isBetweenRequests() ? limits.m_idleTimeoutMs
                                                            : limits.m_stallTimeoutMs);
    case Progress::Failed:
        qCritical() << "HttpRequestStreamReader error occurred.";
        return close();
    case Progress::Paused: // only a body takes more than one turn
    case Progress::Complete:
        m_state = State::Working;
        m_timeout.stop();
        dispatch(m_reader.takeRequest());
    }
}

void ServerSocketHandler::dispatch(std::unique_ptr<HttpRequest> request)
{
    m_context = m_server->createHttpRequestContext(std::move(request));
    HttpRequestContext* context = m_context.get();
    connect(context, &HttpRequestContext::bodyWanted, this, &ServerSocketHandler::receiveBody);
    connect(context, &HttpRequestContext::responseReady, this, &ServerSocketHandler::startResponse);
    connect(context, &HttpRequestContext::connectionReleased, this, &ServerSocketHandler::letGoOfSocket);

    const auto announce = [this, context] { emit m_server->httpRequest(context); };
    if (m_server->m_dispatch == HttpServer::Dispatch::AfterHeaders)
        return context->run(announce);
    context->receiveBody([context, announce] {
        if (context->request()->body()->isReadyRead())
            context->run(announce);
        else
            context->failUnlessAnswered();
    });
}

void ServerSocketHandler::receiveBody()
{
    if (m_state != State::Working)
        return;
    m_state = State::ReadingBody;
    readBody();
    if (m_state == State::ReadingBody && m_reader.takeExpectation())
        m_socket->write("HTTP/1.1 100 Continue\r\n\r\n");
}

void ServerSocketHandler::readBody()
{
    if (m_hasHadTurn)
        return;
    const Progress progress = feed(&HttpRequestStreamReader::readBody);
    if (progress == Progress::Incomplete)
        return m_timeout.start(m_server->m_limits.m_stallTimeoutMs);
    if (progress == Progress::Paused) {
        m_timeout.stop();
        m_hasHadTurn = true;
        const auto goOn = [this] {
            m_hasHadTurn = false;
            onReadyRead();
        };
        QMetaObject::invokeMethod(this, goOn, Qt::QueuedConnection);
        return;
    }

    HttpRequestBody* body = m_context->request()->body();
    if (progress == Progress::Failed && !body->hasFoundNoSpace()) {
        qCritical() << "HttpRequestStreamReader error occurred.";
        return close();
    }
    m_state = State::Working;
    m_timeout.stop();
    m_context->run([body] { emit body->readyRead(); });
}

void ServerSocketHandler::startResponse()
{
    if (m_state != State::Working && m_state != State::ReadingBody)
        return;
    m_state = State::Writing;
    const Progress progress =
        m_writer.start(*m_context->request(), *m_context->response(), m_reader.isEndOfRequestCertain());

    // Most responses leave right here, and are done with when this returns.
    if (progress == Progress::Incomplete)
        m_socket->flush();
    if (m_state == State::Writing)
        onWriteProgress(progress);
    if (m_state == State::Writing)
        discardBody();
}

void ServerSocketHandler::onBytesWritten()
{
    if (m_state == State::Writing)
        onWriteProgress(m_writer.writeMore());
}

void ServerSocketHandler::onWriteProgress(Progress progress)
{
    if (progress == Progress::Incomplete)
        return m_timeout.start(m_server->m_limits.m_unreadAnswerTimeoutMs);
    if (progress == Progress::Failed) {
        qCritical() << "HttpResponseStreamWriter error occured.";
        return close();
    }

    // A client may still be sending. If the connection ended with bytes of his unread, the network would take
    // the answer back from him.
    m_state = State::Discarding;
    if (!m_writer.keepsAlive() && !m_reader.isBodyOver())
        ::shutdown(int(m_socket->socketDescriptor()), SHUT_WR);
    discardBody();
}

void ServerSocketHandler::discardBody()
{
    if (!m_reader.isBodyOver() && feed(&HttpRequestStreamReader::discardBody) == Progress::Incomplete) {
        if (m_state == State::Discarding)
            m_timeout.start(m_server->m_limits.m_stallTimeoutMs);
    } else if (m_state == State::Discarding) {
        if (m_writer.keepsAlive())
            readNextRequestLater();
        else
            close();
    }
}

// Not at once: the application may still be in its `send`, and other connections have their turn first.
void ServerSocketHandler::readNextRequestLater()
{
    m_state = State::Pausing;
    const auto goOn = [this] {
        if (m_state != State::Pausing)
            return;
        m_context.reset();
        m_state = State::ReadingHead;
        readHead(); // no signal will tell of the bytes that have come already
    };
    QMetaObject::invokeMethod(this, goOn, Qt::QueuedConnection);
}

void ServerSocketHandler::close()
{
    m_state = State::Closing;
    m_timeout.start(m_server->m_limits.m_stallTimeoutMs);
    m_socket->disconnectFromHost();
}

// Nothing is deleted at once: this may be called from within the application's own `send`.
void ServerSocketHandler::end()
{
    m_state = State::Closing;
    deleteLater();
}

void ServerSocketHandler::letGoOfSocket()
{
    m_socket->disconnect(this);
    m_socket->setParent(nullptr);
    end();
}

} // namespace http_server_core_impl
