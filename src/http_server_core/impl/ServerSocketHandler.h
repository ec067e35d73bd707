// One connection of an HTTP server: it reads the head of a request, its body if that is wanted, has it
// answered, writes the answer, and only then reads the next. It owns the socket and the request's context,
// and deletes itself when the connection ends.
#pragma once

#include "common/GreenTimer.h"
#include "http_server_core/HttpServer.h"
#include "http_server_core/impl/HttpRequestStreamReader.h"
#include "http_server_core/impl/HttpResponseStreamWriter.h"

namespace http_server_core_impl {

class ServerSocketHandler : public QObject
{
public:
    ServerSocketHandler(HttpServer* server, QTcpSocket* socket, QObject* parent);
    ~ServerSocketHandler() override;

private:
    enum class State {
        Pausing,
        ReadingHead,
        Working,
        ReadingBody,
        Writing,
        Discarding, // what is left of an answered request
        Closing,
    };

    void onReadyRead();
    Progress feed(Progress (HttpRequestStreamReader::*read)());
    void readHead();
    void dispatch(std::unique_ptr<HttpRequest> request);
    void receiveBody();
    void readBody();
    void startResponse();
    void onBytesWritten();
    void onWriteProgress(Progress progress);
    void discardBody();
    void readNextRequestLater();
    void close();
    void end();
    void letGoOfSocket();

    HttpServer* const m_server;
    QTcpSocket* const m_socket;
    HttpRequestStreamReader m_reader;
    HttpResponseStreamWriter m_writer;
    std::unique_ptr<HttpRequestContext> m_context;
    State m_state = State::Pausing;
    bool m_hasHadTurn = false; // with a body of which more can be read
    GreenTimer m_timeout;      // runs whenever it is the client's turn
};

} // namespace http_server_core_impl
