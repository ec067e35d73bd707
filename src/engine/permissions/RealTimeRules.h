// Who may call, nudge, share his screen and use the intercom in a room. None of the denials has a reason.
#pragma once

#include "engine/permissions/Asker.h"

// He must be allowed to listen and to talk; in a private room, so must the other member.
Permission mayCall(const Asker& asker, qint64 roomId);

Permission maySendNudge(const Asker& asker, qint64 roomId);
Permission mayShareScreen(const Asker& asker, qint64 roomId);

Permission mayIntercomListen(const Asker& asker, qint64 roomId);
Permission mayIntercomTalk(const Asker& asker, qint64 roomId);
Permission mayIntercomWatchVideo(const Asker& asker, qint64 roomId);
Permission mayIntercomStreamVideo(const Asker& asker, qint64 roomId);
