// Turns frames into messages: light ones at once, heavy ones on threads of its own, so that no connection
// waits while a neighbour's megabytes are unpacked. These threads are few, which also bounds the memory that
// any number of decompression bombs can take together. For use from all worker threads.
#pragma once

#include "client_server_protocol/NetworkMessage.h"

#include <QFuture>
#include <QThreadPool>

class DataFrame;
class LogBudget;

class MessageDecoder
{
public:
    // Nullptr, after a log line, for a frame that holds no message.
    using Result = std::shared_ptr<const client_server_protocol::NetworkMessage>;

    enum Priority { Stranger, LoggedIn };

    MessageDecoder();

    // The most bytes that the frame can unpack to: the measure of what it costs in time and memory.
    static qint64 weightOf(const DataFrame& frame);
    static bool isHeavy(const DataFrame& frame);

    static Result decode(const DataFrame& frame);

    // Cancelling the future spares the work, unless it has begun.
    QFuture<Result> decodeAside(const DataFrame& frame, Priority priority,
                                std::shared_ptr<LogBudget> logBudget);

private:
    QThreadPool m_threads;
};
