#include "client_server_protocol/Request.h"

#include "serialization/ArgReader.h"

#include <atomic>

namespace client_server_protocol {

qint32 Request::nextRequestId()
{
    static std::atomic<qint32> next = 1;
    return next.fetch_add(1, std::memory_order_relaxed);
}

void Request::writeHead(ArgList& args) const
{
    args.appendInt32(m_requestId);
}

void Request::readHead(ArgReader& reader)
{
    m_requestId = reader.nextInt32();
}

} // namespace client_server_protocol
