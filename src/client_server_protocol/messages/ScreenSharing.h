// A user shows his screen to a room, and may let others control it.
#pragma once

#include "client_server_protocol/Message.h"
#include "client_server_protocol/MessageValues.h"

namespace client_server_protocol {

REQUEST(SendScreenVideoFrameRequest, (qint64, roomId, .initial = -1),
        (QByteArray, screenVideoFrameData, .sizeAs = "length()", .limit = SizeLimit::PassedOn));
RESPONSE(SendScreenVideoFrameResponse);
EVENT(ScreenVideoFrameEvent, (qint64, roomId, .initial = -1), (qint64, screenPublisherUserId, .initial = -1),
      (QByteArray, screenVideoFrameData, .sizeAs = "length()"));

// A viewer who comes late asks for a frame that needs none before it.
REQUEST(KeyFrameForScreenSharingRequiredRequest, (qint64, roomId, .initial = -1),
        (qint64, screenPublisherUserId, .initial = -1));
RESPONSE(KeyFrameForScreenSharingRequiredResponse);
EVENT(KeyFrameForScreenSharingRequiredEvent, (qint64, roomId, .initial = -1));

EVENT(NotifyScreenSharingFinishedCommand, (qint64, roomId));
EVENT(ScreenSharingFinishedEvent, (qint64, roomId), (qint64, screenPublisherUserId));

// Names everybody who may control the screen from now on. An empty list takes all rights back.
REQUEST(SetRemoteControlEnabledRequest, (qint64, roomId, .initial = -1),
        (ControllingUserIds, enabledUserIds));
RESPONSE(SetRemoteControlEnabledResponse);
EVENT(RemoteControlEnabledEvent, (qint64, allowerUserId, .initial = -1), (qint64, roomId, .initial = -1),
      (ControllingUserIds, enabledUserIds));

EVENT(RemoteUserInputEvent, (qint64, roomId, .initial = -1), (qint64, masterUserId, .initial = -1),
      (qint64, slaveUserId, .initial = -1), (RemoteInput, eventData, .limit = SizeLimit::PassedOn));

} // namespace client_server_protocol
