// Tells from the first bytes of a connection what its client speaks.
#pragma once

#include <QByteArrayView>

enum class Protocol {
    Undefined, // more bytes are needed
    DataFrame,
    Http,
    WebSocket,
    SslHandshake,
    Unknown,
};

// A GET that is longer than this and still undecided is of an unknown protocol.
inline constexpr qsizetype MaxUndecidedHeaderSize = 32 * 1024;

Protocol recogniseProtocol(QByteArrayView firstBytes);
