// One sample of telemetry. The protocol knows it; this server takes none.
#pragma once

#include "serialization/Fields.h"

struct TelemetrySnapshot : KeyedRecord<TelemetrySnapshot>
{
    static constexpr qint16 firstKey = 0;

    qint32 m_tcpConnectionCount = 0;

    FIELDS(m_tcpConnectionCount)

    static TelemetrySnapshot fromByteArray(const QByteArray& bytes)
    {
        TelemetrySnapshot snapshot;
        if (!readKeys(bytes, snapshot))
            qCritical() << "Wrong serializedTelemetrySnapshot format";
        return snapshot;
    }
};
