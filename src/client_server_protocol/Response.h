// The answer to a request: its id, an error or none, and then what was asked for.
#pragma once

#include "client_server_protocol/NetworkMessage.h"
#include "client_server_protocol/ResponseError.h"

namespace client_server_protocol {

class Response : public NetworkMessage
{
public:
    bool isResponse() const final { return true; }
    qint32 requestId() const { return m_requestId; }
    const ResponseError& error() const { return m_error; }

    // What to send if this response cannot be sent: one of its class with an error, or a ServerErrorEvent if
    // that has no item for an error.
    std::unique_ptr<NetworkMessage> toFailure(const QString& errorText) const;

protected:
    explicit Response(NetworkMessageType type) : NetworkMessage(type, true) {}
    Response(NetworkMessageType type, qint32 requestId, const ResponseError& error)
        : NetworkMessage(type, false),
          m_requestId(requestId),
          m_error(error)
    {
    }

private:
    virtual bool hasErrorItem() const { return true; }

    void writeHead(ArgList& args) const final;
    void readHead(ArgReader& reader) final;
    ToStringHelper beginLogText() const final;

    qint32 m_requestId = 0;
    ResponseError m_error;
};

// A response whose error stays at home: the list has no item for it.
class BareResponse : public Response
{
protected:
    using Response::Response;

private:
    bool hasErrorItem() const final { return false; }
};

} // namespace client_server_protocol
