#include "client_server_protocol/Response.h"

#include "serialization/ArgReader.h"

namespace client_server_protocol {

void Response::writeHead(ArgList& args) const
{
    args.appendInt32(m_requestId);
    if (hasErrorItem())
        args.appendByteArray(m_error.toByteArray());
}

void Response::readHead(ArgReader& reader)
{
    m_requestId = reader.nextInt32();
    if (hasErrorItem())
        m_error = ResponseError::fromByteArray(reader.nextByteArray());
}

} // namespace client_server_protocol
