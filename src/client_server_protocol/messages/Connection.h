// What the server tells a client about their connection itself.
#pragma once

#include "client_server_protocol/Message.h"

namespace client_server_protocol {

// The client has to fetch all data again. Nothing else is said.
class DataSyncRequiredEvent : public NetworkMessage
{
public:
    explicit DataSyncRequiredEvent(bool isNull = true)
        : NetworkMessage(NetworkMessageType::DataSyncRequiredEvent, isNull)
    {
    }

    MESSAGE_FUNCTIONS(DataSyncRequiredEvent)
    FIELD_LIST()
};

// An error outside any response. The text is shown to the user.
EVENT(ServerErrorEvent, (QString, explanation));

EVENT(UdpCryptKeyChangedEvent, (Secret<QByteArray>, udpCryptKey));

} // namespace client_server_protocol
