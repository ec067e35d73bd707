#include "support/client/TestClient.h"

#include "client_server_protocol/messages/Pings.h"
#include "network/NetworkUtil.h"
#include "support/AnyCertificate.h"
#include "support/Wait.h"

#include <stdexcept>

using namespace client_server_protocol;

namespace {

constexpr int MaxPrintedMessages = 20;
constexpr int MaxPrintedLength = 300;

} // namespace

TestClient::TestClient(quint16 port, const QString& host)
{
    [[maybe_unused]] static const qint64 openFileLimit = NetworkUtil::raiseOpenFileLimit();

    m_socket.setSslConfiguration(acceptingAnyCertificate());

    QObject::connect(&m_socket, &QSslSocket::connected,
                     [this] { m_socket.setSocketOption(QAbstractSocket::LowDelayOption, 1); });
    QObject::connect(&m_socket, &QSslSocket::readyRead, [this] { receive(); });
    m_socket.connectToHostEncrypted(host, port);
}

TestClient::~TestClient()
{
    m_isReading = false;
    m_socket.abort();
}

bool TestClient::waitUntilConnected()
{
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
    if (compression == Compression::Forbidden)
        types.remove(NetworkMessageType::CompressionMark);
    return ask<HandshakeRequest>(ProtocolVersion, HostPort(m_socket.peerName(), m_socket.peerPort()), types);
}

QString TestClient::askForServerError(const NetworkMessage& message)
{
    send(message);
    return waitFor<ServerErrorEvent>().explanation();
}

TestClient::Messages TestClient::takeEverything()
{
    catchUp();
    return std::exchange(m_inbox, {});
}

void TestClient::catchUp()
{
    const qint32 requestId = Request::nextRequestId();
    send(TcpPingRequest(requestId, 0, 0));
    const auto isAnswer = [&](const NetworkMessage& message) {
        return message.as<TcpPingResponse>()->requestId() == requestId;
    };
    if (!takeWhenThere(TcpPingResponse::Type, isAnswer) && !isClosed())
        qFatal("The server does not answer a ping.");
}

void TestClient::stopReading()
{
    m_isReading = false;
    m_socket.setReadBufferSize(1);
}

void TestClient::resumeReading()
{
    m_isReading = true;
    m_socket.setReadBufferSize(0);
    receive();
}

std::unique_ptr<NetworkMessage> TestClient::waitFor(NetworkMessageType type, const Filter& filter)
{
    if (std::unique_ptr<NetworkMessage> found = takeWhenThere(type, filter))
        return found;

    // The test fails by the exception, and a benchmark ends.
    QString text = QString("No %1 came before %2; messages in the inbox: %3")
                       .arg(type.name(), isClosed() ? "the connection closed" : "the time was up")
                       .arg(m_inbox.size());
    for (size_t i = m_inbox.size() - qMin<size_t>(m_inbox.size(), MaxPrintedMessages); i < m_inbox.size();
         ++i)
        text += "\n    " + m_inbox[i]->toString().left(MaxPrintedLength);
    throw std::runtime_error(text.toStdString());
}

std::unique_ptr<NetworkMessage> TestClient::takeWhenThere(NetworkMessageType type, const Filter& filter)
{
    std::unique_ptr<NetworkMessage> found;
    const auto isOver = [&] {
        found = take(type, filter);
        return found || isClosed();
    };
    return waitUntil(isOver) ? std::move(found) : nullptr;
}

std::unique_ptr<NetworkMessage> TestClient::take(NetworkMessageType type, const Filter& filter)
{
    const auto found = std::find_if(m_inbox.begin(), m_inbox.end(), [&](const auto& message) {
        return message->type() == type && (!filter || filter(*message));
    });
    if (found == m_inbox.end())
        return nullptr;
    std::unique_ptr<NetworkMessage> message = std::move(*found);
    m_inbox.erase(found);
    return message;
}

void TestClient::receive()
{
    if (!m_isReading)
        return;
    const QByteArray bytes = m_socket.readAll();
    m_bytesReceived += bytes.size();
    m_reader.append(bytes);
    for (DataFrame frame; !(frame = m_reader.takeFrame()).isNull();) {
        std::unique_ptr<NetworkMessage> message = NetworkMessage::createFromByteArray(frame.data());
        if (!message)
            qFatal("The server has sent a frame that holds no message.");
        if (!m_handler || !m_handler(*message))
            m_inbox.push_back(std::move(message));
    }
}
