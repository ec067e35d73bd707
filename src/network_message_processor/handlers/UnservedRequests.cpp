// Requests that clients know and this server does not carry out, but answers otherwise than unexpected ones.
#include "client_server_protocol/messages/Invitations.h"
#include "client_server_protocol/messages/Pings.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {

HandlerRows unservedRows()
{
    return {
        unhandled<SendInviteRequest>(gate::always),
        unhandled<AcceptInviteRequest>(gate::always),
        unhandled<DeclineInviteRequest>(gate::always),
        unhandled<UdpPingRequest>(gate::udpOnly),
    };
}

} // namespace handlers
