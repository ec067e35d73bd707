#include "network_message_processor/NetworkMessageProcessor.h"

#include "client_server_protocol/messages/Connection.h"
#include "engine/Engine.h"
#include "network/NetworkMessageStatistician.h"
#include "network/TcpConnection.h"
#include "network_message_processor/HandlerTable.h"
#include "network_message_processor/gate/Refusals.h"
#include "network_message_processor/routines/LimitedPlaces.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSession.h"
#include "server/sessions/UserSessionPool.h"

#include <QThread>

using namespace client_server_protocol;

namespace {

constexpr int MaxDirectoryLoginsAtOnce = 32;
constexpr int MaxVerificationMailsAtOnce = 16;

const Request* asRequest(const NetworkMessage& message)
{
    return message.isRequest() ? static_cast<const Request*>(&message) : nullptr;
}

// An answer can be ten times as large as its request. So both share the room of the request until the answer
// is encoded.
std::shared_ptr<const Response> withRoom(const std::shared_ptr<const Response>& response,
                                         const std::shared_ptr<void>& room)
{
    if (!room)
        return response;
    return {response.get(), [response, room](const Response*) {}};
}

ResultReceiver sendingTo(TcpConnection* connection)
{
    return
        [connection = QPointer(connection), room = connection->requestRoom()](const RequestResult& result) {
            if (!connection)
                return;
            const Response* response = result.m_response.get();
            if (!response)
                return connection->sendToClient(ServerErrorEvent(result.m_errorText));
            if (response->error().hasError() && !response->hasErrorItem())
                connection->sendToClient(ServerErrorEvent(response->error().errorText()));
            connection->sendToClient(OutgoingMessage(withRoom(result.m_response, room)));
        };
}

void handle(const HandlerRow& row, const NetworkMessage& message, const RequestContext& context,
            AnyReply&& reply)
{
    if (row.m_handler)
        row.m_handler(row, message, context, std::move(reply));
    else
        reply.send(RequestResult("Unhandled case: " + QString::number(message.type().value())));
}

bool refuseToHandle(const Request& request)
{
    qCritical() << "Cannot create RequestHandler for" << request.type().name();
    return false;
}

} // namespace

NetworkMessageProcessor::NetworkMessageProcessor(TarnelServer* server, const HandlerServices& services,
                                                 QObject* parent)
    : QObject(parent),
      m_server(server),
      m_directoryLogins(std::make_unique<LimitedPlaces>(MaxDirectoryLoginsAtOnce)),
      m_verificationMails(std::make_unique<LimitedPlaces>(MaxVerificationMailsAtOnce)),
      m_services{services.m_attachmentFileStorage, services.m_verificationCodes, m_directoryLogins.get(),
                 m_verificationMails.get()},
      m_table(HandlerTable::global()),
      m_statistician(new NetworkMessageStatistician(this))
{
    m_statistician->setObjectName("[TCP] NetworkMessageStatistician");
}

NetworkMessageProcessor::~NetworkMessageProcessor() = default;

void NetworkMessageProcessor::onNetworkMessage(const NetworkMessage& message, TcpConnection* connection)
{
    Q_ASSERT(QThread::currentThread() == thread());
    m_statistician->onProcessingStarted();
    m_server->engine()->readUnderOneLock([&] { processNetworkMessage(message, connection); });
    m_statistician->onProcessingFinished(message.type());
}

AnyReply NetworkMessageProcessor::replyTo(const NetworkMessage& message, const HandlerRow* row,
                                          ResultReceiver receiver, TcpConnection* requester) const
{
    const Request* request = asRequest(message);
    return AnyReply(std::move(receiver), request ? request->requestId() : 0,
                    row ? row->m_createErrorResponse : nullptr, m_server->engine()->commitQueue(), requester);
}

void NetworkMessageProcessor::processNetworkMessage(const NetworkMessage& message, TcpConnection* connection)
{
    const HandlerRow* row = m_table.find(message.type());
    // Made before the rule is asked. That reads the database, and if it throws, the reply tells the client.
    AnyReply reply = replyTo(message, row, sendingTo(connection), connection);
    if (row && row->m_isServedBeforeLogin)
        return handle(*row, message, RequestContext(m_server, m_services, connection), std::move(reply));

    UserSession* session =
        m_server->userSessionPool()->findUserSessionByUserSessionId(connection->userSessionId());
    if (!session)
        return reply.send(
            RequestResult("You need to login first to perform this action: " + gate::quote(message)));
    session->expirer()->onUserSessionAccessedByClient();

    const Permission permission = checkPermission(message, session->userId());
    if (permission.isDenied())
        return reply.send(gate::refusalOf(message, permission.displayText()));

    // Only a rule grants, so there is a row.
    handle(*row, message,
           RequestContext(m_server, m_services, connection, session->userId(), session->userSessionId()),
           std::move(reply));
}

Permission NetworkMessageProcessor::checkPermission(const NetworkMessage& message, qint64 userId) const
{
    const Asker asker(userId, m_server->engine());
    const HandlerRow* row = m_table.find(message.type());
    Permission permission =
        row && row->m_rule ? row->m_rule(asker, message) : gate::refuseUnexpected(message);
    if (permission.isDenied())
        gate::logRefusal(asker, message, permission);
    return permission;
}

bool NetworkMessageProcessor::tryHandleBeforeLogin(const Request& request, ResultReceiver receiver,
                                                   const QObject* client) const
{
    const HandlerRow* row = m_table.find(request.type());
    if (!row || !row->m_isServedBeforeLogin)
        return refuseToHandle(request);
    RequestContext context(m_server, m_services, nullptr);
    context.setClient(client);
    handle(*row, request, context, replyTo(request, row, std::move(receiver)));
    return true;
}

bool NetworkMessageProcessor::tryHandleForUser(const Request& request, qint64 userId,
                                               const QByteArray& userSessionId, ResultReceiver receiver,
                                               const QObject* client) const
{
    if (UserSession* session = m_server->userSessionPool()->findUserSessionByUserSessionId(userSessionId))
        session->expirer()->onUserSessionAccessedByClient();

    const Permission permission = checkPermission(request, userId);
    if (permission.isDenied()) {
        qCritical() << "Permission denied for" << request.type().name() << ";" << permission.displayText();
        return false;
    }

    // Only a rule grants, so there is a row.
    const HandlerRow* row = m_table.find(request.type());
    if (!row->m_handler || row->m_isServedBeforeLogin)
        return refuseToHandle(request);
    RequestContext context(m_server, m_services, nullptr, userId, userSessionId);
    context.setClient(client);
    handle(*row, request, context, replyTo(request, row, std::move(receiver)));
    return true;
}
