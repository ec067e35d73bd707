// Requests to one push service, over a connection that is kept.
//
// APNs takes a single request on a new connection, and refuses the others until it has answered that one. So
// one goes first, and after each pause too, lest many are lost on a connection that is dead:
//
//     while (!waiting.empty() && client.hasRoom())
//         client.send(takeFirst(&waiting), receiver);     // and again after each answer, and when roomMade
#pragma once

#include "push_notification_sender/impl/Http2Connection.h"

class Http2Client : public QObject
{
    Q_OBJECT

public:
    // With a connection that has been silent for longer than the patience nothing more is sent.
    Http2Client(int timeoutMs, int patienceMs);

    void send(const HttpsRequest& request, const HttpsReceiver& receiver);
    bool hasRoom() const;

signals:
    void roomMade(); // the next request gets a new connection

private:
    class Connection;

    void onAnswer(Connection* connection, int status);
    void onSilence();
    void leave(Connection* connection);
    void replace(const Connection* connection);
    void deleteIfUnused(Connection* connection);

    const int m_timeoutMs;
    Connection* m_connection = nullptr; // for the next request, which makes it if there is none
    QAbstractSocket::NetworkLayerProtocol m_protocol = QAbstractSocket::AnyIPProtocol;
    QTimer m_patience;
};
