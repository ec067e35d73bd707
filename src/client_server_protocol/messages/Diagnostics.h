// For administrators who want to know how the server is, and for clients that test themselves.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/health/TarnelServerHealth.h"
#include "model/health/TelemetrySnapshot.h"
#include "model/sessions/UserSessionDiagnosticSettings.h"

namespace client_server_protocol {

REQUEST(ServerHealthRequest);

class ServerHealthResponse : public BareResponse
{
    BARE_RESPONSE_FIELDS(ServerHealthResponse, (TarnelServerHealth, tarnelServerHealth),
                         (QString, tarnelServerVersion), (qint16, tarnelServerMinProtocolVersion),
                         (qint16, tarnelServerMaxProtocolVersion),
                         (qint64, tarnelServerUptimeInMillis, .readIf = atLeast<8>),
                         (qint32, numberOfTcpConnections, .readIf = atLeast<8>),
                         (qint32, numberOfUserSessions, .readIf = atLeast<8>))

    QString finishReading() override
    {
        return m_tarnelServerHealth.isNull() ? "Cannot create TarnelServerHealth from QByteArray" : QString();
    }
};

REQUEST(ServerCrashReportsRequest, (qint32, limit));
BARE_RESPONSE(ServerCrashReportsResponse, (QStringList, crashReports, .sizeAs = "size()"));

REQUEST(DeleteServerCrashReportsRequest);
RESPONSE(DeleteServerCrashReportsResponse);

class SimulateServerCrashRequest : public Request
{
    REQUEST_FIELDS(SimulateServerCrashRequest, (qint8, crashThreadType))

    bool isNeverRefused() const override { return true; }

public:
    enum CrashThreadType : qint8 { CurrentThread, NewThread }; // any other number simulates nothing
};
RESPONSE(SimulateServerCrashResponse);

class ClearStorageCacheRequest : public Request
{
    REQUEST_FIELDS(ClearStorageCacheRequest)

    bool isNeverRefused() const override { return true; }
};
BARE_RESPONSE(ClearStorageCacheResponse, (qint64, ramUseInBytesBefore), (qint64, ramUseInBytesAfter));

// Switches of the client's own session, with which it gets its own audio and video back.
REQUEST(SetUserSessionDiagnosticSettingsRequest,
        (UserSessionDiagnosticSettings, userSessionDiagnosticSettings));
RESPONSE(SetUserSessionDiagnosticSettingsResponse);

// Telemetry is part of the protocol, but this server neither takes nor sends any.
REQUEST(TelemetrySnapshotsRequest, (qint32, maxSnapshotsCount));
BARE_RESPONSE(TelemetrySnapshotsResponse);
REQUEST(SetTelemetryEventsEnabledRequest, (bool, isTelemetryEventsEnabled));
RESPONSE(SetTelemetryEventsEnabledResponse);
EVENT(TelemetrySnapshotEvent, (TelemetrySnapshot, telemetrySnapshot));

} // namespace client_server_protocol
