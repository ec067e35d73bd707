// Whether users can be reached, and in which rooms their intercom is on.
#pragma once

#include "client_server_protocol/Message.h"
#include "client_server_protocol/MessageValues.h"
#include "model/sessions/PresenceStatus.h"
#include "model/sessions/UserIntercomSummary.h"

namespace client_server_protocol {

// No ids ask for everybody whom the client may see.
REQUEST(PresenceStatusesRequest, (FlatSet<qint64>, userIds, .readIf = atLeast<2>));
BARE_RESPONSE(PresenceStatusesResponse, (PresenceStatuses, presenceStatuses));
EVENT(PresenceStatusChangedEvent, (PresenceStatuses, presenceStatuses));

REQUEST(SetIdleStateRequest, (bool, isIdleState));
RESPONSE(SetIdleStateResponse);

REQUEST(SetPresenceStatusRequest, (PresenceStatus, presenceStatus));
RESPONSE(SetPresenceStatusResponse);

REQUEST(SetUserIntercomSummaryRequest, (FlatSet<qint64>, listenInRoomIds), (FlatSet<qint64>, talkToRoomIds),
        (FlatSet<qint64>, watchVideoInRoomIds), (FlatSet<qint64>, streamVideoToRoomIds));
RESPONSE(SetUserIntercomSummaryResponse);

REQUEST(UserIntercomSummariesRequest);
BARE_RESPONSE(UserIntercomSummariesResponse, (QList<UserIntercomSummary>, userIntercomSummaries));
EVENT(UserIntercomSummaryChangedEvent, (UserIntercomSummary, userIntercomSummary));

} // namespace client_server_protocol
