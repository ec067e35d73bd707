// A message that expects exactly one answer, which repeats the id that the sender has chosen.
#pragma once

#include "client_server_protocol/NetworkMessage.h"

namespace client_server_protocol {

class Request : public NetworkMessage
{
public:
    // For the requests that this process makes itself: 1, 2, 3 and so on, from any thread.
    static qint32 nextRequestId();

    bool isRequest() const final { return true; }
    qint32 requestId() const { return m_requestId; }

protected:
    explicit Request(NetworkMessageType type) : NetworkMessage(type, true) {}
    Request(NetworkMessageType type, qint32 requestId) : NetworkMessage(type, false), m_requestId(requestId)
    {
    }

private:
    void writeHead(ArgList& args) const final;
    void readHead(ArgReader& reader) final;
    ToStringHelper beginLogText() const final;

    qint32 m_requestId = 0;
};

} // namespace client_server_protocol
