// Bytes that no honest client sends.
#pragma once

#include <QByteArray>

// The beginning of a frame that claims so long a payload.
QByteArray frameHeader(qint32 length);

// A whole frame with a ping whose compressed payload is the given one, in the form of qCompress().
QByteArray compressedPingFrame(const QByteArray& packed);
