// The road of every message from a client: is he logged in, does the rule of its type admit him, and then its
// handler. Whatever stops it on the way is answered on the same connection, which stays open.
//
//     connect(server, &TarnelServer::networkMessage, processor, &NetworkMessageProcessor::onNetworkMessage);
#pragma once

#include "engine/permissions/Permission.h"
#include "network_message_processor/RequestResult.h"

#include <QObject>

class HandlerTable;
class NetworkMessageStatistician;
class TarnelServer;
class TcpConnection;

class NetworkMessageProcessor : public QObject
{
public:
    using NetworkMessage = client_server_protocol::NetworkMessage;
    using Request = client_server_protocol::Request;

    NetworkMessageProcessor(TarnelServer* server, QObject* parent);

    TarnelServer* server() const { return m_server; }

    void onNetworkMessage(const NetworkMessage& message, TcpConnection* connection);

    // The steps of that road for requests that are made inside this process, without a connection. A refusal
    // is logged.
    Permission checkPermission(const NetworkMessage& message, qint64 userId) const;

    // Both give false if they have no handler for the request; otherwise the receiver is called once, now or
    // later. The second leaves checkPermission to its caller, and takes an empty session id too.
    [[nodiscard]] bool tryHandleBeforeLogin(const Request& request, ResultReceiver receiver) const;
    [[nodiscard]] bool tryHandleForUser(const Request& request, qint64 userId,
                                        const QByteArray& userSessionId, ResultReceiver receiver) const;

private:
    void processNetworkMessage(const NetworkMessage& message, TcpConnection* connection);

    TarnelServer* const m_server;
    const HandlerTable& m_table;
    NetworkMessageStatistician* const m_statistician;
};
