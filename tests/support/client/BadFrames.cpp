/*
 * Makes faulty frames out of what the real classes write, so that only the intended part is wrong.
 */
#include "support/client/BadFrames.h"

#include "client_server_protocol/messages/Pings.h"
#include "serialization/DataFrame.h"

#include <QtEndian>

using namespace client_server_protocol;

QByteArray frameHeader(qint32 length)
{
    QByteArray header = DataFrame(QByteArray()).toByteArray();
    // Overwrites the length behind the signature, while the payload remains empty.
    qToLittleEndian(length, header.data() + DataFrame::SignatureSize);
    return header;
}

QByteArray compressedPingFrame(const QByteArray& packed)
{
    // Only the ping's first two bytes are kept; packed stands in for the rest.
    const QByteArray code = TcpPingRequest(1, 0, 0).toByteArray(Compression::Forbidden).first(2);
    return DataFrame(QByteArray::fromHex("007f") + code + packed).toByteArray();
}
