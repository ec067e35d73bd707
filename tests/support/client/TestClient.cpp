/*
 * Runs one TLS connection that sends framed messages and collects what the server sends back. The
 * constructor ties the socket's signals to receive(), which cuts the bytes into frames, decodes
 * each one and offers it to the handler before it goes to the inbox. Requests such as the
 * handshake send a message and then wait on that inbox. Whether bytes are taken off the socket at
 * all hangs on m_isReading, which stopReading, resumeReading and the destructor switch.
 */
#include "support/client/TestClient.h"

#include "client_server_protocol/messages/Pings.h"
#include "network/NetworkUtil.h"
#include "support/AnyCertificate.h"
#include "support/Require.h"
#include "support/Wait.h"

using namespace client_server_protocol;

TestClient::TestClient(quint16 port, const QString& host)
{
    // A static local, so the limit is raised once per process, by the first client.
    [[maybe_unused]] static const qint64 openFileLimit = NetworkUtil::raiseOpenFileLimit();

    m_socket.setSslConfiguration(acceptingAnyCertificate());

    // The option is set on connecting, when there is a native socket to apply it to.
    QObject::connect(&m_socket, &QSslSocket::connected,
                     [this] { m_socket.setSocketOption(QAbstractSocket::LowDelayOption, 1); });
    QObject::connect(&m_socket, &QSslSocket::readyRead, [this] { receive(); });
    m_socket.connectToHostEncrypted(host, port);
}

TestClient::~TestClient()
{
    // Members are destroyed in reverse order, so the socket outlives the reader and the handler.
    // Clearing the flag and aborting here keeps receive() from using them too late.
    m_isReading = false;
    m_socket.abort();
}

bool TestClient::waitUntilConnected()
{
    // A connection that fails ends the wait early, and the second check turns that into false.
    return waitUntil([&] { return m_socket.isEncrypted() || isClosed(); }) && !isClosed();
}

bool TestClient::waitUntilClosed()
{
    return waitUntil([&] { return isClosed(); });
}

void TestClient::send(const NetworkMessage& message, Compression compression)
{
    sendRaw(frameOf(message, compression));
}

void TestClient::sendRaw(const QByteArray& bytes)
{
    // Once the connection is closed the bytes are dropped without an error.
    if (!isClosed())
        m_socket.write(bytes);
}

QByteArray TestClient::frameOf(const NetworkMessage& message, Compression compression)
{
    return DataFrame(message.toByteArray(compression)).toByteArray();
}

HandshakeResponse TestClient::handshake(Compression compression)
{
    FlatSet<qint16> types = NetworkMessageType::all();
    // Leaving this type out of the list is how the client declines compression.
    if (compression == Compression::Forbidden)
        types.remove(NetworkMessageType::CompressionMark);
    return ask<HandshakeRequest>(ProtocolVersion, HostPort(m_socket.peerName(), m_socket.peerPort()), types);
}

QString TestClient::askForServerError(const NetworkMessage& message)
{
    send(message);
    return waitFor<ServerErrorEvent>().explanation();
}

void TestClient::catchUp()
{
    // The fresh id keeps the answer to an earlier ping from being taken for this one.
    const qint32 requestId = Request::nextRequestId();
    send(TcpPingRequest(requestId, 0, 0));
    const auto isAnswer = [&](const NetworkMessage& message) {
        return message.as<TcpPingResponse>()->requestId() == requestId;
    };
    require(takeWhenThere(TcpPingResponse::Type, isAnswer) || isClosed(),
            "The server does not answer a ping.");
}

void TestClient::stopReading()
{
    m_isReading = false;
    // The flag alone would let Qt go on buffering. With a limit of one byte the data stays in the
    // system's buffers, which then fill up.
    m_socket.setReadBufferSize(1);
}

void TestClient::resumeReading()
{
    m_isReading = true;
    // Zero means no limit.
    m_socket.setReadBufferSize(0);
    // Bytes that are already buffered may bring no further readyRead, so they are fetched here.
    receive();
}

void TestClient::receive()
{
    if (!m_isReading)
        return;
    const QByteArray bytes = m_socket.readAll();
    m_bytesReceived += bytes.size();
    m_reader.append(bytes);
    // One read may hold several frames or just part of one. A null frame ends the loop, and the
    // next read goes on from there.
    for (DataFrame frame; !(frame = m_reader.takeFrame()).isNull();) {
        std::unique_ptr<NetworkMessage> message = NetworkMessage::createFromByteArray(frame.data());
        if (!message)
            qFatal("The server has sent a frame that holds no message.");
        if (!m_handler || !m_handler(*message))
            add(std::move(message));
    }
}
