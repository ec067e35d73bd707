// How well the connections work. A client reports with each ping how long the one before took.
#pragma once

#include "client_server_protocol/Message.h"
#include "client_server_protocol/MessageValues.h"
#include "model/health/PingStats.h"

namespace client_server_protocol {

REQUEST(TcpPingRequest, (qint64, clientTimestampUtcInMillis),
        (qint16, previousRoundTripTimeInMillis, .readIf = atLeast<3>));
BARE_RESPONSE(TcpPingResponse, (qint64, clientTimestampUtcInMillis),
              (qint64, serverTimestampUtcInMillis, .readIf = atLeast<3>));

REQUEST(UdpPingRequest);
RESPONSE(UdpPingResponse);

REQUEST(PingScoresRequest);
BARE_RESPONSE(PingScoresResponse, (PingScores, pingScores, .label = ""));

REQUEST(PingTimesRequest, (qint32, maxPingTimesCount));
BARE_RESPONSE(PingTimesResponse, (PingTimes, pingTimes));

} // namespace client_server_protocol
