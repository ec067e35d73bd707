// Measures how long the server takes over each type of message. The sums go to the log once a minute, under
// the object's name; a single slow message at once.
#pragma once

#include "client_server_protocol/NetworkMessageType.h"
#include "diagnostics/CallStats.h"

#include <QElapsedTimer>
#include <QObject>

class NetworkMessageStatistician : public QObject
{
public:
    explicit NetworkMessageStatistician(QObject* parent = nullptr);

    void onProcessingStarted() { m_sinceStart.start(); }

    // For an owner who never reports a start, this only counts.
    void onProcessingFinished(client_server_protocol::NetworkMessageType type);

    void record(client_server_protocol::NetworkMessageType type, qint64 nanoseconds);

    // Logs the sums and begins anew.
    void dump();

private:
    CallStats m_callStats;
    QElapsedTimer m_sinceStart;
};
