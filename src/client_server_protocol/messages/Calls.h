// Calls in a room, and nudges, which ask users for attention. The caller starts a call, the server rings
// the callees, one of them accepts, and anybody ends it. The voice itself travels by Voice.h.
#pragma once

#include "client_server_protocol/Message.h"
#include "client_server_protocol/messages/CallEndReason.h"

namespace client_server_protocol {

REQUEST(StartCallRequest, (qint64, roomId), (FlatSet<qint64>, calleeUserIds));
RESPONSE(StartCallResponse);
EVENT(IncomingCallEvent, (qint64, roomId), (qint64, callerUserId));

REQUEST(AcceptCallRequest, (qint64, roomId), (qint64, callerUserId));
RESPONSE(AcceptCallResponse);
EVENT(CallAcceptedEvent, (qint64, roomId), (qint64, calleeUserId), (qint64, callerUserId));

REQUEST(EndCallRequest, (qint64, roomId), (qint64, callerUserId), (CallEndReason, callEndReason));
RESPONSE(EndCallResponse);
EVENT(CallEndedEvent, (qint64, roomId), (qint64, callEnderUserId), (CallEndReason, callEndReason),
      (qint64, callerUserId));

REQUEST(SendNudgeRequest, (qint64, roomId), (FlatSet<qint64>, userIds));
RESPONSE(SendNudgeResponse);
EVENT(NudgeEvent, (qint64, roomId), (qint64, senderUserId));

} // namespace client_server_protocol
