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

    // False if the protocol has no place for the error in this response, which is then sent without it.
    virtual bool hasErrorItem() const { return true; }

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
    void writeHead(ArgList& args) const final;
    void readHead(ArgReader& reader) final;
    ToStringHelper beginLogText() const final;

    qint32 m_requestId = 0;
    ResponseError m_error;
};

class BareResponse : public Response
{
public:
    bool hasErrorItem() const final { return false; }

protected:
    using Response::Response;
};

} // namespace client_server_protocol
