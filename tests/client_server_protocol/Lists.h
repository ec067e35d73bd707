// Lists and byte forms as a client may send them, right or wrong.
#pragma once

#include "client_server_protocol/NetworkMessage.h"
#include "serialization/ArgList.h"

template<class... T>
ArgList listOf(const T&... values)
{
    ArgList args;
    (args.append(values), ...);
    return args;
}

inline QByteArray codeOf(client_server_protocol::NetworkMessageType type)
{
    const auto code = qToLittleEndian(qint16(type.value()));
    return QByteArray(reinterpret_cast<const char*>(&code), sizeof(code));
}

inline QByteArray plainForm(client_server_protocol::NetworkMessageType type, const ArgList& args)
{
    return codeOf(type) + args.data();
}
