/*
 * Thins out the read marks sent to crowded rooms. A change comes in through take() and waits for
 * its commit before sendOrHold() either sends it or parks it in m_heldById. The timer, or a caller
 * of flush(), later sends what is parked, again through the commit queue.
 */
#include "server/fan_out/ReadMarkJoiner.h"

#include "client_server_protocol/messages/TextMessages.h"
#include "common/CommitQueue.h"
#include "server/sessions/ConnectionSelector.h"

namespace {

bool onlyAddsReadMarks(const TextMessage& message, TextMessage old)
{
    const TextMessageReadTimestamps& marks = message.m_properties.m_textMessageReadTimestamps;
    TextMessageReadTimestamps& oldMarks = old.m_properties.m_textMessageReadTimestamps;
    // Both lists must be in ascending order of id. Times are not compared: marks with the ids 3
    // and 7 include an old mark with id 3, whatever its time.
    if (!std::ranges::includes(marks, oldMarks, {}, &IdAndTime::id, &IdAndTime::id))
        return false;
    oldMarks = marks;
    old.m_lastModifiedUtcMillis = message.m_lastModifiedUtcMillis;
    // Marks and time of change are equal by now, so a difference left over, such as an edited
    // text, is more than a read mark.
    return message == old;
}

} // namespace

ReadMarkJoiner::ReadMarkJoiner(int delayMs, CommitQueue* commitQueue, const ConnectionSelector* select)
    : m_commitQueue(commitQueue),
      m_select(select)
{
    m_timer.setSingleShot(true);
    m_timer.setInterval(delayMs);
    connect(&m_timer, &QTimer::timeout, this, &ReadMarkJoiner::flushAll);
}

bool ReadMarkJoiner::take(const TextMessage& message, const TextMessage& old)
{
    if (!onlyAddsReadMarks(message, old))
        return false;
    // A message on the list stays here even if the room has emptied since, or its held state could
    // go out behind a newer one.
    if (!m_heldById.contains(message.m_textMessageId)
        && !m_select->hasMoreConnectedMembersThan(MaxUncrowdedMembers, message.m_roomId))
        return false;
    m_commitQueue->afterCommit(this, [this, message] { sendOrHold(message); });
    return true;
}

void ReadMarkJoiner::flush(qint64 textMessageId)
{
    m_commitQueue->inOrder(this, [this, textMessageId] {
        if (const TextMessage held = m_heldById.take(textMessageId); !held.isNull())
            send(held);
    });
}

void ReadMarkJoiner::flushAll()
{
    m_commitQueue->inOrder(this, [this] { sendAllHeld(); });
}

void ReadMarkJoiner::sendOrHold(const TextMessage& message)
{
    // Marks by A, B and C within one delay: A is sent, B is held, C replaces B, and the timer
    // sends C.
    if (const auto held = m_heldById.find(message.m_textMessageId); held != m_heldById.end()) {
        *held = message;
        return;
    }
    send(message);
    m_heldById.insert(message.m_textMessageId, TextMessage());
    if (!m_timer.isActive())
        m_timer.start();
}

// A message that is still being read stays in the list, so that its next mark does not go out right behind.
void ReadMarkJoiner::sendAllHeld()
{
    m_heldById.removeIf([](const HeldById::iterator& held) { return held->isNull(); });
    // Started before the loop, which an exception may cut short.
    if (!m_heldById.isEmpty())
        m_timer.start();
    for (TextMessage& held : m_heldById) {
        send(held); // if the members cannot be read, the next time sends what is left
        held = TextMessage();
    }
}

void ReadMarkJoiner::send(const TextMessage& message) const
{
    m_select->connectionsByRoomId(message.m_roomId)
        .sendToEach(client_server_protocol::TextMessageChangedEvent(message));
}
