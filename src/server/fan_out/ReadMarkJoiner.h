// Every read mark sends the whole message, with all marks so far, to the whole room: the bytes grow with the
// cube of those online. So in a crowded room only the first mark goes out at once. Of those that follow
// within a short while, the room gets the newest state.
//
// Only committed states are held, and each step takes its place in the commit queue: no state goes out that
// is lost, and none behind a later one.
#pragma once

#include "model/messages/TextMessage.h"

#include <QHash>
#include <QTimer>

class CommitQueue;
class ConnectionSelector;

class ReadMarkJoiner : public QObject
{
public:
    static constexpr qsizetype MaxUncrowdedMembers = 50;

    ReadMarkJoiner(int delayMs, CommitQueue* commitQueue, const ConnectionSelector* select);

    // False for a change that is more than read marks, or in a room that is not crowded: the caller sends it.
    [[nodiscard]] bool take(const TextMessage& message, const TextMessage& old);

    // Sends what is held of a message, or of all, for a caller who is about to send other news of it.
    void flush(qint64 textMessageId);
    void flushAll();

private:
    // The messages whose marks have gone out lately, each with its newer state or the null message.
    using HeldById = QHash<qint64, TextMessage>;

    void sendOrHold(const TextMessage& message);
    void sendAllHeld();
    void send(const TextMessage& message) const;

    CommitQueue* const m_commitQueue;
    const ConnectionSelector* const m_select;
    QTimer m_timer;
    HeldById m_heldById;
};
