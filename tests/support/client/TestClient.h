// A client that speaks the binary protocol over a real TLS connection.
//
//     TestClient alice(port);
//     alice.handshake();
//     const CreatePublicRoomResponse created = alice.ask<CreatePublicRoomRequest>("Lobby");
//     EXPECT_EQ(bob.waitFor<NudgeEvent>().roomId(), created.createdRoomId());
//     EXPECT_THAT(carol.takeAll<NudgeEvent>(), IsEmpty());
//
// Whatever arrives waits in an inbox until it is taken. All waiting runs the event loop, so the server may
// live in the same thread. A wait that fails, since the connection is closed or the time is up, throws and
// so fails the test. Between waits a client costs nothing but its socket.
//
// Connect thousands in waves of a few hundred: one thread needs longer for all their handshakes than the
// server waits for any one of them.
#pragma once

#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Login.h"
#include "network/impl/FrameReader.h"
#include "support/client/ResponseTo.h"

#include <QSslSocket>

#include <deque>
#include <functional>

class TestClient
{
public:
    using NetworkMessage = client_server_protocol::NetworkMessage;
    using Compression = client_server_protocol::Compression;
    using Messages = std::deque<std::unique_ptr<NetworkMessage>>;

    static constexpr int ProtocolVersion = 21;

    // Begins to connect and returns; what is sent meanwhile goes out afterwards. Any certificate is accepted.
    explicit TestClient(quint16 port, const QString& host = "127.0.0.1");
    ~TestClient();

    [[nodiscard]] bool waitUntilConnected();
    [[nodiscard]] bool waitUntilClosed();
    bool isClosed() const { return m_socket.state() == QAbstractSocket::UnconnectedState; }

    // In good order, after what has been sent. For a client that vanishes there is socket().abort().
    void close() { m_socket.disconnectFromHost(); }

    void send(const NetworkMessage& message, Compression compression = Compression::Forbidden);
    void sendRaw(const QByteArray& bytes);
    static QByteArray frameOf(const NetworkMessage& message,
                              Compression compression = Compression::Forbidden);

    client_server_protocol::HandshakeResponse handshake(Compression compression = Compression::Allowed);

    // Sends the request and waits for the response with its id.
    template<class Request>
    ResponseTo<Request> ask(const Request& request)
    {
        send(request);
        return waitFor<ResponseTo<Request>>(
            [&](const auto& response) { return response.requestId() == request.requestId(); });
    }

    // The same from the request's fields, with a new id.
    template<class Request, class... Fields>
    ResponseTo<Request> ask(const Fields&... fields)
    {
        return ask(Request(Request::nextRequestId(), fields...));
    }

    // For a message that the server answers with a ServerErrorEvent: gives its text.
    QString askForServerError(const NetworkMessage& message);

    // Takes the first message of that class, and that the filter likes, waiting for it if need be.
    template<class Message>
    Message waitFor(const std::function<bool(const Message&)>& filter = {})
    {
        const std::unique_ptr<NetworkMessage> found =
            waitFor(Message::Type,
                    [&](const NetworkMessage& message) { return !filter || filter(*message.as<Message>()); });
        return *found->as<Message>();
    }

    // Takes all that the server has sent of that class so far, which is how to see that it has sent none.
    template<class Message>
    QList<Message> takeAll()
    {
        catchUp();
        QList<Message> taken;
        while (const auto message = take(Message::Type))
            taken.append(*message->template as<Message>());
        return taken;
    }

    // The same for all classes, in the order of arrival.
    Messages takeEverything();

    // A ping there and back, unless the connection is closed: what the server has sent before is here
    // afterwards.
    void catchUp();

    // What has arrived and has not been taken.
    const Messages& inbox() const { return m_inbox; }

    // For benchmarks: from now on messages go to the handler. Those for which it gives true skip the inbox.
    void setMessageHandler(std::function<bool(const NetworkMessage&)> handler)
    {
        m_handler = std::move(handler);
    }

    // A client that does not read: soon the server's writes back up.
    void stopReading();
    void resumeReading();

    // Of frames as they came, which tells whether they were compressed.
    qint64 bytesReceived() const { return m_bytesReceived; }

    QSslSocket& socket() { return m_socket; }

private:
    using Filter = std::function<bool(const NetworkMessage&)>;

    std::unique_ptr<NetworkMessage> waitFor(client_server_protocol::NetworkMessageType type,
                                            const Filter& filter);
    std::unique_ptr<NetworkMessage> take(client_server_protocol::NetworkMessageType type,
                                         const Filter& filter = {});
    std::unique_ptr<NetworkMessage> takeWhenThere(client_server_protocol::NetworkMessageType type,
                                                  const Filter& filter);
    void receive();

    QSslSocket m_socket;
    FrameReader m_reader;
    Messages m_inbox;
    Filter m_handler;
    qint64 m_bytesReceived = 0;
    bool m_isReading = true;
};
