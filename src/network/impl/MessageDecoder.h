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
    // Nullptr, after a log line, for a frame that holds no message. Nothing at all for one that unpacks to
    // more than its weight.
    using Message = std::shared_ptr<const client_server_protocol::NetworkMessage>;
    using Result = std::optional<Message>;

    // Far enough apart for the heaviest frame of a member to come before the lightest of a stranger.
    enum Priority { Stranger = 0, LoggedIn = 64 };

    MessageDecoder();

    // The bytes that the frame says it unpacks to: the measure of what it costs in time and memory.
    static qint64 weightOf(const DataFrame& frame);

    // The most that it can unpack to, whatever it says.
    static qint64 greatestWeightOf(const DataFrame& frame);

    static bool isHeavy(qint64 weight);

    static Result decode(const DataFrame& frame, qint64 weight);

    // The lighter ones first. Cancelling the future spares the work, unless it has begun.
    QFuture<Result> decodeAside(const DataFrame& frame, qint64 weight, Priority priority,
                                std::shared_ptr<LogBudget> logBudget);

private:
    QThreadPool m_threads;
};
