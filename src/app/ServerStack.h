// All layers of the server, put together over one database file. The program and the end-to-end tests both
// run this, so whatever is to be part of the server is created here.
//
//     ServerStack stack(databasePath);     // the engine can be used
//     stack.serve(config);                 // and clients are served when the event loop runs
#pragma once

#include "engine/Engine.h"

#include <memory>

class AttachmentFileStorage;
class EmailAddressVerificationDataPool;
class HttpRequestProcessor;
class NetworkMessageProcessor;
class TarnelServer;
struct TarnelServerConfig;

class ServerStack
{
public:
    // Throws DataLayerException.
    explicit ServerStack(const QString& databasePath);
    ~ServerStack();

    // Once. Ends the process if it cannot listen, but only after what has been written so far is on the disk.
    void serve(const TarnelServerConfig& config);

    Engine* engine() const { return m_engine.get(); }

    // All nullptr before serve.
    TarnelServer* server() const { return m_server.get(); }
    AttachmentFileStorage* attachmentFileStorage() const { return m_attachmentFileStorage.get(); }
    NetworkMessageProcessor* networkMessageProcessor() const { return m_networkMessageProcessor; }

private:
    Storage* m_storage = nullptr; // the engine's
    std::unique_ptr<Engine> m_engine;
    std::unique_ptr<TarnelServer> m_server;
    std::unique_ptr<AttachmentFileStorage> m_attachmentFileStorage;
    std::unique_ptr<EmailAddressVerificationDataPool> m_verificationCodes;
    NetworkMessageProcessor* m_networkMessageProcessor = nullptr;
    std::unique_ptr<HttpRequestProcessor> m_httpRequestProcessor; // last, since it uses all the others
};
