// Makes the frames of large messages on threads of its own. On the thread of their sockets, a thousand large
// answers would keep every client there waiting for seconds. For use from all worker threads.
#pragma once

#include "client_server_protocol/OutgoingMessage.h"
#include "network/impl/RequestMemory.h"
#include "network/impl/WaitingFrame.h"

#include <QFuture>
#include <QThreadPool>

class MessageEncoder
{
public:
    explicit MessageEncoder(std::shared_ptr<WaitingFrame::Room> roomForAnswers);
    ~MessageEncoder();

    // Whether that takes a millisecond or more, or has to write to the disk.
    bool isSlowToEncode(const client_server_protocol::OutgoingMessage& message,
                        client_server_protocol::Compression compression) const;

    WaitingFrame encode(const client_server_protocol::OutgoingMessage& message,
                        client_server_protocol::Compression compression) const;
    // Cancelling the future spares the work, unless it has begun.
    QFuture<WaitingFrame> encodeAside(const client_server_protocol::OutgoingMessage& message,
                                      client_server_protocol::Compression compression);

private:
    const std::shared_ptr<WaitingFrame::Room> m_roomForAnswers;
    RequestMemory m_memory; // of what is being encoded
    QThreadPool m_threads;
};
