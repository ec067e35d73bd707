// In cloud mode, keeps a TLS connection to the control server, by which that can tell that this server lives.
// Nothing is sent over it, and what arrives is dropped: this server neither reports nor obeys.
#pragma once

#include "common/HostPort.h"

#include <QTimer>

class QSslSocket;

struct ControlConnectionDelays
{
    int attemptMs = 10'000;
    int retryMs = 5000;
};

class TarnelServerControlExecutor : public QObject
{
public:
    explicit TarnelServerControlExecutor(const HostPort& controlServer,
                                         const ControlConnectionDelays& delays = {},
                                         QObject* parent = nullptr);
    ~TarnelServerControlExecutor() override;

    // Once. It connects, and does so again whenever the connection fails or ends.
    void start();

private:
    enum class State { Starting, Connected, Failing };

    void connectToControlServer();
    void onConnected();
    void onFailure(const QString& reason);

    const HostPort m_controlServer;
    QSslSocket* m_socket = nullptr;
    QTimer m_attemptTimer;
    QTimer m_retryTimer;
    State m_state = State::Starting;
};
