/*
 * Puts the server together in two steps over one database file. The constructor wraps the SQLite
 * storage in its cache and gives both to the engine; serve then adds the network server, the
 * attachment files and the processors. Later objects take raw pointers to earlier ones, so the
 * order of creation counts. Clients come in as signals of the server, which serve connects before
 * it starts the listeners.
 */
#include "app/ServerStack.h"

#include "attachment_file_storage/AttachmentFileStorage.h"
#include "engine/DatabaseFailure.h"
#include "http_request_processor/HttpRequestProcessor.h"
#include "network/TcpConnection.h"
#include "network_message_processor/NetworkMessageProcessor.h"
#include "network_message_processor/routines/EmailAddressVerificationDataPool.h"
#include "server/TarnelServer.h"
#include "storage/sqlite/StorageImpl.h"
#include "storage_cache/StorageCache.h"

#include <QTcpSocket>

ServerStack::ServerStack(const QString& databasePath)
{
    auto storage = std::make_unique<StorageCache>(std::make_unique<StorageImpl>(databasePath));
    // Taken before the move, which leaves the local pointer empty.
    m_storage = storage.get();
    m_engine = std::make_unique<Engine>(std::move(storage));
}

// The answers that wait for this commit go out before their connections are closed.
ServerStack::~ServerStack()
{
    // An exception that left a destructor would terminate the process.
    catchDatabaseFailure(engine(), [this] { m_storage->commit(); });
}

void ServerStack::serve(const TarnelServerConfig& config)
{
    m_storage->commit();

    m_server = std::make_unique<TarnelServer>(config, engine());
    m_attachmentFileStorage = std::make_unique<AttachmentFileStorage>(config.m_attachmentsDir, engine(),
                                                                      m_server->connectionSelector());
    m_verificationCodes =
        std::make_unique<EmailAddressVerificationDataPool>(config.m_delays.verificationCodeMs);

    HandlerServices services;
    services.m_attachmentFileStorage = attachmentFileStorage();
    services.m_verificationCodes = m_verificationCodes.get();
    // The server is its QObject parent and deletes it, hence the plain pointer in the member.
    m_networkMessageProcessor = new NetworkMessageProcessor(server(), services, /*parent=*/server());
    QObject::connect(server(), &TarnelServer::networkMessage, m_networkMessageProcessor,
                     &NetworkMessageProcessor::onNetworkMessage);

    m_httpRequestProcessor = std::make_unique<HttpRequestProcessor>(
        ApiServices{engine(), m_networkMessageProcessor, attachmentFileStorage()},
        m_server->userSessionPool(), config.m_webRootDir);
    QObject::connect(server(), &TarnelServer::newHttpConnection, m_httpRequestProcessor.get(),
                     &HttpRequestProcessor::onNewHttpConnection);
    QObject::connect(server(), &TarnelServer::newWebSocketConnection, m_httpRequestProcessor.get(),
                     &HttpRequestProcessor::onNewWebSocketConnection);

    // Comes after the connections, as a signal emitted without a receiver is lost.
    m_server->restartTcpUdpListeners();
}
