/*
 * Searches the inbox that add() fills. The waiting calls repeat take() while events run, and only
 * waitFor() turns a missing message into a failed test. Messages that do not match stay in their
 * order for later calls.
 */
#include "support/client/MessageInbox.h"

#include "support/Require.h"
#include "support/Wait.h"

using namespace client_server_protocol;

namespace {

constexpr int MaxPrintedMessages = 20;
constexpr int MaxPrintedLength = 300;

} // namespace

MessageInbox::Messages MessageInbox::takeEverything()
{
    catchUp();
    return std::exchange(m_inbox, {});
}

std::unique_ptr<NetworkMessage> MessageInbox::waitFor(NetworkMessageType type, const Filter& filter)
{
    if (std::unique_ptr<NetworkMessage> found = takeWhenThere(type, filter))
        return found;

    QString text = QString("No %1 came before %2; messages in the inbox: %3")
                       .arg(type.name(), isClosed() ? "the connection closed" : "the time was up")
                       .arg(m_inbox.size());
    // Starts at the last 20 messages: with 25 in the inbox at index 5, with fewer than 20 at index
    // 0. The qMin keeps the unsigned difference from wrapping.
    for (size_t i = m_inbox.size() - qMin<size_t>(m_inbox.size(), MaxPrintedMessages); i < m_inbox.size();
         ++i)
        text += "\n    " + m_inbox[i]->toString().left(MaxPrintedLength);
    failTest(text);
}

std::unique_ptr<NetworkMessage> MessageInbox::takeWhenThere(NetworkMessageType type, const Filter& filter)
{
    std::unique_ptr<NetworkMessage> found;
    const auto isOver = [&] {
        // Looks before asking isClosed(), so a message that came just before the end is still
        // found.
        found = take(type, filter);
        return found || isClosed();
    };
    return waitUntil(isOver) ? std::move(found) : nullptr;
}

std::unique_ptr<NetworkMessage> MessageInbox::take(NetworkMessageType type, const Filter& filter)
{
    const auto found = std::find_if(m_inbox.begin(), m_inbox.end(), [&](const auto& message) {
        return message->type() == type && (!filter || filter(*message));
    });
    if (found == m_inbox.end())
        return nullptr;
    std::unique_ptr<NetworkMessage> message = std::move(*found);
    // Erased only after the pointer has been moved out, as this makes the iterator invalid.
    m_inbox.erase(found);
    return message;
}
