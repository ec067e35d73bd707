// Makes the frames of large messages on threads of its own. On the thread of their sockets, a thousand large
// answers would keep every client there waiting for seconds. For use from all worker threads.
#pragma once

#include "client_server_protocol/OutgoingMessage.h"

#include <QFuture>
#include <QThreadPool>

class MessageEncoder
{
public:
    MessageEncoder();

    // Afterwards the message has that frame at hand. Cancelling the future spares the work, unless it has
    // begun.
    QFuture<void> encodeAside(const client_server_protocol::OutgoingMessage& message,
                              client_server_protocol::Compression compression);

private:
    QThreadPool m_threads;
};
