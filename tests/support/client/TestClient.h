// A client that speaks the binary protocol over a real TLS connection.
//
//     TestClient alice(port);
//     alice.handshake();
//     const CreatePublicRoomResponse created = alice.ask<CreatePublicRoomRequest>("Lobby");
//     EXPECT_EQ(bob.waitFor<NudgeEvent>().roomId(), created.createdRoomId());
//     EXPECT_THAT(carol.takeAll<NudgeEvent>(), IsEmpty());
//
// Between waits a client costs nothing but its socket. Connect thousands in waves of a few hundred: one
// thread needs longer for all their handshakes than the server waits for any one of them.
#pragma once

#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Login.h"
#include "network/impl/FrameReader.h"
#include "support/client/MessageInbox.h"
#include "support/client/ResponseTo.h"

#include <QSslSocket>

class TestClient : public MessageInbox
{
public:
    using Compression = client_server_protocol::Compression;

    static constexpr int ProtocolVersion = 21;

    // Begins to connect and returns; what is sent meanwhile goes out afterwards. Any certificate is accepted.
    explicit TestClient(quint16 port, const QString& host = "127.0.0.1");
    ~TestClient() override;

    [[nodiscard]] bool waitUntilConnected();
    [[nodiscard]] bool waitUntilClosed();
    bool isClosed() const override { return m_socket.state() == QAbstractSocket::UnconnectedState; }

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

    // Does nothing once the connection is closed.
    void catchUp() override;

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
    void receive();

    QSslSocket m_socket;
    FrameReader m_reader;
    Filter m_handler;
    qint64 m_bytesReceived = 0;
    bool m_isReading = true;
};
