// A line to the server that carries only so many bytes a second towards its one client, such as a phone's
// with weak reception. It keeps next to nothing itself: what does not get through waits in the server.
//
//     SlowLine line(server.port(), /*bytesPerSecond=*/500'000);
//     TestClient phone(line.port());
//
// It carries while the event loop runs.
#pragma once

#include <QElapsedTimer>
#include <QTcpServer>
#include <QTimer>

class QTcpSocket;

class SlowLine
{
public:
    SlowLine(quint16 serverPort, qint64 bytesPerSecond);
    ~SlowLine();

    quint16 port() const { return m_listener.serverPort(); }

private:
    void connectToServer(quint16 port);
    void carryToServer();
    void carryToClient();

    const qint64 m_bytesPerSecond;
    int m_server = -1;
    QTcpServer m_listener;
    QTcpSocket* m_client = nullptr;
    QTimer m_clock;
    QElapsedTimer m_sinceLastTick;
};
