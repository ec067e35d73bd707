// The road of every message from a client: is he logged in, does the rule of its type admit him, and then its
// handler. Whatever stops it on the way is answered on the same connection, which stays open. The road before
// and behind this class: docs/road-of-a-request.md.
//
//     connect(server, &TarnelServer::networkMessage, processor, &NetworkMessageProcessor::onNetworkMessage);
#pragma once

#include "engine/permissions/Permission.h"
#include "network_message_processor/HandlerServices.h"
#include "network_message_processor/RequestResult.h"

#include <QObject>

class AnyReply;
class HandlerTable;
class LimitedPlaces;
class NetworkMessageStatistician;
class RequestContext;
class TarnelServer;
class TcpConnection;
struct HandlerRow;

class NetworkMessageProcessor : public QObject
{
public:
    using NetworkMessage = client_server_protocol::NetworkMessage;
    using Request = client_server_protocol::Request;

    NetworkMessageProcessor(TarnelServer* server, const HandlerServices& services, QObject* parent);
    ~NetworkMessageProcessor() override;

    TarnelServer* server() const { return m_server; }

    void onNetworkMessage(const NetworkMessage& message, TcpConnection* connection);

    // That road for requests that are made inside this process, without a connection. Both give false, and
    // log why, if the gate refuses the request or there is no handler for it; otherwise the receiver is
    // called once, now or later, and not before the commit. The session id may be empty. If the client is
    // destroyed, nobody reads on for him.
    [[nodiscard]] bool tryHandleBeforeLogin(const Request& request, ResultReceiver receiver,
                                            const QObject* client = nullptr) const;
    [[nodiscard]] bool tryHandleForUser(const Request& request, qint64 userId,
                                        const QByteArray& userSessionId, ResultReceiver receiver,
                                        const QObject* client = nullptr) const;

    // The gate alone. A refusal is logged.
    Permission checkPermission(const NetworkMessage& message, qint64 userId) const;

    // This server handles no request without the state of its client.
    static RequestResult handleStatelessRequest(const Request&, qint64 /*userId*/)
    {
        return RequestResult(QString("Unsupported"));
    }

private:
    AnyReply replyTo(const NetworkMessage& message, const HandlerRow* row, ResultReceiver receiver,
                     TcpConnection* requester = nullptr) const;
    void processNetworkMessage(const NetworkMessage& message, TcpConnection* connection);

    TarnelServer* const m_server;
    const std::unique_ptr<LimitedPlaces> m_directoryLogins;
    const std::unique_ptr<LimitedPlaces> m_verificationMails;
    const HandlerServices m_services;
    const HandlerTable& m_table;
    NetworkMessageStatistician* const m_statistician;
};
