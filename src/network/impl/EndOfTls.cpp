#include "network/impl/EndOfTls.h"

#include <QSslSocket>

#include <sys/socket.h>

// It goes by alerts: `errorOccurred` also fires for errors that others have left in the thread's OpenSSL
// queue.
void hangUpWhenTlsEnds(QSslSocket* socket)
{
    // The socket beneath the encryption: it alone tells of bytes that do not decrypt.
    auto* transport = socket->findChild<QTcpSocket*>(QString(), Qt::FindDirectChildrenOnly);
    Q_ASSERT(transport);
    const auto hangUp = [transport] { ::shutdown(int(transport->socketDescriptor()), SHUT_RDWR); };

    // A handshake that fails is ended by the socket itself, once it has told the peer why.
    QObject::connect(socket, &QSslSocket::alertSent, transport, [socket, hangUp](QSsl::AlertLevel level) {
        if (level == QSsl::AlertLevel::Fatal && socket->isEncrypted())
            hangUp();
    });
    QObject::connect(
        socket, &QSslSocket::alertReceived, transport,
        [transport, hangUp] { QObject::connect(transport, &QTcpSocket::readyRead, transport, hangUp); },
        Qt::SingleShotConnection);
}
