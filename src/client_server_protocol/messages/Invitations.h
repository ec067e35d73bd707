// Invitations into a room. They are part of the protocol, but this server does nothing with them.
#pragma once

#include "client_server_protocol/Message.h"

namespace client_server_protocol {

REQUEST(SendInviteRequest, (qint64, roomId), (qint64, recipientUserId));
RESPONSE(SendInviteResponse);
EVENT(InviteReceivedEvent, (qint64, roomId), (qint64, senderUserId));

REQUEST(AcceptInviteRequest, (qint64, roomId), (qint64, senderUserId));
RESPONSE(AcceptInviteResponse);
EVENT(InviteAcceptedEvent, (qint64, roomId), (qint64, recipientUserId));

REQUEST(DeclineInviteRequest, (qint64, roomId), (qint64, senderUserId));
RESPONSE(DeclineInviteResponse);
EVENT(InviteDeclinedEvent, (qint64, roomId), (qint64, recipientUserId));

} // namespace client_server_protocol
