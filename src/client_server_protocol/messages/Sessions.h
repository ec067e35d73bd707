// The sessions of a user, which he may look at and end. They are named by a hash of their secret id.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/sessions/UserSessionInfo.h"

namespace client_server_protocol {

REQUEST(UserSessionInfosRequest, (qint64, userId));
RESPONSE(UserSessionInfosResponse, (qint64, userId),
         (UserSessionInfoList, userSessionInfos, .sizeAs = "size()"));

REQUEST(DeleteUserSessionRequest,
        (QByteArray, userSessionIdHash, .label = "userSessionIdHash", .limit = SizeLimit::OnlyCompared));
RESPONSE(DeleteUserSessionResponse);

EVENT(UserSessionCreatedEvent, (UserSessionInfo, userSessionInfo));
EVENT(UserSessionInfoChangedEvent, (UserSessionInfo, userSessionInfo));
EVENT(UserSessionDeletedEvent, (QByteArray, userSessionIdHash));

} // namespace client_server_protocol
