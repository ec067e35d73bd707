// Writes the TLS troubles of a socket to the debug log. It ignores no error and supplies no key.
#pragma once

class QSslSocket;

namespace SslSocketLogger {

void attachTo(QSslSocket* socket);

} // namespace SslSocketLogger
