// The encoded audio that clients send over UDP. The server passes it on and never decodes it.
#pragma once

#include "serialization/Fields.h"

// One Opus packet.
struct TarnelAudioFrame : ListRecord<TarnelAudioFrame>
{
    static constexpr Unreadable unreadable = Unreadable::LogsNothing;

    QByteArray m_encodedData;
    quint16 m_rtpSequenceNumber = 0;
    quint32 m_rtpTimestamp = 0;

    FIELDS(m_encodedData, m_rtpSequenceNumber, m_rtpTimestamp)

    // 1 or 2; 0 without a packet.
    int channelCount() const;

    QString toString() const;
};

// The frame of older clients. Its bytes are no list, but a fixed header and then the data.
struct OldTarnelAudioFrame : NullableRecord<OldTarnelAudioFrame>
{
    QByteArray m_encodedData;
    qint64 m_sequenceNumber = -1;
    qint64 m_timestampUtcMillis = -1;

    FIELDS(m_encodedData, m_sequenceNumber, m_timestampUtcMillis)

    // A null frame is no bytes, and no bytes are a null frame.
    QByteArray toByteArray() const;
    static bool fromByteArray(const QByteArray& bytes, OldTarnelAudioFrame* frame);

    QString toString() const;
};
