#include "http_server_core/impl/ServerSocketHandler.h"

#include <QSslSocket>

namespace http_server_core_impl {

namespace {

// How far a socket reads ahead. A body is taken from it at once; requests that wait for their turn are not.
constexpr qint64 ReadBufferSize = 64 << 10;

} // namespace

ServerSocketHandler::ServerSocketHandler(HttpServer* server, QTcpSocket* socket, QObject* parent)
    : QObject(parent),
      m_server(server),
      m_socket(socket),
      m_reader(socket, server->m_limits, &server->m_bodyMemory),
      m_writer(socket)
{
    socket->setParent(this);
    socket->setReadBufferSize(ReadBufferSize);
    connect(socket, &QTcpSocket::readyRead, this, &ServerSocketHandler::readRequest);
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

void ServerSocketHandler::readRequest()
{
    if (m_state != State::Reading)
        return;

    // The reader gets more only when it needs more, so requests sent ahead wait in the network.
    Progress progress = m_reader.hasUnreadBytes() ? m_reader.read() : Progress::Incomplete;
    if (progress == Progress::Incomplete && m_socket->bytesAvailable() > 0) {
        m_reader.append(m_socket->read(m_socket->bytesAvailable()));
        progress = m_reader.read();
    }
    if (progress == Progress::Failed) {
        qCritical() << "HttpRequestStreamReader error occurred.";
        return close();
    }

    const HttpLimits& limits = m_server->m_limits;
    if (progress == Progress::Incomplete) {
        m_timeout.start(m_reader.isBetweenRequests() ? limits.m_idleTimeoutMs : limits.m_stallTimeoutMs);
        if (m_server->m_dispatch == HttpServer::Dispatch::AfterHeaders && m_reader.isReadingBody()
            && !m_context)
            dispatch(m_reader.takeRequest());
        return;
    }

    m_state = State::Working;
    m_timeout.stop();
    if (m_context)
        m_context->run([this] { emit m_context->request()->body()->readyRead(); });
    else
        dispatch(m_reader.takeRequest());
}

void ServerSocketHandler::dispatch(std::unique_ptr<HttpRequest> request)
{
    m_context = m_server->createHttpRequestContext(std::move(request));
    connect(m_context.get(), &HttpRequestContext::responseReady, this, &ServerSocketHandler::startResponse);
    connect(m_context.get(), &HttpRequestContext::connectionReleased, this,
            &ServerSocketHandler::letGoOfSocket);
    m_context->run([this] { emit m_server->httpRequest(m_context.get()); });
}

void ServerSocketHandler::startResponse()
{
    if (m_state != State::Reading && m_state != State::Working)
        return;
    m_state = State::Writing;
    const Progress progress =
        m_writer.start(*m_context->request(), *m_context->response(), m_reader.isEndOfRequestCertain());

    // Most responses leave right here, and are done with when this returns.
    if (progress == Progress::Incomplete)
        m_socket->flush();
    if (m_state == State::Writing)
        onWriteProgress(progress);
}

void ServerSocketHandler::onBytesWritten()
{
    if (m_state == State::Writing)
        onWriteProgress(m_writer.writeMore());
}

void ServerSocketHandler::onWriteProgress(Progress progress)
{
    if (progress == Progress::Incomplete)
        return m_timeout.start(m_server->m_limits.m_stallTimeoutMs);
    if (progress == Progress::Failed)
        qCritical() << "HttpResponseStreamWriter error occured.";
    if (progress == Progress::Failed || !m_writer.keepsAlive())
        return close();

    readNextRequestLater();
}

// Not at once: the application may still be in its `send`, and other connections have their turn first.
void ServerSocketHandler::readNextRequestLater()
{
    m_state = State::Pausing;
    const auto goOn = [this] {
        if (m_state != State::Pausing)
            return;
        m_context.reset();
        m_state = State::Reading;
        readRequest(); // no signal will tell of the bytes that have come already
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
