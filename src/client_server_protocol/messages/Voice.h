// Audio frames. They travel by UDP: a client sends commands, and the server passes them on as events.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/media/AudioFrames.h"

namespace client_server_protocol {

// A room id of -1 stands for all rooms in which the sender's intercom is on.
EVENT(TransmitOpusFrameCommand, (qint64, roomId, .initial = -1), (TarnelAudioFrame, audioFrame));
EVENT(OpusFrameEvent, (qint64, senderUserId), (qint32, ssrc), (TarnelAudioFrame, audioFrame));

// The same for older clients.
EVENT(TransmitAudioFrameCommand, (OldTarnelAudioFrame, audioFrame));
EVENT(AudioFrameEvent, (qint64, senderUserId), (qint32, audioChannelId), (OldTarnelAudioFrame, audioFrame));

} // namespace client_server_protocol
