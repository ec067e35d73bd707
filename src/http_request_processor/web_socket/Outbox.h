// What one WebSocket has yet to be sent. Whoever keeps up gets every event. For one who is behind, a newer
// state of a message or room takes the place of the one that still waits.
//
//     outbox.add(event);
//     socket->write(outbox.takePortion());
#pragma once

#include "http_request_processor/web_socket/JsonEvent.h"

#include <QHash>

#include <deque>

class Outbox
{
public:
    static constexpr qsizetype PortionSize = 64 << 10;

    // Which is called when takePortion has given nothing for want of a long text, and that is there.
    explicit Outbox(std::function<void()> whenTextIsMade) : m_whenTextIsMade(std::move(whenTextIsMade)) {}

    void add(const SharedJsonEvent& event);

    // How many events have been added so far, and whether the first so many have been taken.
    quint64 addedCount() const { return m_takenCount + m_waiting.size(); }
    bool hasGiven(quint64 count) const { return !m_current && m_takenCount >= count; }

    // The next bytes for the socket, in frames of the WebSocket protocol. They end with the event of that
    // number.
    QByteArray takePortion(quint64 lastEvent = std::numeric_limits<quint64>::max());

    bool isEmpty() const { return !m_current && m_waiting.empty(); }

    // What the receiver has got of the last event is no good without the rest.
    bool isWithinText() const { return m_position > 0; }

    // Without the event that is being sent.
    qint64 waitingSize() const { return m_waitingSize; }

private:
    void append(const SharedJsonEvent& event);
    void replaceOrAppend(const SharedJsonEvent& event);
    void count(const JsonEvent& event, int sign);
    void takeNext();

    const std::function<void()> m_whenTextIsMade;
    SharedJsonEvent m_current;
    qsizetype m_position = 0; // in its text

    std::deque<SharedJsonEvent> m_waiting;
    qint64 m_waitingSize = 0;
    qint64 m_waitingWeight = 0; // to which one long event adds little
    quint64 m_takenCount = 0;

    // Where the last state of a message or room waits, if that is alone in its event: counted from the first
    // event of all.
    QHash<JsonEventSubject, quint64> m_placeBySubject;
};
