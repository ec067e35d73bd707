// Camera video. The server passes frames on to everybody who watches one of the sender's rooms.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/media/SvcVideoFrame.h"
#include "model/media/TarnelVideoFrame.h"

namespace client_server_protocol {

// A scalable frame has several layers, of which the server leaves out what a receiver cannot keep up with.
// The receivers' confirmations tell it how they do.
REQUEST(TransmitSvcVideoFrameRequest, (SvcVideoFrame, svcVideoFrame, .limit = SizeLimit::PassedOn));
BARE_RESPONSE(TransmitSvcVideoFrameResponse, (qint64, serverUtcTimestampInMillis));
EVENT(SvcVideoFrameEvent, (qint64, svcVideoFrameEventId), (qint64, senderUserId),
      (SvcVideoFrame, svcVideoFrame));
EVENT(SvcVideoFrameEventConfirmationCommand, (qint64, svcVideoFrameEventId),
      (qint64, clientUtcTimestampInMillis));

REQUEST(TransmitVideoFrameRequest, (TarnelVideoFrame, videoFrame, .limit = SizeLimit::PassedOn));
BARE_RESPONSE(TransmitVideoFrameResponse);
EVENT(VideoFrameEvent, (qint64, senderUserId), (TarnelVideoFrame, videoFrame));

EVENT(CameraSnapshotBroadcast, (qint64, userId),
      (QByteArray, cameraSnapshotImageData, .sizeAs = "size()", .limit = SizeLimit::PassedOn));

} // namespace client_server_protocol
