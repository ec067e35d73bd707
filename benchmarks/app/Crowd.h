// Many TLS clients that cost the machine much less than they cost the server: plain OpenSSL on a few threads,
// and no message is decoded unless somebody asks for it.
//
//     Crowd crowd(port, 50);
//     crowd.run([](Crowd::Client& client) { client.send(TcpPingRequest(1, 0, 0)); },
//               [](Crowd::Client&, const Crowd::Arrival& arrival) { return arrival.is<TcpPingResponse>(); });
#pragma once

#include "client_server_protocol/NetworkMessage.h"
#include "network/impl/FrameReader.h"

#include <openssl/types.h>

#include <deque>
#include <functional>

class Crowd
{
public:
    using NetworkMessage = client_server_protocol::NetworkMessage;

    struct Arrival
    {
        template<class Message>
        bool is() const
        {
            return code() == Message::Type;
        }

        template<class Message>
        Message as() const
        {
            return *NetworkMessage::createFromByteArray(m_frame.data())->as<Message>();
        }

        int code() const;

        DataFrame m_frame;
    };

    class Client
    {
    public:
        explicit Client(int index) : m_index(index) {}
        ~Client();
        Q_DISABLE_COPY_MOVE(Client)

        int index() const { return m_index; }
        void send(const NetworkMessage& message);
        void sendFrame(const QByteArray& frame);

    private:
        friend class Crowd;

        void connect(quint16 port, SSL_CTX* context, int poller);
        void flush();
        QByteArray receive();
        void requireRetry(int result) const;

        const int m_index;
        SSL* m_ssl = nullptr;
        QByteArray m_unsent;
        FrameReader m_reader;
        bool m_isDone = false;
    };

    // Both are called on the client's own thread. The second says whether the client is done.
    using Start = std::function<void(Client&)>;
    using Handle = std::function<bool(Client&, const Arrival&)>;

    // They connect in their first run, all at once.
    Crowd(quint16 port, int clientCount);
    ~Crowd();

    size_t size() const { return m_clients.size(); }

    // Gives the seconds until the last client was done. Meanwhile the caller's event loop runs, which takes
    // the server's log off its hands. A client that loses its connection ends the program.
    double run(const Start& start, const Handle& handle);

    // The same for other protocols than that of the frames: it is called with whatever bytes have come.
    using HandleBytes = std::function<bool(Client&, const QByteArray&)>;
    double runOnBytes(const Start& start, const HandleBytes& handle);

private:
    void serve(size_t threadIndex, const Start& start, const HandleBytes& handle);

    const quint16 m_port;
    SSL_CTX* const m_context;
    std::vector<int> m_pollers; // one for each thread
    std::deque<Client> m_clients;
};
