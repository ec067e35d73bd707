// Cuts the bytes that a connection receives into frames: a signature, the payload's length, its checksum and
// the payload. Anybody may be sending, so no length is trusted.
//
//     received += socket->readAll();
//     const DataFrame frame = DataFrame::readFrom(&received, DataFrame::MaxPayloadSize);
#pragma once

#include <QByteArray>
#include <QString>

class DataFrame
{
public:
    static constexpr char DataFrameSignature[] = "QNRAKDF:";
    static constexpr int SignatureSize = sizeof(DataFrameSignature) - 1;
    static constexpr int HeaderSize = SignatureSize + 2 * sizeof(qint32);
    static constexpr int MaxPayloadSize = 8 * 1024 * 1024;

    DataFrame() = default;
    explicit DataFrame(const QByteArray& data) : m_isNull(false), m_data(data) {}

    // Takes the first complete frame off the buffer, and with it whatever stood in front that is no frame.
    // Null when there is none yet, and also when one was dropped for its checksum: more may follow then.
    // Bytes without a signature stay in the buffer, which the caller must therefore bound.
    static DataFrame readFrom(QByteArray* buffer, int maxPayloadSize);

    static qint32 checksum(const QByteArray& data);

    bool isNull() const { return m_isNull; }
    const QByteArray& data() const { return m_data; }
    QByteArray toByteArray() const;
    QString toString() const;

private:
    bool m_isNull = true;
    QByteArray m_data;
};

// Changes a few bytes of a finished DataFrame without summing all of it again: gives a copy of the frame's
// bytes in which the payload holds the patch at that offset, where it must fit.
QByteArray patchedDataFrame(QByteArray frame, qsizetype offset, const QByteArray& patch);
