// A TLS session is over after a damaged record or the peer's alert, but QSslSocket stays connected. It then
// hands all further bytes to OpenSSL, which keeps them unread and beyond every limit on buffers.
#pragma once

class QSslSocket;

// Ends such a connection as if the peer had hung up, so what was received in good order can still be read.
// One who has only said good-bye, and sends no more, still gets his answers. The socket has its descriptor.
void hangUpWhenTlsEnds(QSslSocket* socket);
