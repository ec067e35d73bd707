// The bytes that a connection has received and not yet cut into frames. Whatever the peer sends, it holds
// little more than one frame, as long as bytes are only added when no frame is left.
#pragma once

#include "serialization/DataFrame.h"

class FrameReader
{
public:
    static constexpr qint64 MaxGarbageSize = 2 * DataFrame::MaxPayloadSize;

    void append(const QByteArray& bytes) { m_inBuffer += bytes; }

    // The next intact frame; whatever stands in front of it is dropped. Null when more bytes are needed.
    DataFrame takeFrame();

    // After a null frame: whether the peer has begun one.
    bool isWaitingForRest() const { return !m_inBuffer.isEmpty(); }

    // How long the payload is that the peer has begun. 0 if that is not known yet.
    qint64 awaitedSize() const;

    // Makes room for all of it at once, where growing would take as much again.
    void reserveAwaited();

    // Whether so much has been dropped since the last intact frame that no other is to be expected.
    bool isHopeless() const { return m_garbageSize > MaxGarbageSize; }

    qint64 heldSize() const { return m_inBuffer.capacity(); }

private:
    void dropBytesWithoutSignature();

    QByteArray m_inBuffer;
    qint64 m_garbageSize = 0;
};
