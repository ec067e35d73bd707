#include "client_server_protocol/LongWrites.h"

#include "client_server_protocol/impl/ByteForm.h"

bool client_server_protocol::isLongWrite(QByteArrayView message)
{
    const int code = byte_form::codeOf(message);
    return code == NetworkMessageType::ImportUsersRequest
           || code == NetworkMessageType::SetTextMessagesReadTimestampsRequest;
}
